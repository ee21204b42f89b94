import { MISSING_VALUE } from '@/lib/formats.ts';
import { isFiniteNumber, isNonBlankText } from '@/lib/values.ts';
import type { Animal } from './animal.ts';
import type { Client } from './client.ts';

const weight = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 2 });
const dateAndTime = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'short', timeStyle: 'short' });

/** Birth dates were free text once: what is no date shows as it was written. */
export function formatAnimalDate(date: string | null | undefined): string {
  const [year, month, day] = (date ?? '').slice(0, 10).split('-');
  return year && month && day ? `${day}/${month}/${year}` : date || MISSING_VALUE;
}

/** A visit known by its day alone, as those of earlier versions, was at no hour. */
export function formatEncounterDateTime(time: string): string {
  if (time.length === 10) return formatAnimalDate(time);
  const instant = new Date(time);
  return Number.isNaN(instant.getTime()) ? time || MISSING_VALUE : dateAndTime.format(instant);
}

export function formatWeightKg(weightKg: number | null): string {
  return isFiniteNumber(weightKg) ? `${weight.format(weightKg)} kg` : MISSING_VALUE;
}

/** The owner's present name, not the copy that the animal was saved with. */
export function animalOwnerName(
  { clientId }: Pick<Animal, 'clientId'>,
  clients: ReadonlyMap<string, Client>,
): string {
  if (!isNonBlankText(clientId)) return 'Sem proprietário';
  return clients.get(clientId)?.name.trim() || 'Desconhecido';
}
