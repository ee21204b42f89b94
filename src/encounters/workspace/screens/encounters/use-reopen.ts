/*
 * Reopens a finalized visit after the user confirms. The ask function shows the question and its
 * confirmation runs reopen, which fetches colleagues' news, changes the status, recovers charges
 * of the hospital stay and only then tells the caller. The list and the visit share this one path
 * and differ in what onReopened does. The caller has to render the returned dialog, or the
 * question never shows.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useColleaguesNews } from '@/app/colleagues-news.ts';
import { useConfirmation } from '@/app/confirmation.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { hospitalizations, stayBilling } from '@/container/clinical.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isFinalizedEncounterStatus } from '@/encounters/domain/model/status.ts';
import { mayReopen } from '@/encounters/domain/model/status-rights.ts';
import { showToast } from '@/ui/index.ts';
import { tellStockAlerts } from './items/stock-alerts.ts';

type ClosedVisit = Pick<Encounter, 'id' | 'encounterNumber' | 'status' | 'clientId'>;

/** Opens a billed visit for corrections, from the list or from the visit itself. */
export function useReopen(onReopened: (encounterId: string) => void) {
  const { userId, user, permissions: userPermissions } = useCurrentUser();
  const confirmation = useConfirmation();
  const fetchNews = useColleaguesNews();

  async function reopen(visit: ClosedVisit): Promise<boolean> {
    const { id, encounterNumber, status } = visit;
    // A visit finalized in a batch goes back to waiting in its batch; another one, such as a
    // completed visit, goes back to being in progress.
    const target = status === 'batch_finalized' ? 'batch_pending' : 'in_progress';
    // Asked to reopen it for a dose that was ticked off a moment ago, the clinic would find the visit without it.
    await fetchNews('visit-reopening');
    const reopened = await attempt(
      () =>
        encountersUseCases.transitionEncounterStatus.execute({
          encounterId: id,
          target,
          reason: 'Reabertura explícita pela fila de atendimentos.',
          actor: { id: userId, login: user?.login },
          userPermissions,
        }),
      'Não foi possível reabrir o atendimento.',
    );
    // Nothing has been reopened, so neither the charges nor the caller's callback may run.
    if (!reopened) return false;
    // This comes second because it recovers charges for a visit that is open again. It has its own
    // attempt: if it fails, the visit stays reopened and the function still ends in success.
    const missed = await attempt(
      () => stayBilling.recoverReopened(visit, hospitalizations.pages()),
      'Não foi possível conferir as cobranças da internação.',
    );
    const where = target === 'batch_pending' ? 'em lote' : 'em atendimento';
    // With 2 charges recovered the toast gains a sentence saying so. With 0, or after a failed
    // recovery, it speaks of the reopening alone.
    const given = missed?.recovered ? ` ${missed.recovered} cobrança(s) da internação foram lançadas.` : '';
    showToast(`Atendimento ${encounterNumber} reaberto ${where} para edição.${given}`, 'success');
    tellStockAlerts(missed?.counted ?? []);
    onReopened(id);
    return true;
  }

  return {
    dialog: confirmation.dialog,
    // Weighs the status together with the user's permissions, for callers that decide whether to
    // show the action at all.
    isOffered: ({ status }: Pick<Encounter, 'status'>) => mayReopen(status, userPermissions),
    ask(visit: ClosedVisit) {
      // The status is checked again here, as ask can be called without isOffered. A visit that
      // isn't finalized gets a refusal naming its status, and no question.
      if (isFinalizedEncounterStatus(visit.status)) confirmation.ask(REOPEN, () => reopen(visit));
      else {
        showRefusal(
          `Atendimento ${visit.encounterNumber} está em "${visit.status}" e não é elegível para reabertura.`,
        );
      }
    },
  };
}

/**
 * Lets the visit's own hook take this object as an option without naming its shape a second time.
 */
export type Reopening = ReturnType<typeof useReopen>;

const REOPEN = {
  title: 'Reabrir atendimento',
  description: 'O atendimento será reaberto para edição e poderá voltar ao fluxo operacional e financeiro.',
  confirmLabel: 'Reabrir atendimento',
  runningLabel: 'Reabrindo…',
  cancelLabel: 'Voltar',
};
