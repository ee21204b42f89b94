import type { Table } from 'dexie';
import type { OutboxItem, OutboxItemStatus } from '@/sync/model/outbox.ts';
import { getDatabase } from '../database.ts';
import { listRowsOfAny } from '../rows-of-any.ts';
import { readTogether } from '../transactions.ts';

/** After months without a network, tens of thousands of whole records wait here: reading them all takes seconds. */
export class OutboxRepository {
  private get table(): Table<OutboxItem, string> {
    return getDatabase().outbox;
  }

  async listPending(): Promise<OutboxItem[]> {
    return this.listByStatus('pending');
  }

  async listByStatus(...statuses: readonly OutboxItemStatus[]): Promise<OutboxItem[]> {
    return this.listWhereAny('status', statuses);
  }

  async listByAggregateType(isMeant: (aggregateType: string) => boolean): Promise<OutboxItem[]> {
    const types = await this.table.orderBy('aggregateType').uniqueKeys();
    return this.listWhereAny('aggregateType', types.map(String).filter(isMeant));
  }

  async listAll(): Promise<OutboxItem[]> {
    return this.table.toArray();
  }

  /** What may be sent now; an item that failed waits for its next attempt. */
  async listProcessable(now: string): Promise<OutboxItem[]> {
    const waiting = await this.listByStatus('pending', 'failed');
    return waiting.filter((item) => isDue(item, now));
  }

  /** Only what failed has to wait for its time. */
  async countProcessable(now: string): Promise<number> {
    const failed = await this.listByStatus('failed');
    return (await this.countByStatus('pending')) + failed.filter((item) => isDue(item, now)).length;
  }

  /** Asked after every save: reading all that waits would make a long series of saves slower with each one. */
  async hasProcessable(now: string): Promise<boolean> {
    const findDue = (status: OutboxItemStatus) =>
      this.table
        .where('status')
        .equals(status)
        .filter((item) => isDue(item, now))
        .first();
    return Boolean((await findDue('pending')) ?? (await findDue('failed')));
  }

  /** Every item of one record, whatever its type and status. */
  async listByAggregateId(aggregateId: string): Promise<OutboxItem[]> {
    return this.table.where('aggregateId').equals(aggregateId).toArray();
  }

  async countByStatus(status: OutboxItemStatus): Promise<number> {
    return this.table.where('status').equals(status).count();
  }

  async countByAggregateType(aggregateType: string): Promise<number> {
    return this.table.where('aggregateType').equals(aggregateType).count();
  }

  async findOpenByDedupeKey(dedupeKey: string): Promise<OutboxItem | undefined> {
    const items = await this.table.where('dedupeKey').equals(dedupeKey).toArray();
    return items.find((item) => item.status !== 'synced');
  }

  async getById(id: string): Promise<OutboxItem | undefined> {
    return this.table.get(id);
  }

  async put(item: OutboxItem): Promise<void> {
    await this.table.put(item);
  }

  async putMany(items: readonly OutboxItem[]): Promise<void> {
    if (items.length > 0) await this.table.bulkPut(items);
  }

  async delete(id: string): Promise<void> {
    await this.table.delete(id);
  }

  async deleteMany(ids: readonly string[]): Promise<void> {
    if (ids.length > 0) await this.table.bulkDelete([...ids]);
  }

  /** Gives how many there were. */
  async deleteByStatus(status: OutboxItemStatus): Promise<number> {
    return this.table.where('status').equals(status).delete();
  }

  private listWhereAny(index: 'status' | 'aggregateType', values: readonly string[]): Promise<OutboxItem[]> {
    return readTogether(['outbox'], () => listRowsOfAny(this.table, index, values));
  }
}

function isDue({ nextRetryAt }: OutboxItem, now: string): boolean {
  return !nextRetryAt || nextRetryAt <= now;
}
