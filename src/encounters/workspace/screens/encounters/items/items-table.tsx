/*
 * Renders the billed lines as table rows, plus a summary of each, and reports edits and removals
 * to the caller by item id. On a closed visit the names are plain text and neither opening a row
 * nor removing it is offered. The subtotal is handed in ready-made, while the total of a line is
 * worked out here through lineTotal.
 */
import { Trash2 } from 'lucide-react';
import { memo } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { showRefusal } from '@/app/outcomes.ts';
import { CATALOG_KIND_LABELS } from '@/clinical/model/catalog-choices.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { lineTotal } from '@/encounters/domain/model/visit-totals.ts';
import { nameLineAnimal } from '@/encounters/workspace/model/item-form.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import { type Column, DataTable, IconButton, InlineEmptyState } from '@/ui/index.ts';
import { useItemRights } from './use-item-rights.ts';

interface ItemsTableProps {
  /**
   * memo compares props by identity: pass the same array while nothing has changed, or the whole
   * table is drawn again.
   */
  items: readonly EncounterItem[];
  /** Those of the visit. */
  animalIds: readonly string[];
  subtotal: number;
  isClosed: boolean;
  /**
   * Has to keep its identity as well, like onRemove. ItemsPanel passes its state setters, which
   * React keeps the same between renders; an inline arrow function would defeat the memo.
   */
  onEdit: (itemId: string) => void;
  onRemove: (itemId: string) => void;
}

/** A stay in hospital has hundreds of lines: a letter typed into the notes draws none of them anew. */
export const ItemsTable = memo(function ItemsTable(props: ItemsTableProps) {
  const { items, animalIds, subtotal, isClosed, onEdit, onRemove } = props;
  // Lacking this right doesn't hide the bin here: the click tells why it is refused. The edit
  // dialog leaves its remove button out instead.
  const { mayRemove } = useItemRights();
  // Read from the live records rather than from props, so a change there redraws the table even
  // when memo finds the props equal.
  const animals = useLiveRecords(ANIMALS).records;
  // Puts the animal before the kind, code and discount. Blank parts are dropped first, so a line
  // without an animal doesn't begin with a stray bullet.
  const describe = (item: EncounterItem) =>
    [nameLineAnimal(item, animalIds, animals), describeItem(item)].filter(isNonBlankText).join(' • ');
  const remove = ({ id, catalogItemName }: EncounterItem) => (
    <IconButton
      icon={<Trash2 className="icon" />}
      label={`Remover ${catalogItemName}`}
      onClick={() =>
        mayRemove ? onRemove(id) : showRefusal('Somente admin/master pode excluir itens lançados.')
      }
    />
  );
  return (
    <div className="encounter-items">
      <DataTable
        label="Itens lançados no atendimento"
        rows={items}
        rowKey={({ id }) => id}
        columns={[
          {
            id: 'what',
            title: 'Descrição',
            width: 11,
            cell: (item) => (isClosed ? item.catalogItemName : <EditLink item={item} onEdit={onEdit} />),
            detail: describe,
            total: `Subtotal (${pluralize(items.length, 'item', 'itens')})`,
          },
          ...AMOUNTS,
          {
            id: 'total',
            title: 'Total',
            kind: 'money',
            width: 7,
            cell: (item) => formatCurrencyBRL(lineTotal(item)),
            total: formatCurrencyBRL(subtotal),
          },
        ]}
        summary={(item) => ({
          title: item.catalogItemName,
          detail: `${formatNumberInput(item.quantity)} × ${formatCurrencyBRL(item.unitPrice)} • ${describe(item)}`,
          status: <b>{formatCurrencyBRL(lineTotal(item))}</b>,
          action: !isClosed && remove(item),
        })}
        onOpen={isClosed ? undefined : ({ id }) => onEdit(id)}
        actions={isClosed ? undefined : remove}
        actionsTitle=""
        actionsWidth={3}
        empty={<InlineEmptyState>Nenhum item lançado.</InlineEmptyState>}
      />
    </div>
  );
});

/**
 * Outside the component because it needs none of its props. It may stand below ItemsTable, since
 * it is read only when the table renders, after the module has loaded.
 */
const AMOUNTS: readonly Column<EncounterItem>[] = [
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
];

/**
 * A button inside the cell, so that the line can also be opened from the keyboard; its label adds
 * the action to the bare name.
 */
function EditLink({ item, onEdit }: { item: EncounterItem; onEdit: (itemId: string) => void }) {
  return (
    <button type="button" aria-label={`Alterar item ${item.catalogItemName}`} onClick={() => onEdit(item.id)}>
      {item.catalogItemName}
    </button>
  );
}

/** "Produto • MED-104 • Desc. R$ 9,60" */
function describeItem({ type, catalogItemCode, discountAmount }: EncounterItem): string {
  // An empty code reads "Sem código", and a discount of 0 adds no part: the example above would
  // then end at "MED-104".
  return [
    CATALOG_KIND_LABELS[type],
    catalogItemCode || 'Sem código',
    ...(discountAmount > 0 ? [`Desc. ${formatCurrencyBRL(discountAmount)}`] : []),
  ].join(' • ');
}
