import type { Stores } from '@/store/types.ts';
import { type Receipt, toReceipt } from '../model/receipt.ts';

/** All money that clients ever paid, for the balance with which a cash book opens. */
export class ReceiptsReader {
  private readonly stores: Pick<Stores, 'payments' | 'charges'>;

  constructor(stores: Pick<Stores, 'payments' | 'charges'>) {
    this.stores = stores;
  }

  async *pages(): AsyncGenerator<Receipt[]> {
    // By charge: looking up the charge of each payment takes ten times as long.
    for await (const charges of this.stores.charges.pages()) {
      const [first, last] = [charges.at(0), charges.at(-1)];
      if (!first || !last) continue;
      const payments = await this.stores.payments.listByCharges(first.id, last.id);
      const chargesById = new Map(charges.map((charge) => [charge.id, charge]));
      yield payments.map((payment) => toReceipt(payment, chargesById.get(payment.chargeId)));
    }
  }

  async getById(paymentId: string): Promise<Receipt | undefined> {
    const payment = await this.stores.payments.getById(paymentId);
    return payment && toReceipt(payment, await this.stores.charges.getById(payment.chargeId));
  }

  /** A charge that another one replaced takes its payments out of the book. */
  async findReceiptsOf(chargeId: string): Promise<string[]> {
    return (await this.stores.payments.listByCharge(chargeId)).map(({ id }) => id);
  }
}
