import { Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { showRefusal } from '@/app/outcomes.ts';
import { CATALOG_KIND_LABELS } from '@/clinical/model/catalog-choices.ts';
import { encountersUseCases } from '@/container/index.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { lineTotal } from '@/encounters/workspace/model/editor-totals.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import {
  Button,
  type Column,
  ConfirmDialog,
  DataTable,
  IconButton,
  InlineEmptyState,
  Section,
} from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { AddItemDialog } from './add-item-dialog.tsx';
import { EditItemDialog } from './edit-item-dialog.tsx';
import { tellStockAlerts } from './stock-alerts.ts';
import { useItemRights } from './use-item-rights.ts';
import './items.css';

/** What the visit bills, whoever entered it. */
export function ItemsPanel({ open }: { open: OpenEncounter }) {
  const { items, totals, isClosed } = open;
  const [isAdding, setIsAdding] = useState(false);
  const [editedId, setEditedId] = useState<string>();
  const removal = useItemRemoval();
  const edited = isClosed ? undefined : items.find(({ id }) => id === editedId);
  const edit = (item: EncounterItem) => setEditedId(item.id);
  const remove = (item: EncounterItem) => (
    <IconButton
      icon={<Trash2 className="icon" />}
      label={`Remover ${item.catalogItemName}`}
      onClick={() => removal.ask(item)}
    />
  );

  return (
    <Section
      title="Itens do Atendimento"
      actions={
        !isClosed && (
          <Button
            size="sm"
            icon={<Plus className="icon" />}
            title="Incluir item ao atendimento"
            onClick={() => setIsAdding(true)}
          >
            Incluir item
          </Button>
        )
      }
    >
      <div className="encounter-items">
        <DataTable
          label="Itens lançados no atendimento"
          rows={items}
          rowKey={({ id }) => id}
          columns={listColumns({
            count: items.length,
            subtotal: totals.itemsSubtotal,
            onEdit: isClosed ? undefined : edit,
          })}
          summary={(item) => ({
            title: item.catalogItemName,
            detail: `${formatNumberInput(item.quantity)} × ${formatCurrencyBRL(item.unitPrice)} • ${describeItem(item)}`,
            status: <b>{formatCurrencyBRL(lineTotal(item))}</b>,
            action: !isClosed && remove(item),
          })}
          onOpen={isClosed ? undefined : edit}
          actions={isClosed ? undefined : remove}
          actionsTitle=""
          actionsWidth={3}
          empty={<InlineEmptyState>Nenhum item lançado.</InlineEmptyState>}
        />
      </div>
      {isAdding && !isClosed && <AddItemDialog open={open} onClose={() => setIsAdding(false)} />}
      {edited && (
        <EditItemDialog
          key={edited.id}
          open={open}
          item={edited}
          onRemove={() => removal.ask(edited)}
          onClose={() => setEditedId(undefined)}
        />
      )}
      <ConfirmDialog {...removal.dialog} />
    </Section>
  );
}

interface ItemColumns {
  count: number;
  subtotal: number;
  onEdit: ((item: EncounterItem) => void) | undefined;
}

function listColumns({ count, subtotal, onEdit }: ItemColumns): Column<EncounterItem>[] {
  return [
    {
      id: 'what',
      title: 'Descrição',
      width: 11,
      cell: (item) =>
        onEdit ? (
          <button
            type="button"
            aria-label={`Alterar item ${item.catalogItemName}`}
            onClick={() => onEdit(item)}
          >
            {item.catalogItemName}
          </button>
        ) : (
          item.catalogItemName
        ),
      detail: describeItem,
      total: `Subtotal (${pluralize(count, 'item', 'itens')})`,
    },
    {
      id: 'quantity',
      title: 'Quantidade',
      kind: 'number',
      width: 5.5,
      cell: ({ quantity }) => formatNumberInput(quantity),
    },
    {
      id: 'price',
      title: 'Unitário',
      kind: 'money',
      width: 6.5,
      cell: ({ unitPrice }) => formatCurrencyBRL(unitPrice),
    },
    {
      id: 'total',
      title: 'Total',
      kind: 'money',
      width: 7,
      cell: (item) => formatCurrencyBRL(lineTotal(item)),
      total: formatCurrencyBRL(subtotal),
    },
  ];
}

/** "Produto • MED-104 • Desc. R$ 9,60" */
function describeItem({ type, catalogItemCode, discountAmount }: EncounterItem): string {
  return [
    CATALOG_KIND_LABELS[type],
    catalogItemCode || 'Sem código',
    ...(discountAmount > 0 ? [`Desc. ${formatCurrencyBRL(discountAmount)}`] : []),
  ].join(' • ');
}

function useItemRemoval() {
  const { userId, user } = useCurrentUser();
  const { mayRemove } = useItemRights();
  const confirmation = useConfirmation();
  const { refusal, refuse, attempt } = useKeptRefusal();

  async function remove(item: EncounterItem): Promise<boolean> {
    const actor = { id: userId, login: user?.login };
    const removed = await attempt(
      () => encountersUseCases.mutateEncounterItem.deleteItem({ item, actor }),
      'Não foi possível remover o item.',
    );
    if (removed) tellStockAlerts(removed.stockAlerts);
    return removed !== null;
  }

  return {
    dialog: { ...confirmation.dialog, errorMessage: refusal },
    ask(item: EncounterItem) {
      if (!mayRemove) return showRefusal('Somente admin/master pode excluir itens lançados.');
      refuse('');
      const question = {
        title: 'Remover item lançado',
        description: `Deseja remover o item ${item.catalogItemName} deste atendimento?`,
        confirmLabel: 'Remover item',
      };
      confirmation.ask(question, () => remove(item));
    },
  };
}
