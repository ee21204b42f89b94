import type { PlainObject } from '@/lib/values.ts';
import type { StoreName } from '@/store/types.ts';
import type { MergeRules, StandsWhole } from '@/sync/model/merge-rules.ts';
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import type { StampedVersion } from '@/sync/model/version-stamps.ts';
import type { SyncedEntity } from './synced-entity.ts';

export interface SharedRecord extends StampedVersion {
  id: string;
  updatedAt: string;
  deletedAt?: string | null | undefined;
}

export interface RecordStore<Entity> {
  getById(id: string): Promise<Entity | undefined>;
  upsert(entity: Entity): Promise<void>;
  /** Deletes the row itself, for kinds that know no deleted records. */
  remove?(id: string): Promise<void>;
}

export type Operation = 'create' | 'upsert' | 'delete';

/** All that differs from one kind of record to another, where people change it and where other devices' changes arrive. */
export interface Kind<Entity> {
  readonly table: StoreName;
  readonly store: RecordStore<Entity>;
  /** The server's name for the kind, where that isn't the table's. */
  readonly name?: string;
  /** Names under which earlier versions queued changes that may still wait here; pulled ones never bear them. */
  readonly earlierNames?: readonly string[];
  /** What people call such a record: they may have to choose between two versions of it. */
  readonly label: string;
  /** Takes whatever another device, of whatever version, has sent. */
  read(record: PlainObject): Entity;
  /** What becomes of two versions when neither's author knew of the other's. */
  readonly versions: MergeRules<Entity> | StandsWhole;
  /** The words of its events, where they aren't that name and the operation. */
  readonly event?: Partial<Record<Operation | 'subject', string>>;
  /** The record as it travels, where the server knows it by another id. */
  asSent?(record: Entity): Entity;
  /** For records that count their changes themselves. */
  readRevisionNumber?(record: Entity): number;
  /** Adds what each change that people make leaves in the record. */
  finish?(changed: Entity, stored: Entity | undefined): Entity;
  /** For kinds whose changes bear names of their own. Of a merged version, which nobody edited, `stored` is itself. */
  buildChange?(record: Entity, baseRevision: string, stored: Entity | undefined): OutboxEnqueueInput;
  /** What else other devices' changes meet here. */
  receive?(usual: SyncedEntity): SyncedEntity;
}
