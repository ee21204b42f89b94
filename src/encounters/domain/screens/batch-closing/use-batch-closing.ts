/*
 * Carries the batch screen from the ticked visits to a closed batch. The selection gives ids,
 * client and total; from these, the typed terms and what was paid before, each render works out
 * the form, the installment lines and the review again, so they cannot drift apart. `openReview`
 * starts the review, `change` and `changeLine` alter it, and `confirm` asks a question that has
 * `close` as its action. A refusal leaves terms and review as they are, while a success resets
 * them and clears the selection.
 */
import { useCallback, useState } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { type Question, useConfirmation } from '@/app/confirmation.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import {
  type BatchCloseFinancialForm,
  type BatchCloseReview,
  buildBatchInstallmentPlan,
  changeBatchCloseForm,
  computeBatchCloseReview,
  createBatchCloseForm,
  identifyPlan,
  toBatchTerms,
} from '@/encounters/domain/model/batch-review.ts';
import { describeReceipt, type InstallmentLine } from '@/encounters/domain/model/installment-schedule.ts';
import { takeTickedVisits } from '@/encounters/domain/widgets/batch-closing-link.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { requestSync } from '@/platform/window-events.ts';
import { useBatchSelection } from './use-batch-selection.ts';

/** Installments as somebody edited them, for as long as the plan that they were made from holds. */
interface EditedPlan {
  /**
   * What `identifyPlan` gave at the time of the edit. Once it gives something else, the edited
   * lines are passed over, not adjusted.
   */
  identity: string;
  lines: readonly InstallmentLine[];
}

interface LastClosed {
  batchCloseId: string;
  closedCount: number;
}

/** A colleague may just have added what was forgotten in one of the visits: billed without it, nobody pays for it. */
const askForAdditions = () => requestSync({ reason: 'batch-closing' });

/** Selection, terms and closing of the batch screen. */
export function useBatchClosing() {
  const { user, userId, permissions } = useCurrentUser();
  const kmRate = resolveCompanyKmRate(useAppField('companyProfile'));
  // `useState` gets the function itself, so the ticks are taken when the state is set up and then
  // held; a call in its place would run again with each render.
  const selection = useBatchSelection(useState(takeTickedVisits)[0], kmRate);
  const confirmation = useConfirmation();
  // Null until somebody changes a term. Up to then the form follows the proposal, also when that
  // arrives late.
  const [typed, setTyped] = useState<BatchCloseFinancialForm | null>(null);
  const [termsClientId, setTermsClientId] = useState<string>();
  const [edited, setEdited] = useState<EditedPlan | null>(null);
  const [isReviewed, setIsReviewed] = useState(false);
  const [refusal, setRefusal] = useState('');
  const [lastClosed, setLastClosed] = useState<LastClosed | null>(null);
  const { selectedIds, selectedClientId, selectedTotal } = selection;

  // `selectedIds` is a new array at each render and would restart the query each time. The joined
  // text changes only with the ids or their order; it is split again below, so an id must not
  // contain a blank.
  const visitKey = selectedIds.join(' ');
  const { result: before } = useLiveQuery(
    useCallback(async () => {
      const encounterIds = visitKey.split(' ');
      const { loadAlreadyPaid } = encountersUseCases;
      const [paid, batch] = await Promise.all([
        loadAlreadyPaid.ofBatch(encounterIds),
        loadAlreadyPaid.findBatchBefore(encounterIds),
      ]);
      return { paid, batch };
    }, [visitKey]),
  );
  const mayDiscount = can({ permissions }, 'atendimentos.discount.grant');
  // Somebody who may not grant discounts gets the other terms of the earlier batch proposed, but
  // not its discount.
  const proposed = before?.batch && { ...before.batch, ...(!mayDiscount && { discount: undefined }) };
  const form = typed ?? createBatchCloseForm(proposed);

  const identity = identifyPlan(selectedIds, selectedTotal, form);
  // Worked out here and not in an effect, so lines edited for another selection, total or form are
  // never shown, not even for one render.
  const lines = edited?.identity === identity ? edited.lines : buildBatchInstallmentPlan(selectedTotal, form);
  const review = computeBatchCloseReview(selectedTotal, form, lines, before?.paid);

  // Uses the ids, terms, lines and review of the render that created it. As `confirm` words its
  // question from the same render, the amounts agreed to are the amounts sent.
  async function close(): Promise<void> {
    const result = await encountersUseCases.batchClose.execute({
      ...toBatchTerms(form, lines, review),
      encounterIds: selectedIds,
      kmRate,
      actor: { id: userId, login: user?.login },
      userPermissions: permissions,
    });
    if (!result.success) {
      setRefusal(result.message);
      return;
    }
    setLastClosed(result);
    setIsReviewed(false);
    setTyped(null);
    selection.clear();
  }

  return {
    selection,
    confirmation,
    mayClose: can({ permissions }, 'atendimentos.batchclose.execute'),
    mayDiscount,
    lastClosed,
    form,
    // Starts from the form as shown, so the first change also turns the proposal into typed terms;
    // a later query result no longer alters them.
    change(change: Partial<BatchCloseFinancialForm>) {
      setRefusal('');
      setTyped(changeBatchCloseForm(form, change));
    },
    lines,
    // The first edit copies the computed lines and replaces the one at `place`; a place out of
    // range alters none. The sum is not evened out here: the other lines keep their amounts.
    changeLine(place: number, change: Partial<InstallmentLine>) {
      setRefusal('');
      setEdited({
        identity,
        lines: lines.map((line, index) => (index === place ? { ...line, ...change } : line)),
      });
    },
    review,
    /** Until then nobody can say what is still owed. */
    isReady: before !== undefined,
    refusal,
    isReviewed,
    openReview() {
      setRefusal('');
      // The discount that was agreed with one client, and its reason, would go to the next one.
      if (selectedClientId !== termsClientId) setTyped(null);
      // Remembered beyond the closing of the review, so opening it again for the same client finds
      // the typed terms still there.
      setTermsClientId(selectedClientId);
      setIsReviewed(true);
      askForAdditions();
    },
    closeReview: () => setIsReviewed(false),
    confirm() {
      askForAdditions();
      confirmation.ask(describeClosing(selectedIds.length, review, lines), close);
    },
  };
}

export type BatchClosing = ReturnType<typeof useBatchClosing>;

function describeClosing(
  count: number,
  review: BatchCloseReview,
  lines: readonly InstallmentLine[],
): Question {
  const { netAmount, receivedNowAmount, openAmount } = review;
  const visits = pluralize(count, 'atendimento', 'atendimentos');
  return {
    title: 'Confirmar fechamento em lote',
    description: `O lote com ${visits} e valor líquido de ${formatCurrencyBRL(netAmount)} só será concluído após esta confirmação. ${describeReceipt(receivedNowAmount, openAmount, lines)}`,
    cancelLabel: 'Voltar para revisão',
    confirmLabel: 'Confirmar fechamento',
  };
}
