import { computeFieldHlc, type FieldClock } from '@/platform/clock.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { buildRecordChange, keyedByVersion } from '../model/record-change.ts';

interface StampedRecord {
  id: string;
  updatedAt: string;
  fieldHlc?: Record<string, string>;
}

export interface StampedRecordsDependencies<Entity> {
  /** Of the table, and of its changes in the outbox. */
  name: 'clients' | 'animals';
  records: {
    getById(id: string): Promise<Entity | undefined>;
    upsert(record: Entity): Promise<void>;
  };
  syncRecords: Pick<Stores['syncRecords'], 'getByEntity'>;
  outbox: OutboxWriter;
  transaction: TransactionRunner;
  /** The record as other devices get it, where something in it stays on this one. */
  asSent?: ((record: Entity) => Entity) | undefined;
  fieldClock?: FieldClock | undefined;
}

/** Records that remember when each of their fields was last changed, and whose every change is sent. */
export class StampedRecords<Entity extends StampedRecord> {
  private readonly deps: StampedRecordsDependencies<Entity>;

  constructor(deps: StampedRecordsDependencies<Entity>) {
    this.deps = deps;
  }

  /**
   * Stores what `change` makes of the record as it now stands. The record, its stamps and the change for the
   * server land together or not at all.
   */
  async change(id: string, change: (stored: Entity | undefined) => Entity): Promise<Entity> {
    const { name, records, syncRecords, outbox, transaction, asSent = asStored } = this.deps;
    // Its table is in none of the transactions, so that it has to be read before.
    const revision = (await syncRecords.getByEntity(name, id))?.remoteRevision;
    return transaction.run(async () => {
      const stored = await records.getById(id);
      const changed = change(stored);
      const updatedAt = timeOfEdit(stored, changed.updatedAt);
      const stamped = this.stamp({ ...changed, updatedAt }, stored);
      await records.upsert(stamped);
      const sent = buildRecordChange(name, stored ? 'upsert' : 'create', asSent(stamped), revision);
      await outbox.enqueue(keyedByVersion(sent, stamped));
      return stamped;
    });
  }

  private stamp(changed: Entity, stored: Entity | undefined): Entity {
    const { fieldHlc: _outdated, ...nextRecord } = changed;
    const { fieldHlc: previousFieldHlc = {}, ...previousRecord }: Partial<StampedRecord> = stored ?? {};
    const clock = this.deps.fieldClock;
    return {
      ...changed,
      fieldHlc: computeFieldHlc({ previousRecord, previousFieldHlc, nextRecord, clock }),
    };
  }
}

function asStored<Entity>(record: Entity): Entity {
  return record;
}
