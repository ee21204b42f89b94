import { asPlainObject } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { SyncConflictRecord, SyncConflictRecorder } from '@/sync/model/conflict.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { forgetClient } from '../model/forgotten-client.ts';

export interface HeldConflicts extends SyncConflictRecorder {
  list(): Promise<SyncConflictRecord[]>;
}

/** The copies of records that wait to be sent to the clinic's server, or for the user's choice. */
export class WaitingCopies {
  private readonly outbox: Pick<Stores['outbox'], 'listAll' | 'putMany'>;
  private readonly conflicts: HeldConflicts;

  constructor(outbox: Pick<Stores['outbox'], 'listAll' | 'putMany'>, conflicts: HeldConflicts) {
    this.outbox = outbox;
    this.conflicts = conflicts;
  }

  /** Erases a client's personal data from them. Gives the ids of the records that wait for a choice. */
  async forget(clientId: string): Promise<Set<string>> {
    const items = await this.outbox.listAll();
    await this.outbox.putMany(items.flatMap((item) => withoutClient(item, clientId)));
    for (const conflict of await this.conflicts.list()) await this.forgetConflict(conflict, clientId);
    return new Set(items.filter(({ status }) => status === 'conflict').map(({ aggregateId }) => aggregateId));
  }

  private async forgetConflict(conflict: SyncConflictRecord, clientId: string): Promise<void> {
    const { aggregateType, aggregateId, localRecord, remoteRecord } = conflict;
    if (aggregateType === 'clients' && aggregateId === clientId) {
      // Whichever version the user chose, the personal data would be back.
      await this.conflicts.resolve(aggregateType, aggregateId);
      return;
    }
    const local = forgetClient(aggregateType, localRecord, clientId);
    const remote = remoteRecord && forgetClient(aggregateType, remoteRecord, clientId);
    if (!local && !remote) return;
    await this.conflicts.record({
      ...conflict,
      localRecord: local ?? localRecord,
      remoteRecord: remote ?? remoteRecord,
    });
  }
}

function withoutClient(item: OutboxItem, clientId: string): OutboxItem[] {
  const { replaced, ...kept } = item;
  const { aggregateType, payload, idempotencyKey } = kept;
  const copy = asPlainObject(payload.record);
  const record = forgetClient(aggregateType, copy, clientId);
  // What an erasure replaced may not come back.
  if (record === null) return replaced && copy['clientId'] === clientId ? [kept] : [];
  // With the old key, one that is being sent right now would be written back with its old content.
  return [{ ...kept, idempotencyKey: `${idempotencyKey}:anonymized`, payload: { ...payload, record } }];
}
