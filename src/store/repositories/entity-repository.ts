import type { Table } from 'dexie';
import { getDatabase } from '../database.ts';
import type { EntityMapper } from '../mappers.ts';
import { readPages } from '../row-pages.ts';
import { listRowsOfAny } from '../rows-of-any.ts';
import type { IndexName, StoreName, StoreRows } from '../tables.ts';
import { readTogether } from '../transactions.ts';

export interface PageRequest<Name extends StoreName> {
  /** The order of the page; a row without a value in this field is on none. */
  readonly index: IndexName<Name>;
  readonly limit: number;
  readonly offset?: number;
  readonly descending?: boolean;
}

/** Reads and writes the records of one table. Keeps nothing itself: every call goes to the open database. */
export class EntityRepository<Name extends StoreName, Entity> {
  protected readonly mapper: EntityMapper<Entity, StoreRows[Name]>;
  private readonly storeName: Name;

  constructor(storeName: Name, mapper: EntityMapper<Entity, StoreRows[Name]>) {
    this.storeName = storeName;
    this.mapper = mapper;
  }

  protected get table(): Table<StoreRows[Name], string> {
    return getDatabase().table(this.storeName);
  }

  /** What `list` and `page` show. Repositories that hide deleted records say so here. */
  protected isListed(_row: StoreRows[Name]): boolean {
    return true;
  }

  /**
   * For tables that stay small: accounts, suppliers, the catalog. Read at once, ten years of clients, animals, visits
   * or bills hold up every save for seconds; see `pages`.
   */
  async list(): Promise<Entity[]> {
    const rows = await this.table.toArray();
    return this.toEntities(rows.filter((row) => this.isListed(row)));
  }

  /** All of `list`, a page at a time. */
  async *pages(): AsyncGenerator<Entity[]> {
    for await (const rows of readPages(this.table)) {
      yield this.toEntities(rows.filter((row) => this.isListed(row)));
    }
  }

  /** A part of `list` that costs the same in a clinic's tenth year as in its first. */
  async page({ index, limit, offset = 0, descending = false }: PageRequest<Name>): Promise<Entity[]> {
    const inOrder = this.table.orderBy(index);
    const rows = await (descending ? inOrder.reverse() : inOrder)
      .filter((row) => this.isListed(row))
      .offset(offset)
      .limit(limit)
      .toArray();
    return this.toEntities(rows);
  }

  /** Whether `list` has such a record: the first that is found ends the reading. */
  async has(isMeant: (row: StoreRows[Name]) => boolean = () => true): Promise<boolean> {
    const found = await this.table.filter((row) => this.isListed(row) && isMeant(row)).first();
    return found !== undefined;
  }

  /** Every stored row, deleted records included. */
  async count(): Promise<number> {
    return this.table.count();
  }

  async getById(id: string): Promise<Entity | undefined> {
    const row = await this.table.get(id);
    return row && this.mapper.toEntity(row);
  }

  /** By their ids; those that aren't stored are missing. */
  async getMany(ids: readonly string[]): Promise<Map<string, Entity>> {
    const rows = await this.table.bulkGet([...ids]);
    return new Map(
      rows.flatMap((row, index) => (row ? [[ids[index] ?? '', this.mapper.toEntity(row)] as const] : [])),
    );
  }

  async upsert(entity: Entity): Promise<void> {
    await this.table.put(this.mapper.toRow(entity));
  }

  async saveMany(entities: readonly Entity[]): Promise<void> {
    if (entities.length > 0) await this.table.bulkPut(entities.map((entity) => this.mapper.toRow(entity)));
  }

  /** Deletes the row itself; a deletion that other devices must learn of is an `upsert` with `deletedAt`. */
  async remove(id: string): Promise<void> {
    await this.table.delete(id);
  }

  protected async listWhere(index: IndexName<Name>, value: string): Promise<Entity[]> {
    return this.toEntities(await this.table.where(index).equals(value).toArray());
  }

  /** Those of any of the values, in their order. */
  protected async listWhereAny(index: IndexName<Name>, values: readonly string[]): Promise<Entity[]> {
    if (values.length === 0) return [];
    const rows = await readTogether([this.storeName], () => listRowsOfAny(this.table, index, values));
    return this.toEntities(rows);
  }

  /** In one reading, however many values lie between the two; both ends are included. */
  protected async listBetween(index: IndexName<Name>, first: string, last: string): Promise<Entity[]> {
    return this.toEntities(await this.table.where(index).between(first, last, true, true).toArray());
  }

  protected toEntities(rows: readonly StoreRows[Name][]): Entity[] {
    return rows.map((row) => this.mapper.toEntity(row));
  }
}
