import { useCallback, useSyncExternalStore } from 'react';
import { logger } from '@/platform/log.ts';
import { onRecordsWritten } from './live-query.ts';

interface Identified {
  readonly id: string;
}

/** A table as screens list it. Keep it outside the component: another source is another list. */
export interface RecordSource<Entity extends Identified> {
  readonly table: string;
  /** In pages: one reading of a large table would hold up every save, and the page itself, for seconds. */
  readonly listInPages: () => AsyncIterable<readonly Entity[]>;
  /** What the list begins with, shown while the rest is read. */
  readonly listFirst?: () => Promise<Entity[]>;
  readonly getById: (id: string) => Promise<Entity | undefined>;
  /** Whether the list has such a record; deleted ones may stay stored. */
  readonly isListed: (record: Entity) => boolean;
  readonly compare: (a: Entity, b: Entity) => number;
}

interface ListState<Entity> {
  /** In order; undefined until the first are read. */
  readonly records: readonly Entity[] | undefined;
  /** Whether these are all. */
  readonly isComplete: boolean;
  /** The last reading failed; what was read before stays. */
  readonly hasFailed: boolean;
}

export interface LiveRecords<Entity> extends ListState<Entity> {
  /** Shows a record as it was just saved, before the database tells of it. */
  show: (record: Entity) => void;
  reload: () => Promise<void>;
}

const lists = new Map<unknown, unknown>();

/** When somebody signs out, or the device changes its clinic. */
export function forgetLists(): void {
  lists.clear();
}

/** All records of a table, read once for all screens; of later changes only the changed records are read. */
export function useLiveRecords<Entity extends Identified>(source: RecordSource<Entity>): LiveRecords<Entity> {
  const list = (lists.get(source) as SharedList<Entity> | undefined) ?? new SharedList(source);
  lists.set(source, list);
  const state = useSyncExternalStore(list.subscribe, list.read);
  return {
    ...state,
    show: useCallback((record) => list.show(record), [list]),
    reload: useCallback(() => list.refresh(null), [list]),
  };
}

const log = logger.module('live-records');

/** Beyond this, reading the whole table is quicker than fetching one record after the other. */
const MANY_RECORDS = 100;

class SharedList<Entity extends Identified> {
  private readonly source: RecordSource<Entity>;
  private state: ListState<Entity> = { records: undefined, isComplete: false, hasFailed: false };
  private readonly listeners = new Set<() => void>();
  /** What is still to be read; null: everything. */
  private waiting: Set<string> | null = null;
  private lastReading = Promise.resolve();

  constructor(source: RecordSource<Entity>) {
    this.source = source;
    onRecordsWritten(source.table, (ids) => {
      if (ids === null || ids.length > MANY_RECORDS) this.waiting = null;
      else for (const id of ids) this.waiting?.add(id);
      // While no screen shows it, the list only notes what to read.
      if (this.listeners.size > 0) this.catchUp();
    });
  }

  readonly read = (): ListState<Entity> => this.state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    this.catchUp();
    return () => this.listeners.delete(listener);
  };

  refresh(_all: null): Promise<void> {
    this.waiting = null;
    return this.catchUp();
  }

  show(record: Entity): void {
    this.replace(new Map([[record.id, record]]));
  }

  /** One reading after the other: two at once could end in the wrong order. */
  private catchUp(): Promise<void> {
    this.lastReading = this.lastReading.then(() => this.readWaiting());
    return this.lastReading;
  }

  private async readWaiting(): Promise<void> {
    const ids = this.waiting;
    if (ids?.size === 0) return;
    this.waiting = new Set();
    try {
      await (ids === null ? this.readAll() : this.readSome([...ids]));
      this.update({ hasFailed: false });
    } catch (error) {
      // Nobody knows any more which records are missing.
      this.waiting = null;
      this.update({ hasFailed: true });
      log.error('Falha ao ler os dados locais', { table: this.source.table, error: String(error) });
    }
  }

  private async readAll(): Promise<void> {
    const { listFirst, listInPages, isListed, compare } = this.source;
    if (listFirst && !this.state.records) this.update({ records: (await listFirst()).sort(compare) });
    const all: Entity[] = [];
    for await (const page of listInPages()) all.push(...page.filter(isListed));
    this.update({ records: all.sort(compare), isComplete: true });
  }

  private async readSome(ids: readonly string[]): Promise<void> {
    const found = ids.map(async (id) => [id, await this.source.getById(id)] as const);
    this.replace(new Map(await Promise.all(found)));
  }

  private replace(changed: ReadonlyMap<string, Entity | undefined>): void {
    const { isListed, compare } = this.source;
    const listed = [...changed.values()].filter((record) => record !== undefined).filter(isListed);
    const others = this.state.records?.filter(({ id }) => !changed.has(id));
    this.update({ records: others && [...others, ...listed].sort(compare) });
  }

  private update(change: Partial<ListState<Entity>>): void {
    this.state = { ...this.state, ...change };
    for (const listener of this.listeners) listener();
  }
}
