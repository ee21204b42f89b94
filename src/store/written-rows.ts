import Dexie, { type ObservabilitySet, RangeSet } from 'dexie';
import type { StoreName } from './tables.ts';

/** Hears which rows of a table were written, in this page or another. Null: any of them may have been. */
export function onRowsWritten(
  table: StoreName,
  listener: (ids: readonly string[] | null) => void,
): () => void {
  const hear = (parts: ObservabilitySet) => {
    for (const [part, keys] of Object.entries(parts)) {
      // "all" comes when the browser wakes a page that it kept asleep, and that heard nothing meanwhile.
      if (part === 'all' || part.endsWith(`/${table}/`)) listener(singleIds(new RangeSet().add(keys)));
    }
  };
  Dexie.on('storagemutated', hear);
  return () => Dexie.on('storagemutated').unsubscribe(hear);
}

function singleIds(ranges: Iterable<{ from: unknown; to: unknown }>): string[] | null {
  const ids: string[] = [];
  for (const { from, to } of ranges) {
    if (typeof from !== 'string' || from !== to) return null;
    ids.push(from);
  }
  return ids;
}

/** With more at once, all of the clinic's are arriving: nobody here has anything to do with them yet. */
const MANY_ROWS = 1_000;

/** Which rows of a table were written since somebody last asked. */
export class WrittenRows {
  private ids = new Set<string>();

  constructor(table: StoreName) {
    onRowsWritten(table, (ids) => {
      for (const id of ids ?? []) this.ids.add(id);
      if (ids === null || this.ids.size > MANY_ROWS) this.ids.clear();
    });
  }

  take(): string[] {
    const ids = [...this.ids];
    this.ids.clear();
    return ids;
  }
}
