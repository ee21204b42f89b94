/*
 * Stores the installments of charges and finds them by charge, client or status. Short lists are
 * read at once through the base class; `pagesByStatus` collects ids first and then fetches the
 * rows in portions. `cancelByCharge` reads and rewrites a charge's installments within one
 * transaction.
 */
import type { InstallmentStatus } from '@/finance/model/receivable-labels.ts';
import { type Installment, normalizeInstallment } from '@/finance/model/receivables.ts';
import { isOneOf } from '@/lib/values.ts';
import { storedAsIs } from '../mappers.ts';
import { letSavesPass, transactionOver } from '../transactions.ts';
import { EntityRepository } from './entity-repository.ts';

const ROWS_AT_ONCE = 200;

const installmentsTransaction = transactionOver('installments');

export class InstallmentsRepository extends EntityRepository<'installments', Installment> {
  constructor() {
    super('installments', storedAsIs(normalizeInstallment));
  }

  /** In their order within the charge. */
  async listByCharge(chargeId: string): Promise<Installment[]> {
    const installments = await this.listWhere('chargeId', chargeId);
    return installments.sort((a, b) => a.installmentNumber - b.installmentNumber);
  }

  async listOfCharges(chargeIds: readonly string[]): Promise<Installment[]> {
    return this.listWhereAny('chargeId', chargeIds);
  }

  /** Those of all charges from one id to another. */
  async listByCharges(firstId: string, lastId: string): Promise<Installment[]> {
    return this.listBetween('chargeId', firstId, lastId);
  }

  async listByClient(clientId: string): Promise<Installment[]> {
    return this.listWhere('clientId', clientId);
  }

  async listPendingByClient(clientId: string): Promise<Installment[]> {
    const installments = await this.listByClient(clientId);
    return installments.filter(({ status }) => isOneOf(['open', 'overdue', 'partial'], status));
  }

  async listByStatus(status: InstallmentStatus): Promise<Installment[]> {
    return this.listWhere('status', status);
  }

  /** A few at a time: of ten years, thousands may be open. */
  async *pagesByStatus(status: InstallmentStatus): AsyncGenerator<Installment[]> {
    // The ids are fixed here, the rows read later: an installment may have another status by the
    // time its page comes, and one deleted since is left out by `getMany`.
    const ids = await this.table.where('status').equals(status).primaryKeys();
    // 450 ids make pages of 200, 200 and 50; without ids nothing is yielded.
    for (let first = 0; first < ids.length; first += ROWS_AT_ONCE) {
      // Comes before each page, so that a long reading gives way to saves between two portions.
      await letSavesPass();
      const page = await this.getMany(ids.slice(first, first + ROWS_AT_ONCE));
      yield [...page.values()];
    }
  }

  async cancelByCharge(chargeId: string, now: string): Promise<void> {
    // One transaction for reading and writing: otherwise a change saved in between would be
    // overwritten by the older copy.
    await installmentsTransaction.run(async () => {
      const installments = await this.listByCharge(chargeId);
      // Those cancelled before keep their `updatedAt`, so a second call writes nothing.
      const live = installments.filter(({ status }) => status !== 'cancelled');
      await this.saveMany(
        live.map((installment) => ({ ...installment, status: 'cancelled', updatedAt: now })),
      );
    });
  }
}
