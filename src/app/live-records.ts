import { useSyncExternalStore } from 'react';
import { type ListState, type RecordSource, sharedListOf } from './shared-list.ts';

export type { RecordSource };

export interface LiveRecords<Entity> extends ListState<Entity> {
  /** Shows a record as it was just saved, before the database tells of it. */
  show: (record: Entity) => void;
  reload: () => Promise<void>;
}

/** All records of a table, read once for all screens; of later changes only the changed records are read. */
export function useLiveRecords<Entity extends { readonly id: string }>(
  source: RecordSource<Entity>,
): LiveRecords<Entity> {
  const { subscribe, read, show, reload } = sharedListOf(source);
  return { ...useSyncExternalStore(subscribe, read), show, reload };
}
