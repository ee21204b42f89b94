/*
 * Times the work at a visit through the application's own use cases, each beside raw database work
 * on the same rows. It first fills the local database with visits and product lines, then measures
 * one operation after another and returns the timings by name. Operations that use up their visits
 * take a fresh one from a prepared stock on each run, so the stock must be at least as large as
 * the number of runs.
 */
import { encountersUseCases } from '@/container/encounters.ts';
import {
  encounterItemsRepository,
  encountersRepository,
  initializeLocalDatabase,
  productsRepository,
} from '@/container/index.ts';
import { loadBatchPendingRows } from '@/encounters/domain/screens/batch-closing/load-batch-pending-rows.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { createId } from '@/lib/ids.ts';
import { anEncounter, anEncounterItem } from '../support/records.ts';
import { compare, type Timings } from './compare.ts';
import { RawDatabase } from './raw-database.ts';
import { timeWriting } from './time-writing.ts';

/**
 * The acting user holds every permission of the catalog, so that no operation is refused for lack
 * of one.
 */
const BY = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: PERMISSION_CATALOG.map(({ code }) => code),
};
const PRICE = 50;
/** One to learn what is written, and one for each run of a comparison. */
const REPETITIONS = 16;

/** What people wait for at a visit, against the raw database that reads and writes the same rows. */
export async function timeVisitWork(): Promise<Record<string, Timings>> {
  await initializeLocalDatabase();
  const raw = await RawDatabase.open();
  const { createEncounter, mutateEncounterItem, finalizeEncounter, batchClose } = encountersUseCases;
  const pay = { ...BY, paymentMethod: 'credit_card', notes: '' } as const;
  const planned = (amount: number) => [{ amount, dueAt: '2026-04-10' }];

  const [visit = ''] = await addVisits(1, 'in_progress', 0);
  // Up to ten products, one for each line of a visit of ten lines. The total of 10 × 50 = 500
  // further down holds only if ten exist.
  const productIds = (await productsRepository.page({ index: 'code', limit: 10 })).map(({ id }) => id);
  const aLine = (encounterId: string, catalogItemId = productIds[0] ?? '') =>
    anEncounterItem({ encounterId, type: 'product', catalogItemId, unitPrice: PRICE, totalPrice: PRICE });

  const tenLines = await addVisits(REPETITIONS, 'in_progress', 0);
  for (const id of tenLines) {
    await encounterItemsRepository.saveMany(productIds.map((productId) => aLine(id, productId)));
  }
  const opening = await compare({
    ours: () => loadBatchPendingRows(0),
    raw: async () => {
      // The raw side asks for the pending visits first and then for the items of each, all at
      // once.
      const rows = (await raw.readBy('encounters', 'status', 'batch_pending')) as { id: string }[];
      await Promise.all(rows.map(({ id }) => raw.readBy('encounterItems', 'encounterId', id)));
    },
  });
  const farms: string[][] = [];
  // 16 farms of 40 visits make 640. They are added after the opening was measured and so do not
  // weigh on that figure.
  for (let farm = 0; farm < REPETITIONS; farm += 1) farms.push(await addVisits(40, 'batch_pending', PRICE));
  // The awaits run from top to bottom, so no two measurements overlap.
  return {
    'Opening the batch closing': opening,
    'Reserving a number': await timeWriting(raw, () => createEncounter.reserveNumberForCommit(visit)),
    'Adding a product line': await timeWriting(raw, () =>
      mutateEncounterItem.addItem({ item: aLine(visit) }),
    ),
    'Finalising a visit of ten lines': await timeWriting(raw, () =>
      finalizeEncounter.execute({
        ...pay,
        encounterId: tenLines.pop() ?? '',
        installments: planned(10 * PRICE),
      }),
    ),
    'Closing forty visits': await timeWriting(raw, () =>
      batchClose.execute({ ...pay, encounterIds: farms.pop() ?? [], installments: planned(40 * PRICE) }),
    ),
  };
}

async function addVisits(count: number, status: 'in_progress' | 'batch_pending', price: number) {
  const clientId = createId('client');
  const visits = Array.from({ length: count }, () => anEncounter({ status, clientId }));
  await encountersRepository.saveMany(visits);
  const lines = visits.map(({ id }) =>
    anEncounterItem({ encounterId: id, unitPrice: price, totalPrice: price }),
  );
  // Visits at price 0 start without items, and the caller adds its own lines where it needs them.
  if (price > 0) await encounterItemsRepository.saveMany(lines);
  return visits.map(({ id }) => id);
}
