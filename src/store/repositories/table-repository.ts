/*
 * Gives the repositories of the rights tables their common reading and writing. Writes go straight
 * to the table; list() passes each row through the toRecord function that the subclass hands to
 * the constructor.
 */
import type { Table } from 'dexie';
import { getDatabase } from '../database.ts';
import type { StoreName, StoreRows } from '../tables.ts';

type SecurityStoreName = Extract<
  StoreName,
  'roles' | 'permissions' | 'rolePermissions' | 'userRoleAssignments' | 'userPermissionExceptions'
>;

/** The tables of rights: records are stored as they are and read with care. */
export abstract class TableRepository<Name extends SecurityStoreName> {
  private readonly storeName: Name;
  private readonly toRecord: (row: unknown) => StoreRows[Name];

  /**
   * toRecord has to return a record for every row, since list() drops none.
   */
  constructor(storeName: Name, toRecord: (row: unknown) => StoreRows[Name]) {
    this.storeName = storeName;
    this.toRecord = toRecord;
  }

  /**
   * Asks for the database at each use, so constructing a repository does not need one.
   */
  protected get table(): Table<StoreRows[Name], string> {
    return getDatabase().table(this.storeName);
  }

  async list(): Promise<StoreRows[Name][]> {
    return (await this.table.toArray()).map((row) => this.toRecord(row));
  }

  async upsert(record: StoreRows[Name]): Promise<void> {
    await this.table.put(record);
  }

  async bulkUpsert(records: readonly StoreRows[Name][]): Promise<void> {
    if (records.length > 0) await this.table.bulkPut(records);
  }
}
