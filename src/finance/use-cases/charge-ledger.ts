import { groupBy } from '@/lib/group-by.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { Charge } from '../model/charge.ts';
import { balanceOfCharge, type ChargeRecords, createOpeningPayment } from '../model/charge-balance.ts';
import type { ClientCredit, Installment, Payment } from '../model/receivables.ts';
import { refuseWith } from './finance-answers.ts';

type LedgerStores = Pick<Stores, 'charges' | 'installments' | 'payments' | 'clientCredits'>;

/** What an operation leaves behind. Installments that are the stored ones are not written again. */
export interface ChargeChange {
  charge: Charge;
  installments?: readonly Installment[];
  payments?: readonly (Payment | null)[];
  credits?: readonly ClientCredit[];
}

/** Charges with all that hangs off them, always read and written together. */
export class ChargeLedger {
  private readonly stores: LedgerStores;
  private readonly records: Pick<RecordWriters, 'charges' | 'installments' | 'payments' | 'clientCredits'>;
  private readonly transaction: TransactionRunner;

  constructor(stores: LedgerStores, records: RecordWriters, transaction: TransactionRunner) {
    this.stores = stores;
    this.records = records;
    this.transaction = transaction;
  }

  /** Read and check inside it as well: whatever was read before, another window may have changed. */
  run<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.transaction.run(work);
  }

  /** For what somebody does with one charge. */
  change<Result>(chargeId: string, work: (records: ChargeRecords) => Promise<Result>): Promise<Result> {
    return this.run(async () => {
      const records = await this.read(chargeId);
      return records ? work(records) : refuseWith('NOT_FOUND', 'Cobrança não encontrada.');
    });
  }

  async read(chargeId: string): Promise<ChargeRecords | undefined> {
    const charge = await this.stores.charges.getById(chargeId);
    return charge && this.complete(charge);
  }

  async complete(charge: Charge): Promise<ChargeRecords> {
    const [installments, payments, credits] = await Promise.all([
      this.stores.installments.listByCharge(charge.id),
      this.stores.payments.listByCharge(charge.id),
      this.stores.clientCredits.listByOriginCharge(charge.id),
    ]);
    return { charge, installments, payments, credits };
  }

  /** Any number of charges, in a few readings. */
  async completeMany(charges: readonly Charge[]): Promise<ChargeRecords[]> {
    const ids = charges.map(({ id }) => id);
    const [installments, payments, credits] = await Promise.all([
      this.stores.installments.listOfCharges(ids),
      this.stores.payments.listOfCharges(ids),
      this.stores.clientCredits.listOfOriginCharges(ids),
    ]);
    return joinRecords(charges, { installments, payments, credits });
  }

  /** All charges of the clinic, a few hundred at a time. */
  async *pages(): AsyncGenerator<ChargeRecords[]> {
    for await (const charges of this.stores.charges.pages()) {
      const [first, last] = [charges.at(0), charges.at(-1)];
      if (first && last) yield this.completeAll(charges, first.id, last.id);
    }
  }

  /** Stores payments, or what takes them back, with all that follows from them for the bill. */
  async addPayments(
    records: ChargeRecords,
    { payments, credits = [] }: Pick<ChargeChange, 'credits'> & { payments: readonly Payment[] },
    now: string,
  ): Promise<{ charge: Charge; installments: Installment[] }> {
    const received = [createOpeningPayment(records, now) ?? [], ...payments].flat();
    const known = records.credits.filter(({ id }) => !credits.some((credit) => credit.id === id));
    const balance = balanceOfCharge(
      { ...records, payments: [...records.payments, ...received], credits: [...known, ...credits] },
      now,
    );
    const { installments } = balance;
    const changed = {
      charge: { ...balance.charge, updatedAt: now },
      installments,
      payments: received,
      credits,
    };
    return { charge: await this.write(changed), installments };
  }

  /** All at once: one after the other, a payment on many installments would take as many times as long. */
  async write({ charge, installments = [], payments = [], credits = [] }: ChargeChange): Promise<Charge> {
    const { records } = this;
    const [written] = await Promise.all([
      records.charges.put(charge),
      ...payments.filter((each) => each !== null).map((each) => records.payments.put(each)),
      ...credits.map((each) => records.clientCredits.put(each)),
      ...installments.map((each) => records.installments.put(each)),
    ]);
    return written;
  }

  private async completeAll(charges: readonly Charge[], firstId: string, lastId: string) {
    const [installments, payments, credits] = await Promise.all([
      this.stores.installments.listByCharges(firstId, lastId),
      this.stores.payments.listByCharges(firstId, lastId),
      this.stores.clientCredits.listByOriginCharges(firstId, lastId),
    ]);
    return joinRecords(charges, { installments, payments, credits });
  }
}

function joinRecords(
  charges: readonly Charge[],
  { installments, payments, credits }: Omit<ChargeRecords, 'charge'>,
): ChargeRecords[] {
  const installmentsOf = groupBy(installments, ({ chargeId }) => chargeId);
  const paymentsOf = groupBy(payments, ({ chargeId }) => chargeId);
  const creditsOf = groupBy(credits, ({ originChargeId }) => originChargeId);
  return charges.map((charge) => ({
    charge,
    installments: installmentsOf.get(charge.id) ?? [],
    payments: paymentsOf.get(charge.id) ?? [],
    credits: creditsOf.get(charge.id) ?? [],
  }));
}
