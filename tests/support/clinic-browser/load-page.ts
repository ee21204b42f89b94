/*
 * Opens the application's database inside the page, loads the ten years of records and closes it
 * again.
 */
import { initializeDatabase } from '@/store/opening.ts';
import { loadClinic } from '../clinic/load-clinic.ts';
import { TEN_YEAR_CLINIC } from '../clinic/ten-year-clinic.ts';

export async function loadTenYearClinic(): Promise<void> {
  const database = await initializeDatabase();
  await loadClinic(database, TEN_YEAR_CLINIC);
  database.close();
}
