import { createId } from '@/lib/ids.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { presentFields, textOrAbsent } from '@/lib/stored-values.ts';
import { isFiniteNumber, storedFields } from '@/lib/values.ts';
import type { Posology } from './product-record.ts';

export const DOSE_UNITS = ['mg/kg', 'mcg/kg', 'g/kg', 'mL/kg', 'UI/kg'] as const;

/** A stored route outside the list is kept, so look-ups may miss. */
export const ADMINISTRATION_ROUTE_LABELS: Readonly<Record<string, string>> = {
  oral: 'Via oral',
  intravenosa: 'Via intravenosa',
  intramuscular: 'Via intramuscular',
  subcutanea: 'Via subcutânea',
  intradermica: 'Via intradérmica',
  topica: 'Uso tópico',
  oftalmica: 'Via oftálmica',
  otologica: 'Via otológica',
  intramamaria: 'Via intramamária',
  intrauterina: 'Via intrauterina',
  intraarticular: 'Via intra-articular',
  perfusao_regional: 'Perfusão regional',
  inalatoria: 'Via inalatória',
  retal: 'Via retal',
  outra: 'Outra via (ver observação)',
};

export const ADMINISTRATION_ROUTES: readonly string[] = Object.keys(ADMINISTRATION_ROUTE_LABELS);

const doseNumber = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 6 });

export function normalizePosology(value: unknown): Posology {
  const stored = storedFields<Posology>(value);
  return {
    id: textOrAbsent(stored.id) ?? '',
    species: textOrAbsent(stored.species) ?? '',
    indication: textOrAbsent(stored.indication) ?? '',
    minMgPerKg: positiveNumberOrNull(stored.minMgPerKg),
    maxMgPerKg: positiveNumberOrNull(stored.maxMgPerKg),
    route: textOrAbsent(stored.route) ?? '',
    frequency: textOrAbsent(stored.frequency) ?? '',
    duration: textOrAbsent(stored.duration) ?? '',
    sourceLabel: textOrAbsent(stored.sourceLabel) ?? '',
    sourceUrl: textOrAbsent(stored.sourceUrl) ?? '',
    sourceYear: positiveNumberOrNull(stored.sourceYear),
    notes: textOrAbsent(stored.notes) ?? '',
    ...presentFields({ doseUnit: textOrAbsent(stored.doseUnit) || undefined }),
  };
}

export function createEmptyPosology(species: string): Posology {
  return { ...normalizePosology({ species: species.trim() }), id: createId('poso') };
}

/** A "10 mcg/kg" beside the unit "mg/kg" would be a thousand times the dose. */
const ONE_NUMBER = /^(\d+[.,]?\d*|[.,]\d+)?$/;

/** "22.000" is 22 or a thousand times as much, by whoever typed it; "0.125" can only be an eighth. */
const MAY_BE_THOUSANDS = /^[1-9]\d{0,2}\.\d{3}$/;

/** Null for no dose: there is none of 0. NaN for what can't be read, or in two ways, which can't be saved. */
export function parseDoseInput(typed: string): number | null {
  const text = typed.trim();
  if (!ONE_NUMBER.test(text) || MAY_BE_THOUSANDS.test(text)) return Number.NaN;
  return positiveNumberOrNull(text);
}

export function formatDoseInput(dose: number | null): string {
  return dose === null || Number.isNaN(dose) ? '' : formatNumberInput(dose);
}

export function getDoseUnit(posology: Pick<Posology, 'doseUnit'>): string {
  return posology.doseUnit?.trim() || 'mg/kg';
}

/** "1,1 a 2,2 mg/kg"; a single number where only one is known, or both are the same. */
export function formatDoseRange(posology: Posology): string {
  const doses = new Set([posology.minMgPerKg, posology.maxMgPerKg].filter((dose) => dose !== null));
  if (doses.size === 0) return '';
  return `${[...doses].map((dose) => doseNumber.format(dose)).join(' a ')} ${getDoseUnit(posology)}`;
}

/** A guideline for "equ" and one for "equino adulto" both serve an "Equino". */
export function filterPosologiesBySpecies<T extends Pick<Posology, 'species'>>(
  posologies: readonly T[],
  species: string,
): T[] {
  const wanted = species.trim().toLowerCase();
  return posologies.filter((posology) => {
    const offered = posology.species.trim().toLowerCase();
    return offered.startsWith(wanted) || wanted.startsWith(offered);
  });
}

function positiveNumberOrNull(value: unknown): number | null {
  const number = typeof value === 'string' ? Number(value.replace(',', '.')) : value;
  return isFiniteNumber(number) && number > 0 ? number : null;
}
