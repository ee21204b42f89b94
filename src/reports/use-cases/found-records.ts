import { compareCodeUnits } from '@/lib/sorting.ts';
import { isNonBlankText } from '@/lib/values.ts';

/** Visits and their bills lead to each other, again and again: each is read only once. */
export class FoundRecords<Entity extends { readonly id: string }> {
  private readonly store: { getMany: (ids: readonly string[]) => Promise<ReadonlyMap<string, Entity>> };
  private readonly byId = new Map<string, Entity>();

  constructor(store: FoundRecords<Entity>['store']) {
    this.store = store;
  }

  add(records: readonly Entity[]): void {
    for (const record of records) this.byId.set(record.id, record);
  }

  /** Those that are stored. */
  async find(ids: readonly (string | null | undefined)[]): Promise<Entity[]> {
    const wanted = [...new Set(ids.filter(isNonBlankText))];
    const missing = await this.store.getMany(wanted.filter((id) => !this.byId.has(id)));
    this.add([...missing.values()]);
    return wanted.map((id) => this.byId.get(id)).filter((record) => record !== undefined);
  }

  /** In the order of their keys, as a table lists them: the last line of a bill takes the odd cent. */
  list(): Entity[] {
    return [...this.byId.values()].sort((a, b) => compareCodeUnits(a.id, b.id));
  }
}
