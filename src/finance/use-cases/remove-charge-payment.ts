import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { fromCents, roundMoney, toCents } from '@/lib/money.ts';
import type { Stores } from '@/store/types.ts';
import { type ChargeRecords, uncoveredCreditOf, withdrawUncovered } from '../model/charge-balance.ts';
import { dropInterest } from '../model/charge-settlement.ts';
import {
  returnToClientCredits,
  sumCreditsFromCharge,
  withdrawClientCredits,
} from '../model/client-credit-rules.ts';
import { isGivenByChoice } from '../model/excess-credits.ts';
import { enteredIdOf } from '../model/moved-payments.ts';
import { isPaymentReversal, sumEffectivePayments } from '../model/receivable-rules.ts';
import { type ClientCredit, createPayment, type Payment } from '../model/receivables.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { listCreditUses } from './credit-uses.ts';
import { answerStored, refuseWith } from './finance-answers.ts';
import { type FinanceTrail, paymentActor } from './finance-trail.ts';

export interface RemoveChargePaymentInput {
  chargeId: string;
  paymentId: string;
  user: UserSnapshot | null;
}

type PaymentName = Pick<Payment, 'id' | 'chargeId'>;

/** Undoes a payment by a reversal entry; the payment itself stays as it was written. */
export class RemoveChargePaymentUseCase {
  private readonly ledger: ChargeLedger;
  private readonly stores: Pick<Stores, 'charges' | 'clientCredits' | 'payments'>;
  private readonly trail: FinanceTrail;

  constructor(
    ledger: ChargeLedger,
    stores: Pick<Stores, 'charges' | 'clientCredits' | 'payments'>,
    trail: FinanceTrail,
  ) {
    this.ledger = ledger;
    this.stores = stores;
    this.trail = trail;
  }

  execute({ chargeId, paymentId, user }: RemoveChargePaymentInput) {
    return answerStored('Erro ao estornar pagamento.', 'PERSISTENCE_ERROR', async () => {
      requirePermission(user, 'financeiro.baixa.force');
      return this.ledger.run(async () => {
        const payment = { id: paymentId, chargeId };
        const others = await this.findCircle(payment, user);
        for (const other of others) await this.takeBack(other, user);
        const reversed = await this.takeBack(payment, user);
        for (const { chargeId: id } of [payment, ...others]) await this.withdrawCredits(id);
        return { ...reversed, reversedWithIt: others };
      });
    });
  }

  private takeBack({ id, chargeId }: PaymentName, user: UserSnapshot | null) {
    return this.ledger.change(chargeId, (records) =>
      this.reverse(records, findReversible(records, id), user),
    );
  }

  /**
   * Bills that were paid with credit from each other hold each other's payments: none of them can be taken back first.
   * Gives those that have to go together with this one.
   */
  private async findCircle(payment: PaymentName, user: UserSnapshot | null): Promise<PaymentName[]> {
    const found = new Map([[payment.id, payment]]);
    const holders = new Map<string, readonly string[]>();
    for (const [id, each] of found) {
      const holding = await this.listHolders(each, user);
      holders.set(
        id,
        holding.map((holder) => holder.id),
      );
      for (const holder of holding) found.set(holder.id, holder);
    }
    const waiting = new Set([payment.id]);
    for (const id of waiting) {
      for (const [held, ids] of holders) if (ids.includes(id)) waiting.add(held);
    }
    // One that doesn't wait for this payment can be taken back before it.
    return waiting.size === found.size ? [...found.values()].slice(1) : [];
  }

  /** What was paid with the credit that the payment had made, if too little of it is left to withdraw. */
  private listHolders({ id, chargeId }: PaymentName, user: UserSnapshot | null): Promise<Payment[]> {
    return this.ledger.change(chargeId, async (records) => {
      const reversed = findReversible(records, id);
      const reversal = createReversal(reversed, user, new Date().toISOString());
      const payments = [...records.payments, reversal];
      const credits = replaceById(
        records.credits,
        await this.settleCredits(records, reversed, payments, reversal),
      );
      if (uncoveredCreditOf({ ...records, payments, credits }) === 0) return [];
      const sources = { stores: this.stores, ledger: this.ledger };
      const uses = await Promise.all(records.credits.map((credit) => listCreditUses(credit, sources)));
      return uses.flat().map(({ payment }) => payment);
    });
  }

  /** In a circle, credit can only go once all that was paid with it was taken back. */
  private withdrawCredits(chargeId: string): Promise<void> {
    return this.ledger.change(chargeId, async (records) => {
      const withdrawn = withdrawUncovered(records, new Date().toISOString());
      const credits = replaceById(records.credits, withdrawn);
      if (uncoveredCreditOf({ ...records, credits }) > 0) {
        refuseWith(
          'INVALID_OPERATION',
          'O haver gerado por este pagamento já foi usado. Estorne antes a baixa feita com ele.',
        );
      }
      if (withdrawn.length > 0) await this.ledger.write({ charge: records.charge, credits: withdrawn });
    });
  }

  private async reverse(records: ChargeRecords, reversed: Payment, user: UserSnapshot | null) {
    const now = new Date().toISOString();
    const reversal = createReversal(reversed, user, now);
    const payments = [...records.payments, reversal];
    const asked = { ...records, ...dropInterest(records, reversed.id) };
    const changedCredits = await this.settleCredits(asked, reversed, payments, reversal);
    const { charge, installments } = await this.ledger.addPayments(
      asked,
      { payments: [reversal], credits: changedCredits },
      now,
    );
    if (installments.length === 0 && records.installments.length === 0) {
      refuseWith(
        'INVALID_OPERATION',
        'Cobrança sem parcelas vinculadas. Regularize a estrutura financeira antes da remoção.',
      );
    }
    const { paidAmount, status } = records.charge;
    await this.trail.record(user, charge.id, [
      {
        entityName: 'payments',
        entityId: reversal.id,
        eventType: 'financeiro.payment.reversed',
        before: { ...reversed },
        after: { ...reversal },
        payload: { chargeId: charge.id, reversedPaymentId: reversed.id },
      },
      {
        entityName: 'charges',
        entityId: charge.id,
        eventType: 'financeiro.charge.payment_reversed',
        before: { paidAmount, status },
        after: { paidAmount: charge.paidAmount, status: charge.status },
        payload: { paymentId: reversed.id, reversalPaymentId: reversal.id },
      },
    ]);
    return { charge, installments };
  }

  /** Credit that the payment had used comes back to the client; credit that it had made goes with it, if it can. */
  private async settleCredits(
    { charge, credits }: ChargeRecords,
    reversed: Payment,
    payments: readonly Payment[],
    { id: reversalId, createdAt: now }: Payment,
  ): Promise<ClientCredit[]> {
    if (reversed.method !== 'client_credit') {
      // What others paid stays on the bill: credit is only what exceeds that.
      const exceeding = Math.max(0, toCents(sumEffectivePayments(payments)) - toCents(charge.totalAmount));
      const given = toCents(sumCreditsFromCharge(credits, charge.id));
      // A batch that took its visits' payments over dates them anew.
      const entered = (await this.stores.payments.getById(enteredIdOf(reversed))) ?? reversed;
      const since = credits.filter((credit) => mayComeOf(credit, entered));
      return withdrawClientCredits(since, fromCents(given - exceeding), now);
    }
    const returned = await this.returnCredit(charge.clientId, reversed, reversalId, now);
    const fromCharge = replaceById(credits, returned);
    const withdrawn = withdrawUncovered({ charge, payments, credits: fromCharge }, now);
    const others = returned.filter(({ id }) => !withdrawn.some((credit) => credit.id === id));
    return [...others, ...withdrawn];
  }

  private async returnCredit(clientId: string, reversed: Payment, reversalId: string, now: string) {
    const used = { id: enteredIdOf(reversed), amount: reversed.amount, reversalId };
    // Corrected since, the visit may be another client's: the credit goes back to whose it was.
    const credits = (await this.stores.clientCredits.list()).filter(
      (credit) => credit.clientId === clientId || credit.uses?.[used.id],
    );
    return returnToClientCredits(credits, used, now);
  }
}

/** What was the client's before did not, nor what was made so by choice as the payment came in. */
function mayComeOf(credit: ClientCredit, { createdAt }: Payment): boolean {
  return credit.createdAt > createdAt || (credit.createdAt === createdAt && !isGivenByChoice(credit));
}

function createReversal(reversed: Payment, user: UserSnapshot | null, now: string): Payment {
  return createPayment({
    // The same on every device: taken back twice offline, the money would leave the cash book twice.
    id: `payment_reversal_${reversed.id}`,
    chargeId: reversed.chargeId,
    amount: -roundMoney(reversed.amount),
    method: reversed.method,
    // Dated ahead, the money would else go out in one month and come in in the next.
    ...(reversed.receivedAt > now && { receivedAt: reversed.receivedAt }),
    notes: 'Estorno registrado para preservar o histórico financeiro.',
    reversalOfPaymentId: reversed.id,
    ...paymentActor(user),
    now,
  });
}

function findReversible({ charge, payments }: ChargeRecords, paymentId: string): Payment {
  const refuse = (reason: string) => refuseWith('INVALID_OPERATION', reason);
  if (charge.status === 'cancelled') refuse('Não é possível remover pagamento de cobrança cancelada.');
  if (!isInForce(charge))
    refuse('Não é possível remover pagamento de cobrança substituída por reconciliação financeira.');
  const payment = payments.find(({ id }) => id === paymentId);
  if (!payment) return refuseWith('NOT_FOUND', 'Pagamento não encontrado para esta cobrança.');
  if (isPaymentReversal(payment))
    refuse('Este lançamento já é um estorno e não pode ser revertido por este fluxo.');
  if (payments.some((each) => isPaymentReversal(each) && each.reversalOfPaymentId === paymentId))
    refuse('Este pagamento já possui um estorno registrado.');
  return payment;
}

function replaceById(credits: readonly ClientCredit[], changed: readonly ClientCredit[]): ClientCredit[] {
  return credits.map((credit) => changed.find(({ id }) => id === credit.id) ?? credit);
}
