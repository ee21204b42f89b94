import { extractIsoDate, localDateOf } from '@/lib/dates.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { VaccineRecord } from './vaccine-record.ts';

const DUE_SOON_MS = 720 * 60 * 60 * 1000;

/** Computed at reading, since time alone changes it; never stored. */
export interface BoosterStatus {
  isBoosterOverdue: boolean;
  isBoosterDueSoon: boolean;
}

/** The day on which each animal last got each vaccine. */
export type LastApplications = ReadonlyMap<string, string>;

export function findLastApplications(records: readonly VaccineRecord[]): LastApplications {
  const last = new Map<string, string>();
  for (const record of records) {
    const key = applicationKey(record);
    const day = applicationDay(record);
    if (day > (last.get(key) ?? '')) last.set(key, day);
  }
  return last;
}

/**
 * Whether the booster that the record names is still to be given: the animal lives and hasn't had the vaccine
 * since. Otherwise every dose of ten years would stay overdue for ever.
 */
export function isBoosterOpen(
  record: VaccineRecord,
  animal: Pick<Animal, 'status'> | undefined,
  lastApplications: LastApplications,
): boolean {
  if (!record.nextBoosterAt || animal?.status === 'obito') return false;
  return (lastApplications.get(applicationKey(record)) ?? '') <= applicationDay(record);
}

/** `isOpen`: see `isBoosterOpen`. */
export function withBoosterStatus(record: VaccineRecord, isOpen: boolean): VaccineRecord & BoosterStatus {
  const untilBooster =
    isOpen && record.nextBoosterAt ? Date.parse(record.nextBoosterAt) - Date.now() : Number.NaN;
  return {
    ...record,
    isBoosterOverdue: untilBooster < 0,
    isBoosterDueSoon: untilBooster >= 0 && untilBooster <= DUE_SOON_MS,
  };
}

/** Empty where an import brought words: "março de 2019" would count as later than any date. */
function applicationDay({ appliedAt }: VaccineRecord): string {
  return extractIsoDate(localDateOf(appliedAt));
}

/** Whoever enters by hand what a visit billed as "Vacina Tétano" writes "Tétano": its booster would stay overdue. */
function applicationKey({ animalId, vaccineName }: VaccineRecord): string {
  return `${animalId}:${foldSearchText(vaccineName).replace(/^vacinas? +((contra|de|para) +)?/, '')}`;
}
