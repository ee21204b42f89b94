/*
 * Puts the names that clients and animals bear today in place of those written on a visit, for the
 * list, its search and its CSV export. Names are looked up by id in the registries, and the name
 * on the visit serves where the registry has none. The describing functions end in a fixed text if
 * both are missing, and the export builds its cells with them.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_STATUS_LABELS } from '@/encounters/domain/model/status.ts';
import { buildCsv, formatCsvAmount } from '@/lib/csv.ts';
import { localDateOf } from '@/lib/dates.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { nameAnimals } from '@/patients/model/animal-names.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';

type NamedEncounter = Pick<Encounter, 'animalIds' | 'animalNames' | 'clientId' | 'clientName'>;

/** The registries by id: names there are newer than those that a visit carries. */
export interface Registries {
  clients: ReadonlyMap<string, Client>;
  animals: ReadonlyMap<string, Animal>;
}

export function describeAnimals({ animalIds, animalNames }: NamedEncounter, { animals }: Registries): string {
  // `animalNames` runs parallel to `animalIds`: the name at the same place belongs to the id.
  const names = animalIds.map((id, place) =>
    firstNonBlankText(animals.get(id)?.name, animalNames[place], 'Animal sem nome'),
  );
  // A visit without animals gives an empty text, and so the dash.
  return names.join(', ') || '—';
}

export function describeClient({ clientId, clientName }: NamedEncounter, { clients }: Registries): string {
  const client = clients.get(clientId);
  // An unknown client leaves `undefined` here, which makes way for the name on the visit.
  return firstNonBlankText(client && clientDisplayName(client), clientName, 'Cliente sem nome');
}

/** Found by the names that the list shows, and still by those under which the visit was written. */
export function withPresentNames<Row extends NamedEncounter & { searchText: string }>(
  row: Row,
  { clients, animals }: Registries,
): Row {
  const client = clients.get(row.clientId);
  const clientName = (client && clientDisplayName(client)) || row.clientName;
  const { animalNames } = nameAnimals(row, (id, nameOnVisit) => animals.get(id)?.name || nameOnVisit);
  const isNamedAnew =
    clientName !== row.clientName || animalNames.some((name, at) => name !== row.animalNames[at]);
  // The same object goes back when no name has changed, so a comparison by identity sees no new
  // row.
  if (!isNamedAnew) return row;
  // Added to the old text, not put in its place: a visit written for Souza is found by Souza and,
  // after the renaming, by Prado.
  const searchText = `${row.searchText} ${foldSearchText([clientName, ...animalNames].join(' '))}`;
  return { ...row, clientName, animalNames, searchText };
}

export interface ExportedEncounter {
  /**
   * `openedAt` is needed because it dates the row when `encounterDate` is empty.
   */
  encounter: NamedEncounter & Pick<Encounter, 'encounterNumber' | 'encounterDate' | 'openedAt' | 'status'>;
  total: number;
}

/** The list as the clinic's accountant opens it. */
export function buildEncounterCsv(rows: readonly ExportedEncounter[], registries: Registries): string {
  // A total that isn't a finite number counts as 0, since a single NaN would spoil the whole sum:
  // 100, NaN and 50 give 150.
  const sum = rows.reduce((total, row) => total + (Number.isFinite(row.total) ? row.total : 0), 0);
  return buildCsv([
    ['Número', 'Data', 'Cliente', 'Animais', 'Status', 'Valor (R$)'],
    ...rows.map(({ encounter, total }) => [
      encounter.encounterNumber,
      formatDateBR(localDateOf(encounter.encounterDate || encounter.openedAt)),
      describeClient(encounter, registries),
      describeAnimals(encounter, registries),
      ENCOUNTER_STATUS_LABELS[encounter.status],
      formatCsvAmount(total),
    ]),
    ['', '', '', '', 'TOTAL', formatCsvAmount(sum)],
  ]);
}
