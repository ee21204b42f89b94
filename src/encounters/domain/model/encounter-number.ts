import { isPlainObject } from '@/lib/values.ts';
import { formatEncounterNumber } from './encounter.ts';

const ENCOUNTER_NUMBER = /^ATD-(\d{4})-(\d{5})$/;

/** Where a device stands in numbering a year's encounters. */
export interface EncounterNumberSequenceState {
  year: number;
  lastSequence: number;
  lastEncounterId: string;
  lastEncounterNumber: string;
  updatedAt: string;
}

export function encounterNumberSequenceKey(year: number): string {
  return `encounters:number-sequence:${String(year).padStart(4, '0')}`;
}

/** 0 for what is no number of that year. */
export function parseEncounterNumberSequence(encounterNumber: unknown, year: number): number {
  const [, ofYear, sequence] = ENCOUNTER_NUMBER.exec(String(encounterNumber).trim().toUpperCase()) ?? [];
  return Number(ofYear) === year ? Number(sequence) : 0;
}

export interface NumberedSoFar {
  /** As stored by this device, whatever lies there. */
  state: unknown;
  /** Numbers in use, other devices' among them. */
  numbers: readonly string[];
}

export function nextEncounterNumber(
  encounterId: string,
  { state, numbers }: NumberedSoFar,
  now: Date,
): EncounterNumberSequenceState {
  const year = now.getFullYear();
  const own = isPlainObject(state) && state['year'] === year ? Number(state['lastSequence']) || 0 : 0;
  const lastSequence =
    Math.max(own, ...numbers.map((number) => parseEncounterNumberSequence(number, year))) + 1;
  return {
    year,
    lastSequence,
    lastEncounterId: encounterId,
    lastEncounterNumber: formatEncounterNumber(year, lastSequence),
    updatedAt: now.toISOString(),
  };
}
