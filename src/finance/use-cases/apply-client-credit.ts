/*
 * Pays a charge, wholly or in part, out of the credit its client still has. The ledger hands over
 * the charge's records; from them the open balance is worked out, then the oldest credits are
 * drawn on until the amount is reached. One payment and the reduced credits go back to the ledger
 * together, followed by an entry in the trail. Refusals come before anything is written.
 */
import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { fromCents, roundMoney, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Stores } from '@/store/types.ts';
import { balanceOfCharge, type ChargeRecords } from '../model/charge-balance.ts';
import { consumeClientCredit, sumAvailableClientCredit } from '../model/client-credit-rules.ts';
import { type ClientCredit, createPayment } from '../model/receivables.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { answerStored, refuseWith } from './finance-answers.ts';
import { type FinanceTrail, paymentActor } from './finance-trail.ts';

export interface ApplyClientCreditInput {
  chargeId: string;
  /** Without one, as much as is owed. */
  amount?: number;
  user: UserSnapshot | null;
}

export class ApplyClientCreditUseCase {
  private readonly ledger: ChargeLedger;
  /**
   * Narrowed to the one reading it needs; the changed credits are written through the ledger.
   */
  private readonly clientCredits: Pick<Stores['clientCredits'], 'listAvailableByClient'>;
  private readonly trail: FinanceTrail;

  constructor(
    ledger: ChargeLedger,
    clientCredits: Pick<Stores['clientCredits'], 'listAvailableByClient'>,
    trail: FinanceTrail,
  ) {
    this.ledger = ledger;
    this.clientCredits = clientCredits;
    this.trail = trail;
  }

  execute(input: ApplyClientCreditInput) {
    return answerStored('Erro ao aplicar haver.', 'PERSISTENCE_ERROR', async () => {
      // Checked inside answerStored, and before the ledger is asked for the charge.
      requirePermission(input.user, 'financeiro.baixa.force');
      return this.ledger.change(input.chargeId, (records) => this.apply(records, input));
    });
  }

  private async apply(records: ChargeRecords, { amount, user }: ApplyClientCreditInput) {
    // The steps below rely on this ending the run: none of the checks returns by itself.
    const refuse = (reason: string) => refuseWith('INVALID_OPERATION', reason);
    // One moment for balance, payment, credits and ledger, so that they all carry the same time.
    const now = new Date().toISOString();
    const { charge: before, paidAmount, installments: payable } = balanceOfCharge(records, now);
    if (before.status === 'cancelled') refuse('Não é possível aplicar haver em cobrança cancelada.');
    if (!isInForce(before))
      refuse('Não é possível aplicar haver em cobrança substituída por reconciliação financeira.');
    if (payable.length === 0) refuse('Cobrança sem parcela ativa para baixa.');
    // Rounded, because subtracting decimal amounts can leave a tiny remainder that would pass as
    // an open balance.
    const open = roundMoney(before.totalAmount - paidAmount);
    if (open <= 0) refuse('Cobrança já quitada — não há saldo para aplicar haver.');
    const available = await this.clientCredits.listAvailableByClient(before.clientId);
    const availableAmount = sumAvailableClientCredit(available);
    if (availableAmount <= 0) refuse('Cliente sem haver disponível para aplicar.');
    const requested = amount === undefined ? open : roundMoney(amount);
    if (requested <= 0) refuse('Informe um valor de haver válido para aplicar.');
    // The smallest of the three limits wins. With 80 owed and 50 in credit, no given amount leads
    // to 50, and a request for 30 leads to 30. Neither the balance nor the credit can be exceeded.
    const appliedAmount = roundMoney(Math.min(requested, open, availableAmount));
    if (appliedAmount <= 0) refuse('Nenhum valor de haver a aplicar.');

    // Must come before the payment, whose id is made from the credits taken.
    const taken = takeOldestFirst(available, appliedAmount);
    const payment = createPayment({
      id: nameUse(before.id, taken),
      chargeId: before.id,
      amount: appliedAmount,
      method: 'client_credit',
      notes: 'Baixa por haver do cliente.',
      ...paymentActor(user),
      now,
    });
    // Each credit is reduced by its own share, not by the whole amount, and is given the payment
    // that used it.
    const credits = taken.map(({ credit, amount }) => consumeClientCredit(credit, amount, payment, now));
    const { charge, installments } = await this.ledger.addPayments(
      records,
      { payments: [payment], credits },
      now,
    );
    // Recorded after the ledger has taken the payment, with the ids of all credits used, so that
    // the payment can be traced back to them.
    await this.trail.record(user, charge.id, [
      {
        entityName: 'payments',
        entityId: payment.id,
        eventType: 'financeiro.client_credit.applied',
        after: { ...payment },
        payload: {
          chargeId: charge.id,
          paymentId: payment.id,
          appliedAmount,
          creditIds: credits.map(({ id }) => id),
        },
      },
    ]);
    return { charge, payment, installments, appliedAmount, credits };
  }
}

/**
 * The share drawn from one credit, as a money amount rather than in cents.
 */
interface Taken {
  credit: ClientCredit;
  amount: number;
}

/** The same on every device, or a credit that two people use for one bill would pay it twice. */
function nameUse(chargeId: string, taken: readonly Taken[]): string {
  // The time of the last change is part of the name: the same credit, changed since, gives a
  // different payment id when it is used for this charge again.
  const names = taken.map(({ credit }) => `${credit.id}_${Date.parse(credit.updatedAt)}`);
  return `payment_${chargeId}_${names.join('_')}`;
}

function takeOldestFirst(available: readonly ClientCredit[], amount: number): Taken[] {
  // Counted in whole cents, so that repeated subtraction ends at exactly zero.
  let leftCents = toCents(amount);
  return available
    .toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt))
    .flatMap((credit) => {
      // Relies on flatMap going through the sorted credits in order, as leftCents carries over
      // from one to the next. For 60 out of credits of 30, 50 and 20, it takes 30, then 30, then
      // nothing, and the third is left out.
      const takenCents = Math.min(toCents(credit.availableAmount), leftCents);
      leftCents -= takenCents;
      return takenCents > 0 ? [{ credit, amount: fromCents(takenCents) }] : [];
    });
}
