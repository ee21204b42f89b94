import { withBoosterStatuses } from '@/clinical/model/vaccine-list.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { daysBetweenIsoDates } from '@/lib/dates.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { LISTED_ROWS } from './dashboard-snapshot.ts';
import { dayKeyOf } from './day-keys.ts';

export interface DueBooster {
  id: string;
  animalId: string;
  animalName: string;
  vaccineName: string;
  dueDay: string;
  /** Negative once it is overdue. */
  daysUntil: number;
}

/** Of the boosters that are still to be given those nearest to today, in the order of their dates. */
export function listDueBoosters(
  records: readonly VaccineRecord[],
  animals: readonly Animal[],
  today: string,
): DueBooster[] {
  // Sold away, or entered twice: its owner would be asked about a horse that is gone, or was vaccinated as the other one.
  const archived = new Set(animals.filter(({ status }) => status === 'inativo').map(({ id }) => id));
  return withBoosterStatuses(records, animals)
    .filter(({ isBoosterOverdue, isBoosterDueSoon }) => isBoosterOverdue || isBoosterDueSoon)
    .filter(({ animalId }) => !archived.has(animalId))
    .map(({ id, animalId, animalName, vaccineName, nextBoosterAt }) => {
      const dueDay = dayKeyOf(nextBoosterAt);
      const daysUntil = daysBetweenIsoDates(dueDay, today) ?? 0;
      return { id, animalId, animalName, vaccineName, dueDay, daysUntil };
    })
    .sort((a, b) => Math.abs(a.daysUntil) - Math.abs(b.daysUntil))
    .slice(0, LISTED_ROWS)
    .sort((a, b) => a.daysUntil - b.daysUntil);
}
