import { isRowWithId } from '@/store/row-pages.ts';
import type { StoreName } from '@/store/tables.ts';
import { timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

/** What a screen is compared with, measured in its own page. */
export async function timeReadingAll(store: StoreName): Promise<number> {
  const database = await RawDatabase.open();
  const time = await timeOf(() => database.readAll(store));
  database.close();
  return time;
}

/** The visits of some days with their lines, charges and payments: what a report of them can't do without. */
export async function timeReadingVisits(firstDay: string, lastDay: string): Promise<number> {
  const database = await RawDatabase.open();
  const time = await timeOf(async () => {
    const visits = idsOf(await database.readBetween('encounters', 'encounterDate', firstDay, lastDay));
    const [charges] = await Promise.all([
      Promise.all(visits.map((id) => database.readBy('charges', 'encounterId', id))),
      Promise.all(visits.map((id) => database.readBy('encounterItems', 'encounterId', id))),
    ]);
    await Promise.all(idsOf(charges.flat()).map((id) => database.readBy('payments', 'chargeId', id)));
  });
  database.close();
  return time;
}

function idsOf(rows: readonly unknown[]): string[] {
  return rows.filter(isRowWithId).map(({ id }) => id);
}
