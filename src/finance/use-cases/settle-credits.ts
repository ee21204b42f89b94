/*
 * Finds client credits of which more has been used than they hold and takes uses back until the
 * rest fits. `settle` looks at the credits just pulled and at those of clients whose bills got a
 * payment by credit; it only yields jobs, and nothing is written until the caller runs them. Each
 * job goes through `transaction.run`, reads its credit afresh and, for every use that must go,
 * hands the ledger a reversal payment together with the returned credit.
 */
import { toCents } from '@/lib/money.ts';
import type { PulledRows, Stores, TransactionRunner } from '@/store/types.ts';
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

  async *settle(pulled: PulledRows) {
    const { stores, transaction } = this.deps;
    const credits = [
      ...(await stores.clientCredits.getMany(pulled('clientCredits'))).values(),
      ...(await this.listUsed(pulled('payments'))),
    ];
    // One credit can turn up twice, pulled itself and found through a payment; the set of ids
    // leaves one job for it.
    for (const id of new Set(credits.filter(isOverdrawn).map((credit) => credit.id)))
      yield () => transaction.run(() => this.takeBackLatest(id));
  }

  /** Those of the clients for whose bills a use has arrived. */
  private async listUsed(paymentIds: readonly string[]): Promise<ClientCredit[]> {
    // The way from a payment to the credit behind it goes over the charge to the client, all of
    // whose credits are then listed.
    const { stores } = this.deps;
    const payments = [...(await stores.payments.getMany(paymentIds)).values()];
    const uses = payments.filter(({ method }) => method === 'client_credit');
    const charges = await stores.charges.getMany(uses.map(({ chargeId }) => chargeId));
    const clients = new Set([...charges.values()].map(({ clientId }) => clientId));
    return (await Promise.all([...clients].map((id) => stores.clientCredits.listByClient(id)))).flat();
  }

  private async takeBackLatest(creditId: string): Promise<void> {
    const credit = await this.deps.stores.clientCredits.getById(creditId);
    // Time passes between the yield and the run: the credit may be gone or fit again by now.
    if (!credit || !isOverdrawn(credit)) return;
    // Uses are taken back whole. With 100.00 of credit and 150.00 used, the excess is 5000 cents;
    // if the first use listed took 80.00, it falls to -3000 and the next use stays. The order of
    // `listCreditUses` thus decides who loses.
    let excess = toCents(credit.usedAmount) - toCents(credit.amount);
    for (const use of await listCreditUses(credit, this.deps)) {
      if (excess <= 0) break;
      excess -= toCents(credit.uses?.[use.id]);
      await this.takeBack(use, credit.clientId);
    }
  }

  private async takeBack({ id, payment }: CreditUse, clientId: string): Promise<void> {
    const { stores, ledger } = this.deps;
    // The payment's own time stands for the present, and the reversal's id comes from the
    // payment's: settling the same use on two devices gives the same id and time.
    const { chargeId, amount, method, actorId, actorLogin, receivedAt: now } = payment;
    const bill = await ledger.read(chargeId);
    if (!bill) return;
    const reversal = createPayment({
      id: `payment_reversal_${payment.id}`,
      ...{ chargeId, method, actorId, actorLogin, now, amount: -amount, reversalOfPaymentId: payment.id },
      notes: 'O haver já havia sido usado ou estornado em outro aparelho.',
    });
    const used = { id, amount, reversalId: reversal.id };
    const credits = returnToClientCredits(await stores.clientCredits.listByClient(clientId), used, now);
    await ledger.addPayments(bill, { payments: [reversal], credits }, now);
  }
}

/**
 * A credit without `uses` is left alone, as nothing tells which use to take back. One that is used
 * up exactly isn't overdrawn.
 */
function isOverdrawn({ amount, usedAmount, uses }: ClientCredit): boolean {
  return uses !== undefined && toCents(usedAmount) > toCents(amount);
}
