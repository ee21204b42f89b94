import { onRowsWritten, type StoreName } from '@/container/index.ts';
import { logger } from '@/platform/log.ts';

interface Identified {
  readonly id: string;
}

interface RelatedTable {
  readonly table: StoreName;
  /** The listed records that show something of this one. */
  readonly findRecords: (id: string) => Promise<readonly string[]>;
}

/** A table as screens list it. Keep it outside the component: another source is another list. */
export interface RecordSource<Entity extends Identified> {
  readonly table: StoreName;
  /** Where rows have keys of their own: the record that lies there. Undefined for the rows of others. */
  readonly idOfRow?: (key: string) => string | undefined;
  /** Tables of which the records show something too. */
  readonly related?: readonly RelatedTable[];
  /** What the list begins with, shown while the rest is read. */
  readonly listFirst?: () => Promise<Entity[]>;
  /** In pages: one reading of a large table would hold up every save, and the page itself, for seconds. */
  readonly listInPages: () => AsyncIterable<readonly Entity[]>;
  readonly getById: (id: string) => Promise<Entity | undefined>;
  /** Whether the list has such a record; deleted ones may stay stored. */
  readonly isListed: (record: Entity) => boolean;
  readonly compare: (a: Entity, b: Entity) => number;
}

export interface ListState<Entity> {
  /** In order; undefined until the first are read. */
  readonly records: readonly Entity[] | undefined;
  /** Whether these are all. */
  readonly isComplete: boolean;
  /** The last reading failed; what was read before stays. */
  readonly hasFailed: boolean;
}

const UNREAD = { records: undefined, isComplete: false, hasFailed: false };

/** If more of the list than this has changed, reading the whole table is quicker than one record after another. */
const LARGE_SHARE = 0.1;

const log = logger.module('live-records');
const lists = new Map<object, { close(): void }>();

/** The same list for every screen that shows this source. */
export function sharedListOf<Entity extends Identified>(source: RecordSource<Entity>): SharedList<Entity> {
  // A map can't say that each source leads to a list of its own kind.
  const list = (lists.get(source) as SharedList<Entity> | undefined) ?? new SharedList(source);
  lists.set(source, list);
  return list;
}

/** Whoever comes next may belong to another clinic: nothing that was read before may show, even for a moment. */
export function forgetLists(): void {
  const closing = [...lists.values()];
  lists.clear();
  for (const list of closing) list.close();
}

class SharedList<Entity extends Identified> {
  private readonly source: RecordSource<Entity>;
  private readonly stopHearing: readonly (() => void)[];
  private readonly listeners = new Set<() => void>();
  private state: ListState<Entity> = UNREAD;
  /** The records still to be read; null: all. */
  private waiting: Set<string> | null = null;
  private lastReading = Promise.resolve();

  constructor(source: RecordSource<Entity>) {
    this.source = source;
    const { table, idOfRow = (key: string) => key, related = [] } = source;
    this.stopHearing = [
      onRowsWritten(table, (keys) => {
        this.note(keys?.map(idOfRow).filter((id) => id !== undefined));
      }),
      ...related.map((each) =>
        onRowsWritten(each.table, async (keys) => {
          const found = keys && (await Promise.all(keys.map(each.findRecords)).catch(() => null));
          this.note(found?.flat());
        }),
      ),
    ];
  }

  readonly read = (): ListState<Entity> => this.state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    void this.catchUp();
    return () => this.listeners.delete(listener);
  };

  readonly reload = (): Promise<void> => {
    this.waiting = null;
    return this.catchUp();
  };

  /** Shows a record as it was just saved, before the database tells of it. */
  readonly show = (record: Entity): void => this.replace(new Map([[record.id, record]]));

  /** Whoever still shows this list turns to the new one of its source. */
  close(): void {
    for (const stop of this.stopHearing) stop();
    this.update(UNREAD);
  }

  /** Without ids, any record may have changed. */
  private note(ids: readonly string[] | null | undefined): void {
    if (ids?.length === 0) return;
    if (!ids) this.waiting = null;
    else for (const id of ids) this.waiting?.add(id);
    // While no screen shows it, the list only notes what to read.
    if (this.listeners.size > 0) void this.catchUp();
  }

  /** One reading after the other: two at once could end in the wrong order. */
  private catchUp(): Promise<void> {
    this.lastReading = this.lastReading.then(() => this.readWaiting());
    return this.lastReading;
  }

  private async readWaiting(): Promise<void> {
    const { waiting, state } = this;
    try {
      if (waiting === null || waiting.size > (state.records?.length ?? 0) * LARGE_SHARE) await this.readAll();
      else await this.readChanged();
    } catch (error) {
      // Nobody knows any more which records are missing.
      this.waiting = null;
      this.update({ hasFailed: true });
      log.error('Falha ao ler os dados locais', { table: this.source.table, error: String(error) });
    }
  }

  private async readAll(): Promise<void> {
    const { listFirst, listInPages, isListed, compare } = this.source;
    this.waiting = new Set();
    if (listFirst && !this.state.records) this.update({ records: (await listFirst()).sort(compare) });
    const all = new Map<string, Entity>();
    for await (const page of listInPages()) {
      // Of sorted pages the whole is sorted quickly: tens of thousands of loose records would freeze the screen.
      for (const record of page.filter(isListed).sort(compare)) all.set(record.id, record);
      // What people save meanwhile would else show only once the whole table is read.
      for (const [id, record] of await this.readChanged()) {
        if (record && isListed(record)) all.set(id, record);
        else all.delete(id);
      }
    }
    const records = [...all.values()].sort(compare);
    this.update({ records, isComplete: true, hasFailed: false });
  }

  private async readChanged(): Promise<ReadonlyMap<string, Entity | undefined>> {
    const ids = [...(this.waiting ?? [])];
    this.waiting?.clear();
    const found = ids.map(async (id) => [id, await this.source.getById(id)] as const);
    const changed = new Map(await Promise.all(found));
    if (changed.size > 0) this.replace(changed);
    return changed;
  }

  private replace(changed: ReadonlyMap<string, Entity | undefined>): void {
    const { isListed, compare } = this.source;
    const listed = [...changed.values()].filter((record) => record !== undefined).filter(isListed);
    const others = this.state.records?.filter(({ id }) => !changed.has(id));
    if (others) this.update({ records: [...others, ...listed].sort(compare) });
  }

  private update(change: Partial<ListState<Entity>>): void {
    this.state = { ...this.state, ...change };
    for (const listener of this.listeners) listener();
  }
}
