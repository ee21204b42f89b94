import { useCallback, useEffect, useState } from 'react';
import { logger } from '@/platform/log.ts';
import { onSyncApplied } from '@/platform/window-events.ts';
import { onRecordsWritten } from './live-query.ts';

interface Identified {
  readonly id: string;
}

/** A table as a screen lists it. Keep it outside the component: another source is another list. */
export interface RecordSource<Entity extends Identified> {
  readonly table: string;
  readonly list: () => Promise<Entity[]>;
  readonly getById: (id: string) => Promise<Entity | undefined>;
  /** Whether `list` gives such a record; deleted ones may stay stored. */
  readonly isListed: (record: Entity) => boolean;
  readonly compare: (a: Entity, b: Entity) => number;
}

export interface LiveRecords<Entity> {
  /** In order; undefined until they are read. */
  records: readonly Entity[] | undefined;
  /** The last reading failed; what was read before stays. */
  hasFailed: boolean;
  /** Shows a record as it was just saved, before the database tells of it. */
  show: (record: Entity) => void;
  reload: () => Promise<void>;
}

/** All records of a table, read once; of later changes only the changed records are read. */
export function useLiveRecords<Entity extends Identified>(source: RecordSource<Entity>): LiveRecords<Entity> {
  const [records, setRecords] = useState<readonly Entity[]>();
  const [hasFailed, setHasFailed] = useState(false);
  const [reader] = useState(() => new ChangeReader(source, setRecords, setHasFailed));

  useEffect(() => {
    const stops = [
      onRecordsWritten(source.table, (ids) => reader.read(ids)),
      onSyncApplied(() => reader.read(null)),
    ];
    reader.read(null);
    return () => {
      for (const stop of stops) stop();
    };
  }, [source, reader]);

  return {
    records,
    hasFailed,
    show: useCallback(
      (record) =>
        setRecords((shown) => shown && replaceRecords(source, shown, new Map([[record.id, record]]))),
      [source],
    ),
    reload: useCallback(() => reader.read(null), [reader]),
  };
}

const log = logger.module('live-records');

/** Beyond this, reading the whole table is quicker than fetching one record after the other. */
const MANY_RECORDS = 100;

type UpdateRecords<Entity> = (
  update: readonly Entity[] | ((shown: readonly Entity[] | undefined) => readonly Entity[] | undefined),
) => void;

/** Reads one change after the other: two readings at once could end in the wrong order. */
class ChangeReader<Entity extends Identified> {
  private readonly source: RecordSource<Entity>;
  private readonly update: UpdateRecords<Entity>;
  private readonly reportFailure: (hasFailed: boolean) => void;
  /** What is still to be read; null: everything. */
  private waiting: Set<string> | null = new Set();
  private lastReading = Promise.resolve();

  constructor(
    source: RecordSource<Entity>,
    update: UpdateRecords<Entity>,
    reportFailure: (hasFailed: boolean) => void,
  ) {
    this.source = source;
    this.update = update;
    this.reportFailure = reportFailure;
  }

  read(ids: readonly string[] | null): Promise<void> {
    if (ids === null || ids.length > MANY_RECORDS) this.waiting = null;
    else for (const id of ids) this.waiting?.add(id);
    this.lastReading = this.lastReading.then(() => this.readWaiting());
    return this.lastReading;
  }

  private async readWaiting(): Promise<void> {
    const ids = this.waiting;
    if (ids?.size === 0) return;
    this.waiting = new Set();
    try {
      await (ids === null ? this.readAll() : this.readSome([...ids]));
      this.reportFailure(false);
    } catch (error) {
      // Nobody knows any more which records are missing.
      this.waiting = null;
      this.reportFailure(true);
      log.error('Falha ao ler os dados locais', { table: this.source.table, error: String(error) });
    }
  }

  private async readAll(): Promise<void> {
    const records = await this.source.list();
    this.update(records.sort(this.source.compare));
  }

  private async readSome(ids: readonly string[]): Promise<void> {
    const found = await Promise.all(ids.map(async (id) => [id, await this.source.getById(id)] as const));
    this.update((shown) => shown && replaceRecords(this.source, shown, new Map(found)));
  }
}

function replaceRecords<Entity extends Identified>(
  { isListed, compare }: RecordSource<Entity>,
  records: readonly Entity[],
  changed: ReadonlyMap<string, Entity | undefined>,
): readonly Entity[] {
  const listed = [...changed.values()].filter((record) => record !== undefined).filter(isListed);
  return [...records.filter(({ id }) => !changed.has(id)), ...listed].sort(compare);
}
