import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { roundMoney } from '@/lib/money.ts';
import type { Stores } from '@/store/types.ts';
import {
  balanceOfCharge,
  type ChargeRecords,
  lastReceivedAt,
  spreadOverInstallments,
  uncoveredCreditOf,
} from '../model/charge-balance.ts';
import { dropInterest } from '../model/charge-settlement.ts';
import { findCreditUse, returnToClientCredits, withdrawClientCredits } from '../model/client-credit-rules.ts';
import { isPaymentReversal } from '../model/receivable-rules.ts';
import { type ClientCredit, createPayment, type Payment } from '../model/receivables.ts';
import { isFinancialRecordSuperseded } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { answerStored, refuseWith } from './finance-answers.ts';
import { type FinanceTrail, paymentActor } from './finance-trail.ts';

export interface RemoveChargePaymentInput {
  chargeId: string;
  paymentId: string;
  user: UserSnapshot | null;
}

/** Undoes a payment by a reversal entry; the payment itself stays as it was written. */
export class RemoveChargePaymentUseCase {
  private readonly ledger: ChargeLedger;
  private readonly stores: Pick<Stores, 'clientCredits' | 'payments'>;
  private readonly trail: FinanceTrail;

  constructor(ledger: ChargeLedger, stores: Pick<Stores, 'clientCredits' | 'payments'>, trail: FinanceTrail) {
    this.ledger = ledger;
    this.stores = stores;
    this.trail = trail;
  }

  execute({ chargeId, paymentId, user }: RemoveChargePaymentInput) {
    return answerStored('Erro ao estornar pagamento.', 'PERSISTENCE_ERROR', async () => {
      requirePermission(user, 'financeiro.baixa.force');
      return this.ledger.change(chargeId, (records) =>
        this.reverse(records, findReversible(records, paymentId), user),
      );
    });
  }

  private async reverse(records: ChargeRecords, reversed: Payment, user: UserSnapshot | null) {
    const now = new Date().toISOString();
    const reversal = createPayment({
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
    const payments = [...records.payments, reversal];
    const changedCredits = await this.settleCredits(records, reversed, payments, reversal);
    const credits = replaceById(records.credits, changedCredits);
    const asked = dropInterest(records, reversed.id);
    const after = balanceOfCharge({ ...asked, payments, credits }, now);
    if (after.installments.length === 0 && records.installments.length === 0) {
      refuseWith(
        'INVALID_OPERATION',
        'Cobrança sem parcelas vinculadas. Regularize a estrutura financeira antes da remoção.',
      );
    }
    const paid = spreadOverInstallments(
      after.installments,
      after.charge.totalAmount,
      after.paidAmount,
      lastReceivedAt(payments) ?? now,
      now,
    );
    const paidIds = new Set(paid.map(({ id }) => id));
    const others = asked.installments.filter(({ id }) => !paidIds.has(id));
    const installments = [...paid, ...others.map((each) => ({ ...each, updatedAt: now }))].sort(
      (a, b) => a.installmentNumber - b.installmentNumber,
    );
    const charge = await this.ledger.write({
      charge: { ...after.charge, updatedAt: now },
      payments: [reversal],
      credits: changedCredits,
      installments,
    });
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

  /** Credit that the payment had used comes back to the client; credit that it had made goes with it. */
  private async settleCredits(
    { charge, credits }: ChargeRecords,
    reversed: Payment,
    payments: readonly Payment[],
    { id: reversalId, createdAt: now }: Payment,
  ): Promise<ClientCredit[]> {
    const returned =
      reversed.method === 'client_credit'
        ? await this.returnCredit(charge.clientId, reversed, reversalId, now)
        : [];
    const fromCharge = replaceById(credits, returned);
    const uncovered = uncoveredCreditOf({ charge, payments, credits: fromCharge });
    if (uncovered === 0) return returned;
    const withdrawn = withdrawClientCredits(fromCharge, uncovered, now);
    if (!withdrawn) {
      return refuseWith(
        'INVALID_OPERATION',
        'O haver gerado por este pagamento já foi usado. Estorne antes a baixa feita com ele.',
      );
    }
    const others = returned.filter(({ id }) => !withdrawn.some((credit) => credit.id === id));
    return [...others, ...withdrawn];
  }

  private async returnCredit(clientId: string, reversed: Payment, reversalId: string, now: string) {
    const credits = await this.stores.clientCredits.listByClient(clientId);
    const uses = await this.stores.payments.getMany(
      credits.flatMap((credit) => Object.keys(credit.uses ?? {})),
    );
    const { id } = findCreditUse(reversed, [...uses.values()]) ?? reversed;
    return returnToClientCredits(credits, { id, amount: reversed.amount, reversalId }, now);
  }
}

function findReversible({ charge, payments }: ChargeRecords, paymentId: string): Payment {
  const refuse = (reason: string) => refuseWith('INVALID_OPERATION', reason);
  if (charge.status === 'cancelled') refuse('Não é possível remover pagamento de cobrança cancelada.');
  if (isFinancialRecordSuperseded(charge))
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
