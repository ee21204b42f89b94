import { isPlainObject, optionalString } from '@/lib/values.ts';
import type { Encounter } from './encounter.ts';
import { type EncounterItemStockMode, targetStockModeForStatus } from './status.ts';

const INCONSISTENCY_TAG = 'inventory_inconsistency';

/** Stored as earlier versions know it. */
export function nameTag(tag: string): string {
  return tag === INCONSISTENCY_TAG ? 'Estoque inconsistente' : tag;
}

/** What an encounter remembers about its stock. */
export interface EncounterInventoryState {
  /** Set by earlier versions while a visit in a batch was edited: its stock was given back meanwhile. */
  reopenedForBatchEdit?: boolean;
  stockReleasedAt?: string;
  stockReappliedAt?: string;
  negativeStockDetected?: true;
  inconsistencyFlags?: string[];
  alerts?: string[];
  recordedAt?: string;
}

export function readEncounterInventoryState({
  raw,
}: Pick<Encounter, 'raw'>): EncounterInventoryState | undefined {
  const state = raw?.inventoryState;
  return isEncounterInventoryState(state) ? state : undefined;
}

function isEncounterInventoryState(value: unknown): value is EncounterInventoryState {
  if (!isPlainObject(value)) return false;
  const { reopenedForBatchEdit = false, stockReleasedAt = '', stockReappliedAt = '' } = value;
  return (
    typeof reopenedForBatchEdit === 'boolean' &&
    optionalString(stockReleasedAt) !== null &&
    optionalString(stockReappliedAt) !== null
  );
}

export function isReopenedForBatchEdit(encounter: Pick<Encounter, 'status' | 'raw'>): boolean {
  return (
    encounter.status === 'batch_pending' &&
    readEncounterInventoryState(encounter)?.reopenedForBatchEdit === true
  );
}

/** What the lines of an encounter hold of the stock while it stands as it does. */
export function stockModeOf(
  encounter: Pick<Encounter, 'status' | 'raw'>,
): Exclude<EncounterItemStockMode, 'reserved'> {
  return isReopenedForBatchEdit(encounter) ? 'none' : targetStockModeForStatus(encounter.status);
}

export function markStockReapplied(encounter: Encounter, now: string): Encounter {
  return withInventoryState(encounter, { reopenedForBatchEdit: false, stockReappliedAt: now });
}

/** Left on, the mark would give the stock back once more as soon as the visit waits for a batch again. */
export function endBatchEdit(encounter: Encounter): Encounter {
  const isEdited = readEncounterInventoryState(encounter)?.reopenedForBatchEdit;
  return isEdited ? withInventoryState(encounter, { reopenedForBatchEdit: false }) : encounter;
}

function withInventoryState(encounter: Encounter, change: EncounterInventoryState): Encounter {
  const inventoryState = { ...readEncounterInventoryState(encounter), ...change };
  return { ...encounter, raw: { ...encounter.raw, inventoryState } };
}

/** Marks an encounter whose products the shelf could not give, so that somebody counts them. */
export function tagInventoryInconsistency(
  encounter: Encounter,
  alerts: readonly string[],
  now: string,
): Encounter {
  if (alerts.length === 0) return encounter;
  const inventoryState: EncounterInventoryState = {
    negativeStockDetected: true,
    inconsistencyFlags: ['negative_stock'],
    alerts: [...alerts],
    recordedAt: now,
  };
  return {
    ...encounter,
    tags: [...new Set([...encounter.tags, INCONSISTENCY_TAG])],
    raw: { ...encounter.raw, inventoryState },
  };
}
