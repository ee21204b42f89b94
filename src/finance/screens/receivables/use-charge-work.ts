/*
 * Holds which charge is open, and in which dialogs, and carries out payments, reversals, credits,
 * cancellation and receipts for it. State keeps only the id and the open parts; the charge itself
 * is read through a live query, so the dialogs follow what is stored. Reversing and cancelling go
 * through a question, then a step-up, then the use case. Actions that leave the charge in the list
 * pass its fresh row to show afterwards.
 */
import { useCallback, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { financeiroUseCases } from '@/container/finance.ts';
import { isSettlementBlocked, type ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { RECEIVABLES } from '@/finance/widgets/live-receivables.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { formatCurrencyBRL, formatTwoDecimals } from '@/lib/formats.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { openPrintWindow } from '@/platform/printing.ts';
import { requestSync } from '@/platform/window-events.ts';
import { type AlertTone, showToast } from '@/ui/index.ts';

const RECEIPT_WINDOW = 'width=820,height=680,scrollbars=yes';
export const PRINT_FAILED =
  'Não foi possível abrir a impressão. Verifique se o navegador bloqueou pop-ups para este site.';

/**
 * Reading and printing are taken out by name; what remains are the use cases that change
 * something.
 */
const { receivables, receipts, ...operations } = financeiroUseCases;

/** What is open of a charge; the payment form may lie over its detail. */
interface OpenCharge {
  chargeId: string;
  detail?: boolean;
  /**
   * An object rather than a flag: it marks the form as open even when typed is undefined, as with
   * a plain click, and carries the earlier input when a form is restored.
   */
  payment?: { typed?: unknown };
  receiptOffer?: boolean;
}

/** The charge that somebody works on, and all that can be done with it. */
export function useChargeWork(show: (row: ReceivableRow) => void) {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const confirmation = useConfirmation();
  const [open, setOpen] = useState<OpenCharge | null>(null);
  const [isApplyingCredit, setIsApplyingCredit] = useState(false);
  // Taken out of the state so that loadCharge changes with the id alone. Opening or closing a part
  // of the same charge doesn't start another reading.
  const chargeId = open?.chargeId;
  const loadCharge = useCallback(
    async () => (chargeId ? receivables.loadDetail(chargeId) : null),
    [chargeId],
  );
  const { result: charge } = useLiveQuery(loadCharge);
  const canRegisterPayments = can(user, 'financeiro.baixa.force');

  /** As the charge is now stored: another window may have taken the payment meanwhile. */
  async function findPaymentRefusal(id: string): Promise<[message: string, tone: AlertTone] | undefined> {
    // Comes first, so that without the permission nothing is read.
    if (!canRegisterPayments)
      return ['Você não possui permissão para registrar ou remover pagamentos.', 'danger'];
    const current = await receivables.loadDetail(id);
    if (!current) return ['Cobrança não encontrada. Atualize a fila financeira.', 'danger'];
    if (isSettlementBlocked(current))
      return ['Cobrança cancelada ou substituída não aceita baixa.', 'warning'];
    // Checked on the stored row, as the list on the screen may still show the charge as open.
    if (current.row.status === 'paid')
      return ['Esta cobrança já está quitada. Atualize a fila financeira.', 'warning'];
    return undefined;
  }

  /** False when it takes no payment; a message says why. */
  async function openPayment(id: string, typed?: unknown): Promise<boolean> {
    // Two people see one transfer arrive: entered by both, it would be the client's credit.
    requestSync({ reason: 'charge-payment' });
    const refusal = await findPaymentRefusal(id);
    // The parts already open are kept only if they belong to the same charge. With the detail of A
    // open, a payment for A lies over it, while a payment for B replaces it and starts with the
    // form alone.
    if (refusal) showToast(...refusal, 8000);
    else setOpen((shown) => ({ ...(shown?.chargeId === id && shown), chargeId: id, payment: { typed } }));
    return !refusal;
  }

  /** At once: the list may still be reading ten years of charges. */
  async function showChanged(id: string) {
    const row = await RECEIVABLES.getById(id);
    // A charge that can no longer be found leaves the list as it is.
    if (row) show(row);
  }

  function close(part: 'detail' | 'payment' | 'receiptOffer') {
    setOpen((shown) => {
      if (!shown) return null;
      // chargeId always stays in rest, so more than one key means that another part is still open.
      // Closing the payment over a detail leaves two keys and the detail remains; closing the
      // detail after that leaves one, and the whole charge is let go. A part must therefore be
      // removed, not set to false.
      const { [part]: _closed, ...rest } = shown;
      return Object.keys(rest).length > 1 ? rest : null;
    });
  }

  async function reverse({ chargeId: id, id: paymentId }: Payment) {
    // Declining the step-up ends the reversal here, before anything is changed.
    if (!(await requireStepUp('estornar pagamento'))) return;
    const reversed = await attempt(
      () => operations.removeChargePayment.execute({ chargeId: id, paymentId, user }),
      'Erro ao estornar pagamento.',
    );
    if (!reversed) return;
    // A payment may have given the client a credit that other charges used; the use case reports
    // such dependent reversals, and the message mentions them.
    const withIt =
      reversed.reversedWithIt.length > 0
        ? ' As baixas por haver que dependiam dele também foram estornadas.'
        : '';
    showToast(`Pagamento estornado com sucesso.${withIt}`, 'success');
    await showChanged(id);
  }

  // True only once the charge is cancelled; a declined step-up and a failed attempt both give
  // false.
  async function cancel(id: string): Promise<boolean> {
    if (!(await requireStepUp('cancelar título financeiro'))) return false;
    const cancelled = await attempt(
      () => operations.cancelCharge.execute({ chargeId: id, user }),
      'Erro ao cancelar cobrança.',
    );
    if (!cancelled) return false;
    // Closes every part, the detail included, since the work on this charge is over.
    setOpen(null);
    showToast('Cobrança cancelada.', 'info');
    return true;
  }

  async function printReceipt({ charge: { id } }: ReceivableDetail) {
    // While the click is being handled: later the browser would block it.
    const printWindow = openPrintWindow(RECEIPT_WINDOW);
    // A native platform prints without a browser window, so a missing one counts as a refusal only
    // elsewhere.
    if (!printWindow && !isNativePlatform())
      return showRefusal('Popup bloqueado. Permita popups para imprimir.');
    await attempt(async () => {
      await receipts.print({ chargeId: id, issuer: user, printWindow });
      return {};
    }, PRINT_FAILED);
  }

  return {
    user,
    charge,
    open,
    confirmation,
    canRegisterPayments,
    canCancelCharges: can(user, 'financeiro.titulo.cancel'),
    // Starts anew instead of merging, so a payment form or receipt offer from before doesn't stay
    // open.
    openDetail: (id: string) => setOpen({ chargeId: id, detail: true }),
    openPayment,
    close,
    // Swaps the payment form for the receipt offer and keeps the detail beneath it if it was open:
    // detail and payment become detail and receiptOffer. If everything was closed meanwhile, it
    // stays closed.
    afterPayment() {
      setOpen(
        (shown) =>
          shown && { chargeId: shown.chargeId, ...(shown.detail && { detail: true }), receiptOffer: true },
      );
      if (chargeId) void showChanged(chargeId);
    },
    isApplyingCredit,
    // Passes no amount, so the use case takes as much as is owed, up to the credit available.
    async applyCredit(id: string) {
      setIsApplyingCredit(true);
      const applied = await attempt(
        () => operations.applyClientCredit.execute({ chargeId: id, user }),
        'Erro ao aplicar haver.',
      );
      // Reset before the result is looked at, so that a failed attempt doesn't leave the flag set.
      setIsApplyingCredit(false);
      if (!applied) return;
      showToast(`Haver de R$ ${formatTwoDecimals(applied.appliedAmount)} aplicado à cobrança.`, 'success');
      await showChanged(id);
    },
    askReversal(payment: Payment) {
      confirmation.ask(
        {
          title: 'Confirmar estorno',
          description: `O lançamento de ${formatCurrencyBRL(payment.amount)} será estornado e o histórico financeiro será preservado.`,
          confirmLabel: 'Confirmar estorno',
          cancelLabel: 'Voltar',
        },
        () => {
          // The question is answered; the password is asked for in its place.
          void reverse(payment);
        },
      );
    },
    // Unlike the reversal, this gives the promise of cancel back to the confirmation.
    askCancellation(id: string) {
      confirmation.ask(
        {
          title: 'Cancelar cobrança',
          description: 'A cobrança será mantida para auditoria, mas ficará marcada como cancelada.',
          confirmLabel: 'Confirmar cancelamento',
          cancelLabel: 'Voltar',
        },
        () => cancel(id),
      );
    },
    printReceipt,
  };
}

/**
 * Derived from the hook, so the dialogs' props follow whatever it returns.
 */
export type ChargeWork = ReturnType<typeof useChargeWork>;
