import { toCents } from '@/lib/money.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { balanceOfCharge } from '../model/charge-balance.ts';
import { returnToClientCredits } from '../model/client-credit-rules.ts';
import { type ClientCredit, createPayment } from '../model/receivables.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { type CreditUse, listCreditUses } from './credit-uses.ts';

interface CreditSettlementDependencies {
  stores: Pick<Stores, 'charges' | 'payments' | 'clientCredits'>;
  ledger: ChargeLedger;
  transaction: TransactionRunner;
}

/**
 * Two people paid two bills with one credit without knowing of each other, or one gave its money back. Whoever used it
 * first keeps it; the other bill is open again.
 */
export class CreditSettlement {
  private readonly deps: CreditSettlementDependencies;

  constructor(deps: CreditSettlementDependencies) {
    this.deps = deps;
  }

  async settle(creditIds: readonly string[]): Promise<void> {
    const { stores, transaction } = this.deps;
    for (const { id } of [...(await stores.clientCredits.getMany(creditIds)).values()].filter(isOverdrawn))
      await transaction.run(() => this.takeBackLatest(id));
  }

  private async takeBackLatest(creditId: string): Promise<void> {
    const credit = await this.deps.stores.clientCredits.getById(creditId);
    if (!credit || !isOverdrawn(credit)) return;
    let excess = toCents(credit.usedAmount) - toCents(credit.amount);
    for (const use of await listCreditUses(credit, this.deps)) {
      if (excess <= 0) break;
      excess -= toCents(credit.uses?.[use.id]);
      await this.takeBack(use, credit.clientId);
    }
  }

  private async takeBack({ id, payment }: CreditUse, clientId: string): Promise<void> {
    const { stores, ledger } = this.deps;
    const { chargeId, amount, method, actorId, actorLogin, receivedAt: now } = payment;
    const bill = await ledger.read(chargeId);
    if (!bill) return;
    const reversal = createPayment({
      id: `payment_reversal_${payment.id}`,
      ...{ chargeId, method, actorId, actorLogin, now, amount: -amount, reversalOfPaymentId: payment.id },
      notes: 'O haver já havia sido usado ou estornado em outro aparelho.',
    });
    const payments = [...bill.payments, reversal];
    const { charge, installments } = balanceOfCharge({ ...bill, payments }, now);
    const used = { id, amount, reversalId: reversal.id };
    const credits = returnToClientCredits(await stores.clientCredits.listByClient(clientId), used, now);
    await ledger.write({ charge, installments, payments: [reversal], credits });
  }
}

function isOverdrawn({ amount, usedAmount, uses }: ClientCredit): boolean {
  return uses !== undefined && toCents(usedAmount) > toCents(amount);
}
