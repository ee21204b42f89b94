import type { Encounter } from '@/encounters/domain/model/encounter.ts';

/** When a visit took place, as it is stored. */
export function competenceDateOf(encounter: Encounter): string {
  const { encounterDate, completedAt, openedAt, createdAt } = encounter;
  return encounterDate || completedAt || openedAt || createdAt || '';
}
