import type { RecordSource } from '@/app/live-records.ts';
import { encountersRepository } from '@/container/index.ts';
import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

/** What lists of visits show, filter and count. Without the notes, ten years of visits fit in a phone's memory. */
export interface EncounterRow extends EncounterFields {
  /** Whatever the search finds the visit by, folded: made at each letter, it would hold up the typing. */
  searchText: string;
  /** What the visit was billed at. */
  financialSnapshot: Pick<EncounterFinancialSnapshot, 'totalAmount'> | null;
}

type EncounterFields = Pick<
  Encounter,
  | 'id'
  | 'encounterNumber'
  | 'clientId'
  | 'clientName'
  | 'animalIds'
  | 'animalNames'
  | 'status'
  | 'encounterDate'
  | 'openedAt'
  | 'discountAmount'
  | 'discountType'
  | 'kmRidden'
  | 'kmRateApplied'
  | 'groupMeta'
  | 'deletedAt'
>;

/** More than a screen shows at once. */
const FIRST_ROWS = 50;

/** Newest first; each animal's part of a shared visit is a row of its own. */
export const ENCOUNTERS: RecordSource<EncounterRow> = {
  table: 'encounters',
  async listFirst() {
    const latest = { index: 'encounterDate', limit: FIRST_ROWS, descending: true } as const;
    return (await encountersRepository.page(latest)).map(toRow);
  },
  async *listInPages() {
    for await (const encounters of encountersRepository.pages()) yield encounters.map(toRow);
  },
  async getById(id) {
    const encounter = await encountersRepository.getById(id);
    return encounter && toRow(encounter);
  },
  isListed: isListedEncounter,
  compare: (a, b) => compareCodeUnits(dateOf(b), dateOf(a)) || compareCodeUnits(a.id, b.id),
};

function dateOf({ encounterDate, openedAt }: EncounterRow): string {
  return encounterDate || openedAt || '';
}

function toRow(encounter: Encounter): EncounterRow {
  const { encounterNumber, clientName, animalNames, financialSnapshot: billed } = encounter;
  return {
    searchText: foldSearchText([encounterNumber, clientName, ...animalNames].join(' ')),
    id: encounter.id,
    encounterNumber: encounter.encounterNumber,
    clientId: encounter.clientId,
    clientName: encounter.clientName,
    animalIds: encounter.animalIds,
    animalNames: encounter.animalNames,
    status: encounter.status,
    encounterDate: encounter.encounterDate,
    openedAt: encounter.openedAt,
    discountAmount: encounter.discountAmount,
    discountType: encounter.discountType,
    kmRidden: encounter.kmRidden,
    kmRateApplied: encounter.kmRateApplied,
    groupMeta: encounter.groupMeta,
    financialSnapshot: billed && { totalAmount: billed.totalAmount },
    deletedAt: encounter.deletedAt ?? null,
  };
}
