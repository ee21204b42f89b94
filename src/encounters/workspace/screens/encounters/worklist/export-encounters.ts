/*
 * Turns the given visits into a CSV file and shares or downloads it. The lines of all visits are
 * read first, in portions, then a total is worked out per visit and the file is built in one go. A
 * failure in any step rejects the promise, and the caller reports it.
 */
import { encounterItemsRepository } from '@/container/index.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import type { EncounterRow } from '@/encounters/domain/widgets/live-encounters.ts';
import { buildEncounterCsv, type Registries } from '@/encounters/workspace/model/worklist-row.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { shareOrDownloadFile } from '@/platform/files.ts';

/** Few enough for a save meanwhile to get its turn. */
const VISITS_AT_ONCE = 500;

/** Hands out the listed visits as a table. */
export async function exportEncounters(
  encounters: readonly EncounterRow[],
  registries: Registries,
  companyKmRate: number,
): Promise<void> {
  const lines = new Map<string, EncounterItem[]>();
  // Portions are read one after the other: 1200 visits take three reads, of 500, 500 and 200. An
  // empty list reads nothing.
  for (let from = 0; from < encounters.length; from += VISITS_AT_ONCE) {
    const ids = encounters.slice(from, from + VISITS_AT_ONCE).map(({ id }) => id);
    for (const [id, items] of await encounterItemsRepository.listByEncounters(ids)) lines.set(id, items);
  }
  // Maps over the visits and not over the lines, which keeps the list's order and gives a visit
  // without lines a row too.
  const rows = encounters.map((encounter) => ({
    encounter,
    total: computeVisitTotals(encounter, lines.get(encounter.id) ?? [], companyKmRate).total,
  }));
  await shareOrDownloadFile({
    content: buildEncounterCsv(rows, registries),
    fileName: `atendimentos_${todayLocalDate()}.csv`,
    mimeType: 'text/csv;charset=utf-8',
    title: 'Atendimentos',
    text: 'Lista de atendimentos (CSV)',
  });
}
