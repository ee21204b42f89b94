import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { balanceOfCharge, type ChargeRecords, uncoveredCreditOf } from '../model/charge-balance.ts';
import { statusOfCredit } from '../model/client-credit-rules.ts';
import { listEffectivePayments } from '../model/receivable-rules.ts';
import { type ClientCredit, createPayment, type Payment } from '../model/receivables.ts';
import type { ChargeLedger } from './charge-ledger.ts';

interface CreditSettlementDependencies {
  stores: Pick<Stores, 'charges' | 'payments' | 'clientCredits'>;
  records: Pick<RecordWriters, 'clientCredits'>;
  ledger: ChargeLedger;
  transaction: TransactionRunner;
}

/**
 * Two people used one credit for two bills without a network, or one gave its money back. Whoever used it first keeps
 * it; the other bill is open again.
 */
export class CreditSettlement {
  private readonly deps: CreditSettlementDependencies;

  constructor(deps: CreditSettlementDependencies) {
    this.deps = deps;
  }

  async settle(clientId: string): Promise<void> {
    const { stores, ledger, transaction } = this.deps;
    await transaction.run(async () => {
      const credits = await stores.clientCredits.listByClient(clientId);
      if (credits.length === 0) return;
      const charges = await ledger.completeMany(await stores.charges.listByClient(clientId));
      const lacking = new Map(charges.map((each) => [each.charge.id, toCents(uncoveredCreditOf(each))]));
      const uses = charges
        .flatMap(({ payments }) => listEffectivePayments(payments))
        .filter(({ method }) => method === 'client_credit')
        .sort((a, b) => compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id));
      const granted = toCents(sumMoney(credits.map(({ amount }) => amount))) - sum([...lacking.values()]);
      let excess = toCents(sumMoney(uses.map(({ amount }) => amount))) - granted;
      const taken = uses.filter((use, place) => isTakenTwice(use, uses.slice(0, place), credits, lacking));
      if (excess <= 0 || taken.length === 0) return;
      const returned: Payment[] = [];
      for (const use of taken.reverse()) {
        if (excess <= 0) break;
        excess -= toCents(use.amount);
        returned.push(use);
      }
      for (const use of returned) await this.takeBack(use, charges);
      await this.write(credits, lacking, returned, uses);
    });
  }

  private async takeBack(use: Payment, charges: readonly ChargeRecords[]): Promise<void> {
    const { id, chargeId, amount, method, actorId, actorLogin, createdAt: now } = use;
    const notes = 'O haver já havia sido usado ou estornado em outro aparelho.';
    const given = {
      id: `payment_reversal_${id}`,
      chargeId,
      amount: -amount,
      method,
      notes,
      actorId,
      actorLogin,
    };
    const reversal = createPayment({ ...given, reversalOfPaymentId: id, now });
    const bill = charges.find(({ charge }) => charge.id === chargeId);
    if (!bill) return;
    const { charge, installments } = balanceOfCharge(
      { ...bill, payments: [...bill.payments, reversal] },
      now,
    );
    await this.deps.ledger.write({ charge, installments, payments: [reversal] });
  }

  private async write(
    credits: readonly ClientCredit[],
    lacking: Map<string, number>,
    returned: readonly Payment[],
    uses: readonly Payment[],
  ): Promise<void> {
    const { records } = this.deps;
    let used = toCents(sumMoney(uses.filter((use) => !returned.includes(use)).map(({ amount }) => amount)));
    for (const credit of credits.toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt))) {
      const withdrawn = Math.min(toCents(credit.amount), lacking.get(credit.originChargeId ?? '') ?? 0);
      lacking.set(credit.originChargeId ?? '', (lacking.get(credit.originChargeId ?? '') ?? 0) - withdrawn);
      const amount = toCents(credit.amount) - withdrawn;
      const usedHere = Math.min(used, amount);
      used -= usedHere;
      const amounts = {
        amount: fromCents(amount),
        usedAmount: fromCents(usedHere),
        availableAmount: fromCents(amount - usedHere),
      };
      await records.clientCredits.change(credit.id, () => ({
        ...credit,
        ...amounts,
        status: statusOfCredit(amounts),
      }));
    }
  }
}

/** Named after the credit as it was seen (`ApplyClientCreditUseCase`), two uses of one version are recognised. */
function isTakenTwice(
  use: Payment,
  earlier: readonly Payment[],
  credits: readonly ClientCredit[],
  lacking: ReadonlyMap<string, number>,
): boolean {
  const seen = seenCreditOf(use);
  const credit = credits.find(({ id }) => seen.startsWith(`${id}_`));
  const isGivenBack = credit && (credit.amount === 0 || (lacking.get(credit.originChargeId ?? '') ?? 0) > 0);
  return Boolean(isGivenBack) || earlier.some((other) => seenCreditOf(other) === seen);
}

function seenCreditOf({ id, chargeId }: Payment): string {
  return id.slice(`payment_${chargeId}_`.length);
}

function sum(amounts: readonly number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0);
}
