import { createHlcState, formatHlcStamp, stampAfter, stampRightAfter } from '@/platform/clock.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import { type MergeRules, NO_REVISION } from '@/sync/model/merge-rules.ts';
import type { OutboxItem, OutboxWriter } from '@/sync/model/outbox.ts';
import { stampParts } from '@/sync/model/record-parts.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { addReplaced } from '@/sync/model/replaced-fields.ts';
import { addStamp, hasSeenAny, latestStamp, withoutSeen } from '@/sync/model/version-stamps.ts';
import { listWaitingChanges } from '../outbox/record-queue.ts';
import type { Kind, Operation, SharedRecord } from './kind.ts';

export interface WriterSurroundings {
  stores: Pick<Stores, 'outbox' | 'syncRecords' | 'appStateKV'>;
  outbox: OutboxWriter;
  transactionOver: TransactionOver;
}

/** Stores what people change, stamps it, and queues it for the server. */
export class KindWriter<Entity extends SharedRecord> implements RecordWriter<Entity> {
  protected readonly kind: Kind<Entity>;
  /** Where two devices' versions become one, the server has to refuse whoever hasn't seen its own. */
  protected readonly rules: MergeRules<Entity> | undefined;
  protected readonly surroundings: WriterSurroundings;
  private readonly name: string;

  constructor(kind: Kind<Entity>, surroundings: WriterSurroundings) {
    this.kind = kind;
    this.rules = typeof kind.versions === 'string' ? undefined : kind.versions;
    this.surroundings = surroundings;
    this.name = kind.name ?? kind.table;
  }

  async change(id: string, change: (stored: Entity | undefined) => Entity): Promise<Entity> {
    return this.run(async () => {
      const stored = await this.kind.store.getById(id);
      return this.write(change(stored), stored);
    });
  }

  put(record: Entity): Promise<Entity> {
    const { asSent = asStored } = this.kind;
    return this.change(asSent(record).id, () => record);
  }

  async carryOver(id: string, change: (stored: Entity) => Entity): Promise<void> {
    await this.run(async () => {
      const { store } = this.kind;
      const stored = await store.getById(id);
      if (!stored) return;
      const isHeld = (await this.listWaiting(id)).some(({ status }) => status === 'conflict');
      // Unstamped, it would give way to the next version that another device sends.
      if (isHeld) await store.upsert(await this.stamp(change(stored), stored, stampRightAfter));
      // What only follows from another change gives way to what somebody decided elsewhere.
      else await this.write(change(stored), stored, stampRightAfter);
    });
  }

  private run<Result>(work: () => Promise<Result>): Promise<Result> {
    const { transactionOver } = this.surroundings;
    return transactionOver(this.kind.table, 'outbox', 'syncRecords', 'auditEvents').run(work);
  }

  private async write(changed: Entity, stored: Entity | undefined, stampOf = stampAfter): Promise<Entity> {
    const { store, finish } = this.kind;
    const editedAt = changed.updatedAt === stored?.updatedAt ? undefined : changed.updatedAt;
    const dated: Entity = {
      ...changed,
      updatedAt: timeOfEdit(stored, editedAt),
      ...('syncStatus' in changed && { syncStatus: describeWaiting(changed, stored) }),
    };
    const record = await this.stamp(finish?.(dated, stored) ?? dated, stored, stampOf);
    await store.upsert(record);
    await this.queue(record, stored);
    return record;
  }

  private async stamp(
    changed: Entity,
    before: Entity | undefined,
    stampOf: typeof stampAfter,
  ): Promise<Entity> {
    if (!this.rules) return changed;
    const isUnsent = before && !hasSeenAny(before) && (await this.listWaiting(before.id)).length > 0;
    const stored = before && !isUnsent ? withStamps(before) : before;
    const earlier = latestStamp(Object.values(stored?.fieldHlc ?? {}));
    const stamp = earlier ? stampOf(earlier) : stampAfter(earlier);
    const stamps = stampParts(stored, changed, this.rules, stamp);
    // What an earlier program changed before counts as well until it is sent: only this edit would outlast a colleague's.
    return { ...changed, fieldHlc: isUnsent ? withoutSeen(stamps) : stamps };
  }

  private async queue(record: Entity, stored: Entity | undefined): Promise<void> {
    const { name, kind } = this;
    const { event = {}, asSent = asStored, readRevisionNumber } = kind;
    const sent = asSent(record);
    const waiting = await this.listWaiting(sent.id);
    const replaced = addReplaced(stored, record, waiting.at(-1));
    if (kind.buildChange) {
      const baseRevision = (await this.readRevision(record.id)) ?? NO_REVISION;
      await this.surroundings.outbox.enqueue({ ...kind.buildChange(record, baseRevision, stored), replaced });
      return;
    }
    const operation = operationOf(record, stored);
    const word = event[operation] ?? operation;
    const ownNumber = readRevisionNumber?.(record);
    const baseRevision = ownNumber === undefined ? await this.readRevision(sent.id) : String(ownNumber - 1);
    const dedupeKey = `${name}:${sent.id}:${word}`;
    await this.surroundings.outbox.enqueue({
      ...buildRecordUpsert(name, sent, baseRevision),
      type: `sync.${event.subject ?? name}.${word}`,
      eventType: word,
      dedupeKey,
      // The server answers a repeated key as before: the same version sent twice counts once.
      idempotencyKey: `${dedupeKey}:${record.updatedAt}`,
      causalSequence: ownNumber ?? findNextPlace(waiting, baseRevision),
      replaced,
    });
  }

  private async readRevision(id: string): Promise<string | undefined> {
    const known = await this.surroundings.stores.syncRecords.getByEntity(this.name, id);
    return known?.remoteRevision ?? (this.rules && NO_REVISION);
  }

  private listWaiting(id: string): Promise<OutboxItem[]> {
    return listWaitingChanges(this.surroundings.stores.outbox, this.name, id);
  }
}

/** After every change that still waits: an edit would overtake its creation, an undo the deletion. */
function findNextPlace(waiting: readonly OutboxItem[], baseRevision = '0'): number {
  const taken = waiting.map(({ causalSequence = 0 }) => causalSequence);
  return Math.max(Number(baseRevision), ...taken) + 1;
}

function asStored<Entity>(record: Entity): Entity {
  return record;
}

function operationOf(record: SharedRecord, stored: SharedRecord | undefined): Operation {
  if (!stored) return 'create';
  return record.deletedAt && !stored.deletedAt ? 'delete' : 'upsert';
}

/** For screens that show what the server has yet to get. */
function describeWaiting(
  changed: SharedRecord,
  stored: (SharedRecord & { syncStatus?: unknown }) | undefined,
) {
  if (changed.deletedAt) return 'pending_delete';
  return !stored || stored.syncStatus === 'pending_create' ? 'pending_create' : 'pending_update';
}

/**
 * An earlier program's version names nobody whose changes are in it. Whoever edits it has seen them all the same:
 * they would be asked whether their text holds, or the one that they replaced.
 */
function withStamps<Entity extends SharedRecord>(stored: Entity): Entity {
  return hasSeenAny(stored) ? stored : { ...stored, fieldHlc: addStamp({}, stampOfSaving(stored), []) };
}

/** For a version of an earlier program: whatever it says counts as written when it was saved. */
export function stampOfSaving({ updatedAt }: SharedRecord, deviceId = 'another-device'): string {
  return formatHlcStamp(createHlcState(deviceId, Date.parse(updatedAt) || 0));
}
