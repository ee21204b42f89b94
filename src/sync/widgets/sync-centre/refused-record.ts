import { outboxRepository } from '@/container/index.ts';
import { isOneOf } from '@/lib/values.ts';
import { isOfKind, type QuarantinedRecord } from '@/sync/model/quarantine.ts';
import { recordName } from './readable-record.ts';

export interface RefusedRecord extends QuarantinedRecord {
  /** Empty for records that have none, like instalments. */
  name: string;
  /** Somebody has chosen or edited since, and the result waits to be sent. */
  isQueuedAgain: boolean;
}

/** The sync state knows a record only by its id, by which nobody finds it again: its change holds the rest. */
export async function describeRefusedRecord(refused: QuarantinedRecord): Promise<RefusedRecord> {
  const items = await outboxRepository.listByAggregateId(refused.entityId);
  const changes = items.filter((item) => item.status !== 'synced' && isOfKind(item, refused.entityName));
  const names = changes.map(({ payload }) => recordName(payload.record));
  return {
    ...refused,
    name: names.find(Boolean) ?? '',
    // A refused change holds back those that follow it.
    isQueuedAgain:
      changes.length > 0 && changes.every(({ status }) => isOneOf(['pending', 'processing'], status)),
  };
}
