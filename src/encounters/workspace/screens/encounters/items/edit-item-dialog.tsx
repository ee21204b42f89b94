/*
 * Lets a user correct one stored line of the visit. The line becomes a draft of text fields, which
 * is validated and totalled on each render; saving lays the draft's changes over the line and
 * sends the result to the use case. A refused save leaves the dialog open with the reason above
 * the fields, a successful one passes on the stock alerts and closes. Removal is only handed to
 * the caller.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useFormDraft } from '@/app/form-draft.ts';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import {
  applyItemForm,
  itemFormTotal,
  itemToForm,
  validateItemForm,
} from '@/encounters/workspace/model/item-form.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { ActionBar, Button, Fact, Facts, FormErrorSummary, FormGrid, Modal } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { AmountFields, ItemTotal } from './item-fields.tsx';
import { tellStockAlerts } from './stock-alerts.ts';
import { useItemRights } from './use-item-rights.ts';

interface EditItemDialogProps {
  open: OpenEncounter;
  /** As it is stored now. */
  item: EncounterItem;
  onRemove: () => void;
  onClose: () => void;
}

/** Corrects quantity and price of a billed line. Show it only while it is open. */
export function EditItemDialog({ open, item, onRemove, onClose }: EditItemDialogProps) {
  const { userId, user, permissions } = useCurrentUser();
  const { mayRemove } = useItemRights();
  // The draft belongs to one line. ItemsPanel keys this dialog by the item's id, so switching to
  // another line starts a new draft instead of carrying over what was typed.
  const draft = useFormDraft(() => itemToForm(item));
  const { refusal, attempt } = useKeptRefusal();
  // The save button counts the keys of this object, not their values, so a field that is fine must
  // have no key at all.
  const errors = validateItemForm(draft.form, item.saleUnit);

  async function save() {
    // The changes go over `item` as it was last passed in, not over the line the draft began with.
    const next = applyItemForm(item, draft.changes);
    const { consumptionLocationId } = open.form.form;
    const by = { actor: { id: userId, login: user?.login }, userPermissions: permissions };
    const saved = await attempt(
      () => encountersUseCases.mutateEncounterItem.updateItem({ ...by, next, consumptionLocationId }),
      'Não foi possível persistir o item do atendimento.',
    );
    // Without a result there is nothing to announce, and closing would throw away the typed
    // corrections.
    if (!saved) return;
    tellStockAlerts(saved.stockAlerts);
    onClose();
  }

  return (
    <Modal
      open
      title="Alterar item do atendimento"
      description="Revise quantidade e valor do item lançado antes de salvar."
      onClose={onClose}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
          <Button tone="primary" disabled={Object.keys(errors).length > 0} onClick={save}>
            Salvar alteração — {formatCurrencyBRL(itemFormTotal(draft.form))}
          </Button>
        </ActionBar>
      }
    >
      <FormErrorSummary title="Não foi possível alterar o item" errors={{ refusal }} />
      <header className="edited-item">
        <Facts>
          <Fact label="Item lançado">
            {item.catalogItemName}
            {item.catalogItemCode && ` (${item.catalogItemCode})`}
          </Fact>
        </Facts>
        {mayRemove && (
          <ActionBar className="erp-actions--quiet">
            <Button tone="danger" aria-label={`Remover ${item.catalogItemName}`} onClick={onRemove}>
              Remover item
            </Button>
          </ActionBar>
        )}
      </header>
      <FormGrid>
        <AmountFields draft={draft} errors={errors} />
        <ItemTotal form={draft.form} />
      </FormGrid>
    </Modal>
  );
}
