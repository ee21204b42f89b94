/*
 * Registers a payment on a charge, with an optional discount and a decision about any excess.
 * `execute` checks permissions and amounts, then works on the charge's records inside the ledger:
 * closed charges are refused, `applyPayment` splits the excess into interest or credit, and
 * `settle` adjusts total and installments before the ledger adds the payment. The trail entry
 * comes last, built from the charge before and after. Refusals interrupt the work wherever they
 * occur, and all of them come before the ledger is asked to add the payment.
 */
import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { createId } from '@/lib/ids.ts';
import { fromCents, roundMoney, toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { Charge } from '../model/charge.ts';
import { balanceOfCharge, type ChargeRecords } from '../model/charge-balance.ts';
import { chargeInterest, grantDiscount } from '../model/charge-settlement.ts';
import { readBilledAmount } from '../model/paid-before.ts';
import type { OverpaymentAction } from '../model/payment-form.ts';
import type { PaymentMethod } from '../model/receivable-labels.ts';
import { computePaymentApplication, toReceivedAtTimestamp } from '../model/receivable-rules.ts';
import { createClientCredit, createPayment } from '../model/receivables.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { answerStored, refuseWith } from './finance-answers.ts';
import { type FinanceTrail, paymentActor } from './finance-trail.ts';
import { listPaymentEvents } from './payment-events.ts';

export interface RegisterChargePaymentInput {
  chargeId: string;
  /** All that was received, also what exceeds the balance. */
  amount: number;
  method: PaymentMethod;
  /** A calendar date or a time; empty for now. */
  receivedAt: string;
  notes: string;
  /**
   * Left out means no discount; above zero it needs a second permission.
   */
  settlementDiscountAmount?: number;
  /**
   * Matters only when the payment exceeds the balance. If it is missing then, the payment is
   * refused so that a person can decide.
   */
  overpaymentAction?: OverpaymentAction | undefined;
  user: UserSnapshot | null;
}

/**
 * `discountAmount` is the rounded discount, zero when none was given; calculations use it instead
 * of the optional input field.
 */
interface PaymentTerms extends RegisterChargePaymentInput {
  discountAmount: number;
}

export class RegisterChargePaymentUseCase {
  private readonly ledger: ChargeLedger;
  private readonly batchCloses: Pick<Stores['batchCloses'], 'getById'>;
  private readonly trail: FinanceTrail;

  constructor(
    ledger: ChargeLedger,
    batchCloses: Pick<Stores['batchCloses'], 'getById'>,
    trail: FinanceTrail,
  ) {
    this.ledger = ledger;
    this.batchCloses = batchCloses;
    this.trail = trail;
  }

  execute(input: RegisterChargePaymentInput) {
    return answerStored('Erro ao registrar pagamento.', 'PERSISTENCE_ERROR', async () => {
      requirePermission(input.user, 'financeiro.baixa.force');
      // The checks below run on the rounded amounts, the same ones that `settle` goes on to use.
      const amount = roundMoney(input.amount);
      const discountAmount = roundMoney(input.settlementDiscountAmount ?? 0);
      if (amount <= 0) refuseWith('INVALID_OPERATION', 'Informe um valor de pagamento válido.');
      if (discountAmount < 0) refuseWith('INVALID_OPERATION', 'Informe um desconto válido.');
      if (discountAmount > 0) requirePermission(input.user, 'financeiro.parcela.edit');
      return this.ledger.change(input.chargeId, async (records) => {
        // Checked inside the ledger change, on the same records that the payment is then applied
        // to.
        await this.refuseWhereClosed(records.charge);
        return this.settle(records, { ...input, amount, discountAmount });
      });
    });
  }

  private async refuseWhereClosed(charge: Charge): Promise<void> {
    // Ends by throwing, so the conditions below need no return after it.
    const refuse = (reason: string) =>
      refuseWith('INVALID_OPERATION', `Não é possível registrar pagamento em ${reason}.`);
    if (charge.status === 'cancelled') refuse('cobrança cancelada');
    if (!isInForce(charge)) refuse('cobrança substituída por reconciliação financeira');
    // A charge outside any batch skips the lookup, and a batch that cannot be found does not block
    // the payment.
    const batchClose = charge.batchCloseId ? await this.batchCloses.getById(charge.batchCloseId) : undefined;
    if (batchClose && !isInForce(batchClose)) refuse('lote cancelado ou substituído');
  }

  private async settle(records: ChargeRecords, terms: PaymentTerms) {
    const now = new Date().toISOString();
    // Works from the recomputed balance, as the stored charge may lag behind its payments.
    const balance = balanceOfCharge(records, now);
    const before = balance.charge;
    const { discountAmount, user } = terms;
    // Comes before anything is created, so an excess without a decision leaves neither payment nor
    // credit behind.
    const { interestAmount, creditAmount } = applyPayment(before, balance.paidAmount, terms);
    if (balance.installments.length === 0) refuseWithoutInstallment(records);

    const payment = createPayment({
      chargeId: before.id,
      amount: terms.amount,
      method: terms.method,
      receivedAt: toReceivedAtTimestamp(terms.receivedAt, now),
      notes: terms.notes,
      ...paymentActor(user),
      now,
    });
    const credit =
      creditAmount > 0
        ? createClientCredit({
            id: createId('clientCredit'),
            clientId: before.clientId,
            clientName: before.clientName,
            originChargeId: before.id,
            originEncounterId: before.encounterId,
            amount: creditAmount,
            reason: 'Haver gerado por pagamento acima do saldo da cobrança.',
            now,
          })
        : null;
    // The discount is granted first and interest is charged on the result, so both end up in the
    // same set of installments.
    const discounted = grantDiscount(balance.installments, discountAmount, terms.amount);
    const charged = chargeInterest(discounted.installments, interestAmount);
    // With 100 billed, 30 paid and 80 received as interest, 10 is added and the total becomes 110.
    // A discount of 50 on 300 gives 250.
    const totalAmount = roundMoney(before.totalAmount - discountAmount + interestAmount);
    const difference = roundMoney(interestAmount - discountAmount);
    // The difference is kept under the payment's id, apart from those of other payments, so each
    // can be told from the rest. When it is zero, `changed` is false and spreading it adds no
    // fields.
    const changed = difference !== 0 && {
      netAmount: readBilledAmount(records),
      paymentDifferences: { ...before.paymentDifferences, [payment.id]: difference },
    };
    // What the charge asks for after discount and interest, but still without this payment, which
    // `addPayments` brings in next.
    const asked = {
      ...records,
      charge: { ...before, totalAmount, ...changed },
      installments: charged.installments,
    };
    const { charge, installments } = await this.ledger.addPayments(
      asked,
      { payments: [payment], credits: credit ? [credit] : [] },
      now,
    );

    // `before` holds the recomputed charge from ahead of the payment, so the events can set it
    // against the new one.
    const change = { before, charge, payment, credit, interestAmount, discountAmount };
    await this.trail.record(user, charge.id, listPaymentEvents({ ...change, discounted, charged }));
    return {
      charge,
      payment,
      installments,
      clientCredit: credit,
      interestAmount,
      settlementDiscountAmount: discountAmount,
    };
  }
}

/** What exceeds the balance becomes the client's credit or interest, as the person decides. */
function applyPayment(charge: Charge, paidBefore: number, terms: PaymentTerms) {
  const { discountAmount, overpaymentAction } = terms;
  const previousPaidCents = toCents(paidBefore);
  const totalCents = toCents(charge.totalAmount);
  // The discount may take up the open balance at most. The floor of zero means a charge paid
  // beyond its total accepts no discount.
  if (toCents(discountAmount) > Math.max(0, totalCents - previousPaidCents)) {
    refuseWith('INVALID_OPERATION', 'O desconto não pode ser maior que o saldo em aberto da cobrança.');
  }
  // The discount lowers the total first: 300 less 50, with 150 paid, leaves 100, so a payment of
  // 100 produces no excess.
  const application = computePaymentApplication({
    totalAmountCents: totalCents - toCents(discountAmount),
    previousPaidCents,
    paymentAmountCents: toCents(terms.amount),
  });
  const excess = fromCents(application.overpaymentCents);
  // A decision is demanded only when there is an excess. The amounts go along with the refusal: 80
  // received with 70 open reports 10 over and 70 remaining.
  if (excess > 0 && !isOneOf(['create_credit', 'apply_as_interest'], overpaymentAction)) {
    refuseWith(
      'OVERPAYMENT_REQUIRES_DECISION',
      'O pagamento excede o saldo da cobrança. Escolha gerar haver ou cobrar o excedente como juros.',
      { overpaymentAmount: excess, remainingAmount: fromCents(application.remainingBeforePaymentCents) },
    );
  }
  // The excess goes entirely to one side, so interest and credit are never both above zero.
  const isInterest = overpaymentAction === 'apply_as_interest';
  const interestAmount = isInterest ? excess : 0;
  return {
    interestAmount,
    creditAmount: isInterest ? 0 : excess,
  };
}

/**
 * Called when the balance has no installment to pay. The stored ones decide the message: none at
 * all means the charge lacks its structure, otherwise none of them is active.
 */
function refuseWithoutInstallment({ installments }: ChargeRecords): never {
  return refuseWith(
    'INVALID_OPERATION',
    installments.length === 0
      ? 'Cobrança sem parcelas vinculadas. Regularize a estrutura financeira antes da baixa.'
      : 'Não é possível registrar pagamento em cobrança sem parcela ativa para baixa.',
  );
}
