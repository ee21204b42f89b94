/*
 * Holds the state behind the closing buttons and dialogs, and runs the steps that move a visit on.
 * finalize and sendToBatch check the rights and open the terms; start stores the draft and then
 * moves the visit to in_progress. finish takes the finalized visit, tells the result and either
 * shows a proposed return or closes the visit.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { type Question, useConfirmation } from '@/app/confirmation.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { BATCHING_DENIED, FINALIZING_DENIED } from '@/encounters/domain/model/status-rights.ts';
import type { ReturnProposal } from '@/encounters/workspace/model/return-form.ts';
import { findPendingStep, type WorkflowStep } from '@/encounters/workspace/model/workflow-steps.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { showToast } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { scrollToSection } from '../editor/sections.ts';

export type ClosingMode = 'normal' | 'batch';

/**
 * Eight seconds, for the toast that names a stock alert; the others pass no time of their own.
 */
const ALERT_MS = 8000;

/** What moves a visit on: from an offer to the work, back from a batch, and to its end. */
export function useClosing(open: OpenEncounter, steps: readonly WorkflowStep[]) {
  const { userId, user, permissions: userPermissions } = useCurrentUser();
  const { encounter, form } = open;
  const withoutAnimal = useConfirmation();
  // Null while the terms are closed; otherwise the mode in which their dialog begins.
  const [finalizing, setFinalizing] = useState<ClosingMode | null>(null);
  const [isConverting, setIsConverting] = useState(false);
  const [returnProposal, setReturnProposal] = useState<ReturnProposal | null>(null);

  /** Told before the terms are typed and the client has paid, not after. */
  function findRefusal(mode: ClosingMode): string | null {
    if (mode === 'batch') {
      return can(user, 'atendimentos.batchclose.send') ? null : BATCHING_DENIED;
    }
    if (!can(user, 'atendimentos.finalize.execute')) return FINALIZING_DENIED;
    // A discount asks for a second right: with 0 applied the right to finalize is enough, with 10
    // the right to grant discounts is needed too.
    if (open.totals.discountApplied > 0 && !can(user, 'atendimentos.discount.grant')) {
      return 'Este atendimento tem desconto: só quem pode conceder descontos o finaliza.';
    }
    return null;
  }

  // Answers in a fixed order: a missing right, then an unfinished step, then a missing animal. So
  // nobody is sent to complete a step and only then told that they may not finalize. The missing
  // animal alone can be overruled, by confirming the question.
  function finalize() {
    const pending = findPendingStep(steps);
    const refusal = findRefusal('normal');
    if (refusal) showRefusal(refusal);
    else if (pending) {
      scrollToSection(pending.id);
      showRefusal(describePending(pending));
    } else if (form.form.animalIds.length === 0) {
      withoutAnimal.ask(FINALIZE_WITHOUT_ANIMAL, () => setFinalizing('normal'));
    } else setFinalizing('normal');
  }

  /** Stores the notes first: the visit is read anew once it has moved on. */
  async function start(stampOpenedAtNow = false): Promise<boolean> {
    const reason = START_REASONS[encounter.status];
    // Without a stored draft the transition isn't tried, and the id is taken from the stored
    // visit.
    const saved = await open.saveDraft();
    const started =
      saved &&
      (await attempt(
        () =>
          encountersUseCases.transitionEncounterStatus.execute({
            encounterId: saved.id,
            target: 'in_progress',
            reason,
            stampOpenedAtNow,
            actor: { id: userId, login: user?.login },
            userPermissions,
          }),
        'Não foi possível iniciar o atendimento.',
      ));
    // Covers both a draft that wasn't stored and a transition that was refused.
    if (!started) return false;
    tellDone(
      'Atendimento iniciado. Estoque reservado para os itens estocáveis.',
      'Atendimento iniciado.',
      started.stockAlerts,
    );
    return true;
  }

  /** After the bill the next appointment is made, if a service asks for it; then the list is back. */
  async function finish(finalized: Encounter, stockAlerts: readonly string[]) {
    // Told before the return is prepared: the visit is finalized by now, whatever comes of the
    // proposal.
    tellDone(
      'Atendimento finalizado. Cobrança gerada em Contas a Receber.',
      'Atendimento finalizado.',
      stockAlerts,
    );
    const found = await attempt(
      () => encounterWorkspace.returnVisits.propose(finalized),
      'O atendimento foi finalizado, mas não foi possível preparar o retorno. Agende-o na Agenda.',
    );
    // The terms stay up until the proposal has been answered, then give way to the return dialog
    // or to the closed visit. A failed proposal ends like none at all.
    setFinalizing(null);
    if (found?.proposal) setReturnProposal(found.proposal);
    else open.close();
  }

  return {
    open,
    finalize,
    sendToBatch() {
      const refusal = findRefusal('batch');
      if (refusal) showRefusal(refusal);
      else setFinalizing('batch');
    },
    start,
    askToConvert: () => setIsConverting(true),
    withoutAnimal,
    finalizing,
    pendingStep: findPendingStep(steps),
    finish,
    // Unlike finish, it proposes no return and leaves the visit at once.
    finishBatch: () => {
      setFinalizing(null);
      open.close();
    },
    cancelFinalizing: () => setFinalizing(null),
    isConverting,
    stopConverting: () => setIsConverting(false),
    returnProposal,
    // Serves a saved return as well as one given up, since the visit itself is finished either
    // way.
    leaveReturn() {
      setReturnProposal(null);
      open.close();
    },
  };
}

export type Closing = ReturnType<typeof useClosing>;

/**
 * For a step titled Itens it gives "Complete Itens antes de finalizar."
 */
export function describePending({ title }: WorkflowStep): string {
  return `Complete ${title} antes de finalizar.`;
}

/** What is missing on the shelf has to be read, so that somebody looks for it: the rest is then said in short. */
export function tellDone(done: string, inShort: string, stockAlerts: readonly string[]): void {
  // Undefined for an empty list, which leads to the full text as a success. Of several alerts the
  // first is shown.
  const [alert] = stockAlerts;
  if (alert) showToast(`${inShort} Atenção: ${alert}`, 'warning', ALERT_MS);
  else showToast(done, 'success');
}

/**
 * Other statuses have no entry and give undefined as the reason. It can stand below the hook
 * because it is read only when start runs, after the module has loaded.
 */
const START_REASONS: Partial<Record<Encounter['status'], string>> = {
  batch_pending: 'Reclassificação de lote pendente antes do fechamento financeiro.',
  quote: 'Orçamento convertido em atendimento.',
};

const FINALIZE_WITHOUT_ANIMAL: Question = {
  title: 'Finalizar sem animal?',
  description: 'Este atendimento não tem animal selecionado. Deseja finalizar mesmo assim?',
  confirmLabel: 'Finalizar mesmo assim',
  cancelLabel: 'Cancelar',
};
