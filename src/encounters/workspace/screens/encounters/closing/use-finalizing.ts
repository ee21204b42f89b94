/*
 * Works out how a visit is closed, either billed alone or sent to a batch, and carries that
 * closing out. What was already paid is loaded by a live query and proposes a form; form, bill,
 * lines and plan are then derived again on each render, so only the user's own choices are kept as
 * state. A review asks for a sync, looks for a reason to refuse and, finding none, hands the
 * closing step to a confirmation. The closing saves the draft first and goes on with the saved
 * visit, into finalizing or into the batch.
 */
import { useCallback, useEffect, useState } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import { isReopenedForBatchEdit } from '@/encounters/domain/model/inventory-state.ts';
import { askToFinalize, askToSendToBatch } from '@/encounters/workspace/model/closing-question.ts';
import {
  buildFinalizePlan,
  changeFinalizeForm,
  createFinalizeForm,
  type EditedLine,
  type FinalizeForm,
  identifyFinalizePlan,
  splitIntoLines,
  wasOwed,
} from '@/encounters/workspace/model/finalize-plan.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';
import { requestSync } from '@/platform/window-events.ts';
import { showToast } from '@/ui/index.ts';
import { findMarginRefusal } from '../margin-refusal.ts';
import { type Closing, type ClosingMode, describePending, tellDone } from './use-closing.ts';

/** Lines as somebody edited them, for as long as the terms hold that they were made for. */
interface EditedPlan {
  /**
   * Compared with the identity of the current form and bill; the lines count only while both are
   * equal.
   */
  identity: string;
  lines: readonly EditedLine[];
}

/** The terms of a visit's bill, the one plan that follows from them, and the closing itself. */
export function useFinalizing(closing: Closing, initialMode: ClosingMode) {
  const { open, pendingStep } = closing;
  const { encounter, totals } = open;
  const { userId, user, permissions: userPermissions } = useCurrentUser();
  const kmRate = resolveCompanyKmRate(useAppField('companyProfile'));
  const by = { actor: { id: userId, login: user?.login }, userPermissions };
  const { records: clients } = useLiveRecords(CLIENTS);
  const confirmation = useConfirmation();
  const { refusal, refuse, attempt } = useKeptRefusal();
  const [chosenMode, setMode] = useState<ClosingMode>();
  // Stays undefined until the first change, so a reload of the payments can still bring a new
  // proposal. After that the typed form wins over any proposal.
  const [typed, setTyped] = useState<FinalizeForm>();
  const [edited, setEdited] = useState<EditedPlan | null>(null);

  useEffect(askForNews, []);

  const { total } = totals;
  // The callback changes with the visit or its total, so a new total loads the payments again.
  const earlier = useLiveQuery(
    useCallback(async () => {
      const { loadAlreadyPaid } = encountersUseCases;
      const before = await loadAlreadyPaid.execute(encounter.id, total);
      return {
        before,
        proposed: createFinalizeForm(before.agreed),
        billedClients: await loadAlreadyPaid.findBilledClients(encounter.id),
        obstacle: await loadAlreadyPaid.findObstacle(encounter.id),
      };
    }, [encounter.id, total]),
  );
  // Before the first result the bill counts as if nothing was paid. These defaults only keep the
  // render going; `isReady` tells when the figures can be relied on.
  const { before = NOTHING_PAID, proposed = createFinalizeForm(), obstacle } = earlier.result ?? {};
  const form = typed ?? proposed;
  // A mode picked by the user comes first, then a 'batch' obstacle, then the initial mode. Opened
  // as 'normal' with that obstacle, the closing starts as 'batch' until `setMode` is called.
  const mode = chosenMode ?? (obstacle === 'batch' ? 'batch' : initialMode);
  const bill = { total, ...before };
  const identity = identifyFinalizePlan(form, bill);
  // Edited lines are not erased when the terms change, merely passed over for a fresh split. If
  // the form and bill return to the earlier terms, the edits show again.
  const lines = edited?.identity === identity ? edited.lines : splitIntoLines(form, bill);
  const plan = buildFinalizePlan(form, bill, lines, new Date().toISOString());

  // The first reason found is the one shown. A pending step and a plan error block only the
  // 'normal' mode, while client, date and margin are checked for a batch too.
  async function findRefusal(): Promise<string | undefined> {
    if (mode === 'normal' && pendingStep) return describePending(pendingStep);
    if (!open.form.form.clientId) return 'Selecione um cliente para salvar o atendimento.';
    // Cleared, it would be a dash on the batch's bill.
    if (!open.form.form.encounterDate) return 'Informe a data do atendimento.';
    return (await findMarginRefusal(open)) ?? (mode === 'normal' ? plan.error : undefined);
  }

  async function close() {
    // Everything after this works on the saved visit, so a failed save must end the closing here.
    const saved = await open.saveDraft();
    if (!saved)
      return refuse('O atendimento não foi salvo. Volte à ficha, confira os campos e finalize de novo.');
    if (mode === 'batch') return sendToBatch(saved);
    const finalized = await attempt(
      () =>
        encounterWorkspace.finalizeVisit.execute({
          ...by,
          encounterId: saved.id,
          reviewed: bill,
          plan,
          form,
          kmRate,
        }),
      'Não foi possível finalizar o atendimento.',
    );
    // Reached with a result only if finalizing succeeded; otherwise the kept refusal stays on
    // screen and the closing remains open.
    if (finalized) await closing.finish(finalized.encounter, finalized.stockAlerts);
  }

  async function sendToBatch(saved: typeof encounter) {
    // A visit already waiting for its batch, and not reopened for editing, needed only the save,
    // so it is not sent a second time.
    if (saved.status === 'batch_pending' && !isReopenedForBatchEdit(saved)) {
      showToast('Atendimento salvo e mantido para fechamento em lote.', 'success');
      return closing.finishBatch();
    }
    const sent = await attempt(
      () => encountersUseCases.sendEncounterToBatch.execute({ ...by, encounterId: saved.id }),
      'Não foi possível enviar o atendimento para o lote.',
    );
    if (!sent) return;
    tellDone(
      'Atendimento marcado para fechamento em lote.',
      'Atendimento marcado para lote.',
      sent.stockAlerts,
    );
    closing.finishBatch();
  }

  return {
    mode,
    setMode(next: ClosingMode) {
      refuse('');
      setMode(next);
    },
    form,
    change(change: Partial<FinalizeForm>) {
      refuse('');
      // Built on `form`, not on `typed`, so the first change keeps the proposed values of the
      // other fields.
      setTyped(changeFinalizeForm(form, change));
    },
    changeLine(place: number, change: Partial<EditedLine>) {
      refuse('');
      const changed = lines.map((line, index) => (index === place ? { ...line, ...change } : line));
      // Stores all lines, the untouched ones included, under the present identity.
      setEdited({ identity, lines: changed });
    },
    bill,
    /** Until then nobody can say what is still owed. */
    isReady: earlier.result !== undefined,
    /** Why the visit can't be billed alone. */
    obstacle: mode === 'normal' ? obstacle : undefined,
    totals,
    plan,
    refusal,
    confirmation,
    async review() {
      // Only requests the sync; the checks below go on without waiting for it.
      askForNews();
      const found = await findRefusal();
      refuse(found ?? '');
      if (found) return;
      const { encounterDate, clientId, clientName } = open.form.form;
      // Merged since they were chosen, the client still owns the animals: saving finds the entry that stays.
      const animals = clients?.some(({ id }) => id === clientId) ? open.animals : [];
      // Where part of it was paid, the bill stays with whom it was.
      const owedBy = wasOwed(form) && before.alreadyPaid === 0 ? (earlier.result?.billedClients ?? []) : [];
      // Unused credit counts as paid here, but not for `owedBy` above. With 0 already paid and a
      // credit of 50, the payer is passed on and the billed clients can be as well.
      const isPaid = before.alreadyPaid > 0 || before.unusedCredit > 0;
      const paidBy = isPaid ? earlier.result?.before.payer : undefined;
      const visit = { encounterDate, clientId, clientName, animals, paidBy, total, owedBy };
      confirmation.ask(mode === 'batch' ? askToSendToBatch(visit) : askToFinalize(visit, plan), close);
    },
  };
}

/**
 * A colleague may have closed it a moment ago: of two bills one gives way, with what was received on it. Or have gone on
 * adding lines, which nobody would pay for.
 */
function askForNews(): void {
  requestSync({ reason: 'encounter-closing' });
}

export type Finalizing = ReturnType<typeof useFinalizing>;
