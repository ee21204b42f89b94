import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { Exam } from '../model/billables.ts';

interface Dependencies {
  stores: Pick<Stores, 'encounterItems' | 'encounters'>;
  records: Pick<RecordWriters, 'encounterItems'>;
}

/**
 * The visit that was refused for selling an exam below a mistyped cost would count as that loss once it is corrected. Closed
 * visits keep their profit.
 */
export async function correctExamCost(
  { stores, records }: Dependencies,
  { baseCost: mistyped }: Exam,
  { id, baseCost, updatedAt }: Exam,
): Promise<void> {
  if (baseCost === mistyped) return;
  const lines = await stores.encounterItems.listByCatalogItem(id);
  const visits = await stores.encounters.getMany(lines.map(({ encounterId }) => encounterId));
  for (const line of lines) {
    const visit = visits.get(line.encounterId);
    if (line.referenceCost === mistyped && visit && isOpenEncounterStatus(visit.status))
      await records.encounterItems.put({ ...line, referenceCost: baseCost, updatedAt });
  }
}
