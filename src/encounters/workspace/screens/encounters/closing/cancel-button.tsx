/*
 * Draws the button that cancels a visit and the dialog that asks first. A visit with a number goes
 * through the question to cancel, which stores unsaved changes, runs the use case and tells what
 * became of money already received; one without a number is simply left. A refusal is kept and
 * shown inside the dialog.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Button, ConfirmDialog, showToast } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';

/** Ends a visit that isn't billed. One that was never saved is given up instead: nobody else has heard of it. */
export function CancelButton({ open }: { open: OpenEncounter }) {
  const { encounter, form } = open;
  const { userId, user, permissions: userPermissions } = useCurrentUser();
  const confirmation = useConfirmation();
  const { refusal, refuse, attempt } = useKeptRefusal();

  // Resolves to true only once the visit is cancelled. If the draft can't be stored, nothing is
  // cancelled.
  async function cancel(): Promise<boolean> {
    // The visit stays readable, with all that was written about the animals.
    if (form.hasChanges && !(await open.saveDraft())) return false;
    const cancelled = await attempt(
      () =>
        encountersUseCases.cancelEncounter.execute({
          encounterId: encounter.id,
          reason: 'Cancelamento solicitado pela ficha de atendimento.',
          actor: { id: userId, login: user?.login },
          userPermissions,
        }),
      'Não foi possível cancelar o atendimento.',
    );
    if (cancelled) showToast(describeCancelled(cancelled.creditAmount), 'success');
    return cancelled !== null;
  }

  function ask() {
    // Clears the message of an earlier try, or the dialog would open with it.
    refuse('');
    if (encounter.encounterNumber) confirmation.ask(CANCEL, cancel);
    else open.leave();
  }

  return (
    <>
      <Button tone="danger" onClick={ask}>
        Cancelar atendimento
      </Button>
      <ConfirmDialog {...confirmation.dialog} errorMessage={refusal} />
    </>
  );
}

/**
 * With a credit of 0 the money isn't mentioned; with 150 the message adds that this amount became
 * the client's credit.
 */
function describeCancelled(creditAmount: number): string {
  if (creditAmount === 0) return 'Atendimento cancelado.';
  return `Atendimento cancelado. ${formatCurrencyBRL(creditAmount)} já recebidos viraram haver do cliente.`;
}

const CANCEL = {
  title: 'Cancelar atendimento',
  description:
    'O registro será mantido para fins históricos, mas o atendimento ficará cancelado e esta ação não pode ser desfeita.',
  confirmLabel: 'Cancelar atendimento',
  cancelLabel: 'Voltar',
};
