import type { PulledRows, Stores, TransactionRunner } from '@/store/types.ts';
import { withdrawUncovered } from '../model/charge-balance.ts';
import { dropInterest } from '../model/charge-settlement.ts';
import { withoutUses } from '../model/client-credit-rules.ts';
import type { Payment } from '../model/receivables.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { isOutdated } from './reconcile-charge-status.ts';

interface DeletedPaymentDependencies {
  stores: Pick<Stores, 'payments' | 'clientCredits'>;
  ledger: ChargeLedger;
  transaction: TransactionRunner;
}

/**
 * The server never took a payment, and somebody gave it up; but it may have taken the bill that counts it. The bill asks for
 * the money again, and credit that paid it is the client's.
 */
export class DeletedPaymentSettlement {
  private readonly deps: DeletedPaymentDependencies;

  constructor(deps: DeletedPaymentDependencies) {
    this.deps = deps;
  }

  async *settle(pulled: PulledRows) {
    const payments = await this.deps.stores.payments.getMany(pulled('payments'));
    for (const payment of payments.values())
      if (payment.deletedAt) yield () => this.deps.transaction.run(() => this.takeOff(payment));
  }

  private async takeOff({ id, chargeId }: Payment): Promise<void> {
    const { stores, ledger } = this.deps;
    const bill = await ledger.read(chargeId);
    if (!bill) return;
    const now = new Date().toISOString();
    // Without the payment that it took back, a reversal counts as money that went out.
    const reversals = bill.payments.filter(
      ({ reversalOfPaymentId, deletedAt }) => reversalOfPaymentId === id && !deletedAt,
    );
    const gone = [id, ...reversals.map((reversal) => reversal.id)];
    const ofClient = await stores.clientCredits.listByClient(bill.charge.clientId);
    const credits = [...withoutUses(ofClient, gone, now), ...withdrawUncovered(bill, now)];
    const asked = dropInterest(bill, id);
    const isSettled = asked.charge === bill.charge && credits.length + reversals.length === 0;
    if (isSettled && !isOutdated(bill, now)) return;
    const payments = reversals.map((reversal) => ({ ...reversal, deletedAt: now }));
    await ledger.addPayments({ ...bill, ...asked }, { payments, credits }, now);
  }
}
