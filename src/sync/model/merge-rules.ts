import type { RecordParts } from './record-parts.ts';

/** How two versions of a record become one when neither's author knew of the other's: each part is as it was last changed. */
export interface MergeRules<Entity> extends RecordParts {
  /** Adds to the merged parts what follows from both versions, or from other fields. */
  complete?(merged: Entity, versions: JoinedVersions<Entity>): Entity;
  /** Whether nobody has to choose between the texts of two versions, though they crossed. */
  isDecided?(versions: JoinedVersions<Entity>): boolean;
  /** Of a deletion and an edit the later one holds. Else the edit does: whoever deleted doesn't know what gets lost. */
  readonly takesLaterDeletion?: boolean;
  /** What other devices read of the record, if not all: where it says more than the server's, the server gets it. */
  readShared?(record: Entity): object;
  /** Adds to a merged version that is sent what each change leaves in the record. */
  finish?(merged: Entity, versions: JoinedVersions<Entity>): Entity;
}

export interface JoinedVersions<Entity> {
  readonly own: Entity;
  readonly servers: Entity;
  /** Whether both tell whose changes they have seen: those of earlier programs don't. */
  readonly areStamped: boolean;
}

/**
 * Where versions aren't merged, the later one stands whole: such records are mostly written once. Or none gives way
 * unseen: a change that the server refuses is then tried again until it is given up.
 */
export type StandsWhole = 'later-stands' | 'none-gives-way';

/** Named by whoever hasn't seen the server's version: it refuses the change where it has one, and the two are merged. */
export const NO_REVISION = '0';
