/*
 * Runs inside the browser for the backup benchmark: it fills the clinic's database and picture
 * store, times the export and the restore, and sums up what is stored. The raw read and write go
 * over the same tables and pictures without the backup's own work, as a measure to hold the other
 * times against. Preparation comes first, then the sums and the timings. The restore needs a file
 * from `exportBackup`, because both use the same passphrase.
 */
import { aUserWho } from '@tests/support/records.ts';
import { orRefuse } from '@/lib/refusal.ts';
import { isPlainObject } from '@/lib/values.ts';
import { downloadBlob } from '@/platform/files.ts';
import { sha256Hex } from '@/platform/web-crypto.ts';
import { deleteBlob, getStoredBlob, listBlobKeys, putBlob } from '@/store/blob-store.ts';
import { initializeDatabase } from '@/store/opening.ts';
import { BACKUP_STORE_NAMES, type StoreName } from '@/store/tables.ts';
import { clinicContainer as clinic } from '../support/clinic-container.ts';
import { timeOf } from './compare.ts';

const PASSPHRASE = 'cavalo bom de sela';
const PICTURE_MEGABYTES = 2;
const AUDIT_EVENTS = 200_000;
const AT_ONCE = 5_000;
/** They belong to one device, or take in what a restore adds. */
const NOT_COMPARED: readonly StoreName[] = [
  ...(['authSessions', 'outbox', 'syncRecords', 'appState', 'auditEvents'] as const),
];

/**
 * Fields left out of the sums at every depth, so that two devices may differ in them.
 */
const OF_THE_SYNC = ['atServer', 'syncStatus'];

async function enter(): Promise<void> {
  const user = aUserWho('backup.record.export', 'backup.record.restore');
  // Replaces the lookup of the current user in the shared container, so the export and the restore
  // run with both rights and without a login.
  clinic.authService.getCurrentUserSnapshot = () => user;
  await initializeDatabase();
}

export async function addAuditTrail(): Promise<void> {
  const database = await initializeDatabase();
  const [example] = await database.encounters.limit(1).toArray();
  for (let first = 0; first < AUDIT_EVENTS; first += AT_ONCE) {
    // Forty rounds of 5,000. The ids run from `audit_0` to `audit_199999` and the times go up by
    // one millisecond each, so a second run writes the same events over the first ones.
    const events = Array.from({ length: AT_ONCE }, (_, index) => ({
      ...{ id: `audit_${first + index}`, entityName: 'encounters', entityId: `visit_${index}` },
      ...{ eventType: 'encounter.updated', occurredAt: new Date(first + index).toISOString() },
      payload: { status: example?.status, notes: 'Sem alterações clínicas relevantes.' },
    }));
    await database.auditEvents.bulkPut(events);
  }
}

/** In place of the pictures that lie here. */
export async function setPictures(megabytes: number): Promise<void> {
  for (const key of await listBlobKeys()) await deleteBlob(key);
  const content = new Uint8Array(PICTURE_MEGABYTES * 1024 * 1024);
  // 100 megabytes make 50 pictures. A size that two doesn't divide is rounded up: 5 gives three
  // pictures, thus 6 megabytes.
  for (let index = 0; index < megabytes / PICTURE_MEGABYTES; index += 1) {
    // The browser gives at most so many random bytes at once.
    for (let start = 0; start < content.length; start += 65_536) {
      // `subarray` is a view, so the random bytes land in `content` itself, in 32 steps for each
      // picture. The buffer can be filled again for the next one because a `Blob` copies its bytes
      // when it is made.
      crypto.getRandomValues(content.subarray(start, start + 65_536));
    }
    await putBlob(`picture:${index}`, new Blob([content], { type: 'image/jpeg' }));
  }
}

export async function timeRawRead(): Promise<number> {
  const database = await initializeDatabase();
  // The database is opened before the clock starts. Rows and bytes are read and dropped, one table
  // or picture after the other.
  return timeOf(async () => {
    for (const name of BACKUP_STORE_NAMES) await database.table(name).toArray();
    for (const key of await listBlobKeys()) await (await getStoredBlob(key))?.blob.arrayBuffer();
  });
}

/** Writes what is there once more. */
export async function timeRawWrite(): Promise<number> {
  const database = await initializeDatabase();
  let time = 0;
  for (const name of BACKUP_STORE_NAMES) {
    const rows: object[] = await database.table(name).toArray();
    // Only the writing counts; the rows were read outside the measured part.
    time += await timeOf(() => database.table(name).bulkPut(rows));
  }
  for (const key of await listBlobKeys()) {
    const content = await (await getStoredBlob(key))?.blob.arrayBuffer();
    // All pictures go in turn to the one key `written`, which is deleted at the end, so the
    // originals stay untouched.
    if (content) time += await timeOf(() => putBlob('written', new Blob([content])));
  }
  await deleteBlob('written');
  return time;
}

export async function exportBackup(): Promise<number> {
  await enter();
  return timeOf(async () => {
    // The time covers making the file and handing it to the browser, but not the saving of the
    // download.
    const exported = await clinic.backupExport.execute({ passphrase: PASSPHRASE, companyName: '' });
    downloadBlob(orRefuse(exported).file, 'backup.json', 'application/json');
  });
}

/** From the file that somebody chose in the page's only field. */
export async function restoreBackup(): Promise<number> {
  await enter();
  const file = document.querySelector('input')?.files?.[0];
  if (!file) throw new Error('No file was chosen.');
  return timeOf(async () => {
    const opened = await clinic.backupRestore.open(file);
    // An unprotected backup stops here, since it would skip the decryption that belongs to the
    // measured time.
    if (!('locked' in opened)) throw new Error('The file is no protected backup.');
    const contents = await opened.locked.unlock(PASSPHRASE);
    const prepared = orRefuse(await clinic.backupRestore.prepare(contents));
    orRefuse(await clinic.backupRestore.run(prepared));
  });
}

/** One sum for each table and each file: two devices that hold the same have the same. */
export async function sumUp(): Promise<Record<string, string>> {
  const database = await initializeDatabase();
  const sums: Record<string, string> = {};
  for (const name of BACKUP_STORE_NAMES) {
    if (NOT_COMPARED.includes(name)) continue;
    const rows: object[] = await database.table(name).toArray();
    const sumsOfRows: string[] = [];
    // Each row is reduced to its hash before the next, so the whole table never has to become one
    // long text. The order of the rows counts in the table's sum.
    for (const row of rows) sumsOfRows.push(await sha256Hex(canonicalText(row)));
    sums[name] = await sha256Hex(sumsOfRows.join());
  }
  for (const key of await listBlobKeys()) {
    const stored = await getStoredBlob(key);
    if (stored) sums[key] = await sha256Hex(await stored.blob.arrayBuffer());
  }
  return sums;
}

/** Without the order of the fields, and without empty ones: a restore adds those that an early version lacked. */
function canonicalText(row: object): string {
  // `JSON.stringify` calls this for nested values too, so inner objects are filtered and sorted
  // like the row itself. `{ b: 1, a: 2, syncStatus: 'x', c: null }` becomes `{"a":2,"b":1}`.
  return JSON.stringify(row, (_name, value: unknown) => {
    if (!isPlainObject(value)) return value;
    const fields = Object.entries(value).filter(
      ([name, held]) => !OF_THE_SYNC.includes(name) && String(held ?? '') !== '',
    );
    // Compares without regard to the language, so two browsers with different settings get the
    // same order.
    return Object.fromEntries(fields.sort(([a], [b]) => (a < b ? -1 : 1)));
  });
}
