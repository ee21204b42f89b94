/*
 * Turns one registered payment into the audit events that describe it, without storing anything
 * itself. The payment comes first and its effect on the charge last; a credit, interest and a
 * discount each add an event between them only if there was one. Every event carries the payment's
 * id, as its entity or in the payload, which ties the entries together.
 */
import type { Charge } from '../model/charge.ts';
import type { ChangedInstallments } from '../model/charge-settlement.ts';
import type { ClientCredit, Payment } from '../model/receivables.ts';
import type { MoneyEvent } from './finance-trail.ts';

export interface RegisteredPayment {
  before: Charge;
  charge: Charge;
  payment: Payment;
  credit: ClientCredit | null;
  interestAmount: number;
  discountAmount: number;
  discounted: ChangedInstallments;
  charged: ChangedInstallments;
}

/** What the audit trail says of a payment and of all that came with it. */
export function listPaymentEvents(registered: RegisteredPayment): MoneyEvent[] {
  const { before, charge, payment, credit, interestAmount, discountAmount } = registered;
  const ofCharge = { entityName: 'charges', entityId: charge.id };
  // Interest and discount share this pair, taken before and after the whole payment. When both
  // occur, the difference is their joint effect, and each one's own share stands only in its
  // payload.
  const totals = { before: { totalAmount: before.totalAmount }, after: { totalAmount: charge.totalAmount } };
  const events: MoneyEvent[] = [
    {
      entityName: 'payments',
      entityId: payment.id,
      eventType: 'financeiro.payment.registered',
      after: { ...payment },
      payload: { chargeId: charge.id, amount: payment.amount, method: payment.method },
    },
  ];
  if (credit) {
    events.push({
      entityName: 'clientCredits',
      entityId: credit.id,
      eventType: 'financeiro.client_credit.created_from_overpayment',
      after: { ...credit },
      payload: { chargeId: charge.id, paymentId: payment.id, overpaymentAmount: credit.amount },
    });
  }
  if (interestAmount > 0) {
    // Interest is noted against the first changed installment alone, whereas a discount lists all
    // that it changed.
    const [installmentId] = registered.charged.changedIds;
    events.push({
      ...ofCharge,
      ...totals,
      eventType: 'financeiro.charge.interest_applied',
      payload: { paymentId: payment.id, installmentId, interestAmount },
    });
  }
  if (discountAmount > 0) {
    const installmentIds = registered.discounted.changedIds;
    events.push({
      ...ofCharge,
      ...totals,
      eventType: 'financeiro.charge.settlement_discount_granted',
      payload: { paymentId: payment.id, installmentIds, settlementDiscountAmount: discountAmount },
    });
  }
  events.push({
    ...ofCharge,
    eventType: 'financeiro.charge.payment_applied',
    before: { paidAmount: before.paidAmount, status: before.status },
    after: { paidAmount: charge.paidAmount, status: charge.status },
    payload: { paymentId: payment.id, clientCreditId: credit?.id ?? null, interestAmount },
  });
  return events;
}
