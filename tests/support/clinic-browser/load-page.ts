import { initializeDatabase } from '@/store/opening.ts';
import { loadClinic } from '../clinic/load-clinic.ts';
import { SAMPLE_CLINIC } from './sample-clinic.ts';

/** Runs in a page of the application's origin, into whose database the clinic goes. */
export async function loadSampleClinic(): Promise<void> {
  const database = await initializeDatabase();
  await loadClinic(database, SAMPLE_CLINIC);
  database.close();
}
