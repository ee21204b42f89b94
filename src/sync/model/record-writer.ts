/**
 * The one way in which people's changes reach the database, and from there the clinic's other devices: the record
 * and its change for the server are stored together or not at all. Inside a caller's transaction each write belongs
 * to that one.
 */
export interface RecordWriter<Entity> {
  /**
   * Stores what `change` makes of the record as it now stands. A new one has no stored version. A deletion sets
   * `deletedAt`, and null takes it back: the record stays, or other devices would never learn of it.
   */
  change(id: string, change: (stored: Entity | undefined) => Entity): Promise<Entity>;
  /** For a new record, or one that was read in the same transaction: it stands as it is given. */
  put(record: Entity): Promise<Entity>;
  /**
   * For what only follows from another change, as a client's new name in its encounters. While somebody has to
   * choose between two versions of the record it is stored but not sent: that would choose for them.
   */
  carryOver(id: string, change: (stored: Entity) => Entity): Promise<void>;
}
