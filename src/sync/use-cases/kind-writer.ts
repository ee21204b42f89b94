import { createHlcState, formatHlcStamp, stampAfter, stampRightAfter } from '@/platform/clock.ts';
import type { StoreName, Stores, TransactionOver } from '@/store/types.ts';
import { timeOfEdit } from '../model/edit-time.ts';
import type { NamedKind } from '../model/kind-names.ts';
import { isMergedKind } from '../model/merged-kinds.ts';
import type { OutboxEnqueueInput, OutboxItem, OutboxWriter } from '../model/outbox.ts';
import { stampParts } from '../model/record-parts.ts';
import { buildRecordUpsert } from '../model/record-upsert.ts';
import type { RecordWriter } from '../model/record-writer.ts';
import {
  addStamp,
  hasSeenAny,
  latestStamp,
  type PartStamps,
  type StampedVersion,
  withoutSeen,
} from '../model/version-stamps.ts';
import { partsOf } from './parts-of-kinds.ts';
import { listWaitingChanges } from './record-queue.ts';
import type { RecordStore } from './table-records.ts';

export interface SharedRecord extends StampedVersion {
  id: string;
  updatedAt: string;
  deletedAt?: string | null | undefined;
}

type Operation = 'create' | 'upsert' | 'delete';

/**
 * `name` is the server's for the kind, where that isn't the table's. Either has its word for people in `kind-names.ts`,
 * or whoever has to choose between two versions is told of "xmlImports".
 */
type KindName = { table: StoreName & NamedKind; name?: never } | { table: StoreName; name: NamedKind };

/** What differs from kind to kind when people change a record. */
export type RecordKind<Entity> = KindName & {
  store: RecordStore<Entity>;
  /** The words of its events, where they aren't that name and the operation. */
  event?: Partial<Record<Operation | 'subject', string>>;
  /** The record as it travels, where the server knows it by another id. */
  asSent?(record: Entity): Entity;
  /** For records that count their changes themselves. */
  readRevisionNumber?(record: Entity): number;
  /** Adds what each change leaves in the record. */
  finish?(changed: Entity, stored: Entity | undefined): Entity;
  /** For kinds whose changes bear names of their own. */
  buildChange?(record: Entity, stored: Entity | undefined, baseRevision: string): OutboxEnqueueInput;
};

export interface WriterSurroundings {
  stores: Pick<Stores, 'outbox' | 'syncRecords'>;
  outbox: OutboxWriter;
  transactionOver: TransactionOver;
}

export class KindWriter<Entity extends SharedRecord> implements RecordWriter<Entity> {
  private readonly kind: RecordKind<Entity>;
  private readonly name: string;
  /** Two devices' versions become one, so that the server has to refuse whoever hasn't seen its own. */
  private readonly isMerged: boolean;
  private readonly surroundings: WriterSurroundings;

  constructor(kind: RecordKind<Entity>, surroundings: WriterSurroundings) {
    this.kind = kind;
    this.name = kind.name ?? kind.table;
    this.isMerged = isMergedKind(this.name);
    this.surroundings = surroundings;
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
      if (isHeld) await store.upsert(await this.stampHeld(change(stored), stored));
      // What only follows from another change gives way to what somebody decided elsewhere.
      else await this.write(change(stored), stored, stampRightAfter);
    });
  }

  /** Unstamped, it would give way to the next version that another device sends. */
  private async stampHeld(changed: Entity, stored: Entity): Promise<Entity> {
    return this.isMerged
      ? { ...changed, fieldHlc: await this.stamp(stored, changed, stampRightAfter) }
      : changed;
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
    const finished = finish?.(dated, stored) ?? dated;
    const record = this.isMerged
      ? { ...finished, fieldHlc: await this.stamp(stored, finished, stampOf) }
      : finished;
    await store.upsert(record);
    await this.queue(record, stored);
    return record;
  }

  private async stamp(
    before: Entity | undefined,
    changed: Entity,
    stampOf: typeof stampAfter,
  ): Promise<PartStamps> {
    const isUnsent = before && !hasSeenAny(before) && (await this.listWaiting(before.id)).length > 0;
    const stored = before && !isUnsent ? withStamps(before) : before;
    const earlier = latestStamp(Object.values(stored?.fieldHlc ?? {}));
    const stamp = earlier ? stampOf(earlier) : stampAfter(earlier);
    const stamps = stampParts(stored, changed, partsOf(this.name), stamp);
    // What an earlier program changed before counts as well until it is sent: only this edit would outlast a colleague's.
    return isUnsent ? withoutSeen(stamps) : stamps;
  }

  private async queue(record: Entity, stored: Entity | undefined): Promise<void> {
    const { name, kind } = this;
    if (kind.buildChange) {
      const baseRevision = (await this.readRevision(record.id)) ?? '0';
      await this.surroundings.outbox.enqueue(kind.buildChange(record, stored, baseRevision));
      return;
    }
    const operation = operationOf(record, stored);
    const { event = {}, asSent = asStored, readRevisionNumber } = kind;
    const sent = asSent(record);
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
      causalSequence: ownNumber ?? (await this.findNextPlace(sent.id, baseRevision)),
    });
  }

  private async readRevision(id: string): Promise<string | undefined> {
    const known = await this.surroundings.stores.syncRecords.getByEntity(this.name, id);
    return known?.remoteRevision ?? (this.isMerged ? '0' : undefined);
  }

  /** After every change that still waits: an edit would overtake its creation, an undo the deletion. */
  private async findNextPlace(id: string, baseRevision = '0'): Promise<number> {
    const taken = (await this.listWaiting(id)).map(({ causalSequence = 0 }) => causalSequence);
    return Math.max(Number(baseRevision), ...taken) + 1;
  }

  private listWaiting(id: string): Promise<OutboxItem[]> {
    return listWaitingChanges(this.surroundings.stores.outbox, this.name, id);
  }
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
