/*
 * Asks for confirmation and then has the use case delete one line of the visit. Success passes on
 * the stock alerts and closes the dialog; a refusal appears as its error text and leaves it open
 * for another try.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { ConfirmDialog } from '@/ui/index.ts';
import { tellStockAlerts } from './stock-alerts.ts';

interface RemoveItemDialogProps {
  item: EncounterItem;
  onClose: () => void;
}

/** Takes a line off the bill; its stock goes back to the shelf. Show it only while it is open. */
export function RemoveItemDialog({ item, onClose }: RemoveItemDialogProps) {
  const { userId, user, permissions } = useCurrentUser();
  const { refusal, attempt } = useKeptRefusal();

  async function remove() {
    const by = { actor: { id: userId, login: user?.login }, userPermissions: permissions };
    const removed = await attempt(
      () => encountersUseCases.mutateEncounterItem.deleteItem({ ...by, item }),
      'Não foi possível remover o item do atendimento.',
    );
    // After a refusal the line is still billed, so the dialog must not close as if it were gone.
    if (!removed) return;
    tellStockAlerts(removed.stockAlerts);
    onClose();
  }

  return (
    <ConfirmDialog
      open
      title="Remover item lançado"
      description={`Deseja remover o item ${item.catalogItemName} deste atendimento?`}
      confirmLabel="Remover item"
      errorMessage={refusal}
      onConfirm={remove}
      onCancel={onClose}
    />
  );
}
