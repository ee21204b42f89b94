import type { Payment } from '@/finance/model/receivables.ts';
import type { Stores } from '@/store/types.ts';
import { type Receipt, toReceipt } from '../model/receipt.ts';

/** All money that clients ever paid, for the balance with which a cash book opens. */
export class ReceiptsReader {
  private readonly stores: Pick<Stores, 'payments' | 'charges'>;

  constructor(stores: Pick<Stores, 'payments' | 'charges'>) {
    this.stores = stores;
  }

  async *pages(): AsyncGenerator<Receipt[]> {
    for await (const payments of this.stores.payments.pages()) yield this.toReceipts(payments);
  }

  async getById(paymentId: string): Promise<Receipt | undefined> {
    const payment = await this.stores.payments.getById(paymentId);
    return payment && (await this.toReceipts([payment]))[0];
  }

  /** A cancelled charge takes its payments out of the book. */
  async findReceiptsOf(chargeId: string): Promise<string[]> {
    return (await this.stores.payments.listByCharge(chargeId)).map(({ id }) => id);
  }

  private async toReceipts(payments: readonly Payment[]): Promise<Receipt[]> {
    const chargeIds = [...new Set(payments.map(({ chargeId }) => chargeId))];
    const charges = await this.stores.charges.getMany(chargeIds);
    return payments.map((payment) => toReceipt(payment, charges.get(payment.chargeId)));
  }
}
