/*
 * Stores each batch of generated rows in a read-write transaction of its own, so a failed write
 * undoes that batch alone and leaves the earlier ones in place.
 */
import type { LocalDatabase } from '@/store/database.ts';
import { isStoreName } from '@/store/tables.ts';
import { type ClinicSize, generateClinic } from './generate-clinic.ts';

/** Writes a generated clinic into an open database. */
export async function loadClinic(database: LocalDatabase, size?: ClinicSize): Promise<void> {
  for (const rows of generateClinic(size)) {
    const names = Object.keys(rows).filter(isStoreName);
    await database.transaction('rw', names, async () => {
      await Promise.all(names.map((name) => database.table(name).bulkPut(rows[name] ?? [])));
    });
  }
}
