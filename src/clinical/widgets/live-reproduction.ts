/*
 * Tells a live list how to read, filter and order reproduction records from their key-value store,
 * normalizing each value that is read.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { normalizeReproductionFicha, type ReproductionFicha } from '@/clinical/model/reproduction.ts';
import { reproducaoKV } from '@/container/index.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

/** What changed last comes first. */
export const REPRODUCTION_FICHAS: RecordSource<ReproductionFicha> = {
  table: 'reproducaoFichas',
  async *listInPages() {
    yield (await reproducaoKV.list()).map(({ value }) => normalizeReproductionFicha(value));
  },
  async getById(id) {
    // The store gives null for a missing key, where this source answers undefined.
    const stored = await reproducaoKV.get(id);
    return stored === null ? undefined : normalizeReproductionFicha(stored);
  },
  isListed: ({ deletedAt }) => !deletedAt,
  compare: (a, b) => compareCodeUnits(b.updatedAt, a.updatedAt),
};
