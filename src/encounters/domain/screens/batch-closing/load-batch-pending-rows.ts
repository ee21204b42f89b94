import { encounterItemsRepository, encountersRepository } from '@/container/index.ts';
import { computeBillableTotal, isBilledByMaster } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

export interface BatchPendingRow {
  encounter: Encounter;
  /** What it adds to the batch. */
  total: number;
}

/** The visits that wait for their batch, oldest first. The index finds these few among all of the clinic's. */
export async function loadBatchPendingRows(companyKmRate: number): Promise<BatchPendingRow[]> {
  const encounters = await encountersRepository.listByStatus('batch_pending');
  const rows = encounters.map(async (encounter): Promise<BatchPendingRow[]> => {
    const items = await encounterItemsRepository.listByEncounter(encounter.id);
    if (isBilledByMaster(encounter, items)) return [];
    return [{ encounter, total: computeBillableTotal(encounter, items, companyKmRate) }];
  });
  return (await Promise.all(rows))
    .flat()
    .sort((a, b) => compareCodeUnits(a.encounter.encounterDate, b.encounter.encounterDate));
}
