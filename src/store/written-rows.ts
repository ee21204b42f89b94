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
