import type { OutboxRepository } from '@/store/types.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { byEnqueueOrder, enqueueStamp, holdsSentContent } from './enqueue-order.ts';

/** The other changes that wait for a record while one of its changes is sent. */
export class RecordQueue {
  private readonly outbox: OutboxRepository;

  constructor(outbox: OutboxRepository) {
    this.outbox = outbox;
  }

  /** What was saved after the given change, be it in the same row or in another one; oldest first. */
  async listLaterEdits(sent: OutboxItem): Promise<OutboxItem[]> {
    return (await this.listOfRecord(sent)).filter((row) =>
      row.id === sent.id ? !holdsSentContent(row, sent) : enqueueStamp(row) > enqueueStamp(sent),
    );
  }

  /** The server refuses a change that names an older revision than its own. */
  async rebase(items: readonly OutboxItem[], baseRevision: string): Promise<void> {
    await this.outbox.putMany(items.map((item) => ({ ...item, baseRevision })));
  }

  /** The server has a newer version from this device: nobody needs to choose any more, or to send an older one again. */
  async deleteOutdated(sent: OutboxItem): Promise<void> {
    const isSettled = ({ status }: OutboxItem) => status === 'conflict' || status === 'dead_letter';
    const outdated = (await this.listOfRecord(sent)).filter(
      (row) => isSettled(row) && enqueueStamp(row) < enqueueStamp(sent),
    );
    await this.outbox.deleteMany(outdated.map(({ id }) => id));
  }

  listOfRecord({ aggregateType, aggregateId }: OutboxItem): Promise<OutboxItem[]> {
    return listWaitingChanges(this.outbox, aggregateType, aggregateId);
  }
}

/** All that the server has yet to take of one record, in the order in which it was saved. */
export async function listWaitingChanges(
  outbox: Pick<OutboxRepository, 'listByAggregateId'>,
  aggregateType: string,
  id: string,
): Promise<OutboxItem[]> {
  const rows = await outbox.listByAggregateId(id);
  return rows
    .filter((row) => row.aggregateType === aggregateType && row.status !== 'synced')
    .sort(byEnqueueOrder);
}
