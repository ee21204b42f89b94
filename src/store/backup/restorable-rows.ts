/*
 * Decides whether a backup fits this system and turns its records into rows ready to be written.
 * `refusalOfStores` looks only at the version and the tables and returns its reason as text;
 * `prepareRestorableRows` goes through the records and throws when it finds something it can't
 * accept. The preparation gives the records text keys, upgrades older ones, drops what belongs to
 * a device, migrates each row, and only then rebuilds clients and leaves out orphans. Nothing is
 * written to the database here.
 */
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import {
  BACKUP_STORE_KEY_FIELD,
  BACKUP_STORE_NAMES,
  DATABASE_VERSION,
  mapStores,
  type StoreName,
} from '../tables.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { BackupRows } from './all-rows.ts';
import { leaveOutOrphans } from './leave-out-orphans.ts';
import { migrateBackupRecord } from './migrate-row.ts';
import { rebuildMissingClients } from './missing-clients.ts';
import { listTablesAt, upgradeRows } from './older-rows.ts';
import { giveTextKeys } from './row-keys.ts';

type StoresOfFile = Readonly<Record<string, unknown>>;

/** Early versions wrote none of these tables when they were empty, or never at all. */
const OPTIONAL_STORES: readonly string[] = [
  ...['users', 'authSessions', 'installments', 'batchCloses', 'clientCredits'],
  ...['auditEvents', 'outbox', 'syncRecords'],
];
/** The device's own: a backup brings none of these. */
const DEVICE_STORES: readonly StoreName[] = ['authSessions', 'outbox', 'syncRecords'];
/**
 * These stay or go together, as roles and assignments mean little without the users they belong
 * to.
 */
const ACCOUNT_STORES: readonly StoreName[] = [
  ...(['users', 'roles', 'permissions', 'rolePermissions'] as const),
  ...(['userRoleAssignments', 'userPermissionExceptions'] as const),
];

/** The clinic's rows of `appState`; the others tell of screens, syncs and repairs of one device. */
const CLINIC_STATE: readonly string[] = [
  'agenda:appointments',
  'internacao:hospitalizations:v1',
  'internacao:wards:v1',
  'internacao:beds:v1',
  'tenant:context:v1',
  'legal:acceptances:v1',
];
/**
 * These keys have a variable ending, so they are matched by their beginning.
 */
const CLINIC_STATE_PREFIXES = ['internacao:hospitalizations:v1:', 'encounters:number-sequence:'];

/** Stands for the clinic on devices that no server has told theirs. */
const NO_TENANT = 'tenant-default';

export interface RestorableRows {
  readonly rows: BackupRows;
  /** Tables that stay as they are on this device. */
  readonly untouched: readonly StoreName[];
  /** How many rows of each table can't be restored. */
  readonly leftOut: Partial<Record<StoreName, number>>;
}

/** Why a backup can't be restored here at all; null when it can. */
export function refusalOfStores(stores: StoresOfFile, version: number): string | null {
  if (version > DATABASE_VERSION) {
    return 'Este backup é de uma versão mais nova do sistema. Atualize o sistema antes de restaurar.';
  }
  // A table that came later than the file's version may be absent, but one that is present must be
  // an array whatever the version.
  const known = listTablesAt(version);
  for (const name of BACKUP_STORE_NAMES) {
    const isMissing = stores[name] === undefined;
    if (isMissing && known.has(name) && !OPTIONAL_STORES.includes(name)) {
      return `Arquivo corrompido: store "${name}" ausente.`;
    }
    if (!isMissing && !Array.isArray(stores[name])) return `Arquivo corrompido: store "${name}" inválida.`;
  }
  return null;
}

/** Makes of a backup's records what this version of the system would have stored. Changes the given records. */
export async function prepareRestorableRows(stores: StoresOfFile, version: number): Promise<RestorableRows> {
  const now = new Date().toISOString();
  const rows = await readRows(stores, version);
  refuseSeveralClinics(rows);
  // Without users in the file, the roles and permissions it may hold are dropped as well.
  const untouched = rows.users.length === 0 ? ACCOUNT_STORES : [];
  // Both groups are emptied, but only the account tables are reported as untouched: an empty list
  // alone doesn't say that a table stays.
  for (const name of [...DEVICE_STORES, ...untouched]) rows[name] = [];
  rows.appState = rows.appState.filter(({ key }) => isClinicState(textOr(key)));
  for (const name of BACKUP_STORE_NAMES) {
    // The audit trail is evidence: nobody touches its entries.
    if (name === 'auditEvents') continue;
    rows[name] = rows[name].map((row, place) => migrateBackupRecord(name, row, place, now));
  }
  refuseUnusable(rows);
  // Has to come before the orphans are sought, or encounters and charges of a client that can be
  // rebuilt would be left out with the rest.
  rows.clients.push(...rebuildMissingClients(rows, now));
  return { rows, untouched, leftOut: leaveOutOrphans(rows, now) };
}

async function readRows(stores: StoresOfFile, version: number): Promise<BackupRows> {
  const lists: Record<string, PlainObject[]> = {};
  // Goes by the file's names and not by today's, since an upgrade may move rows out of a table
  // that no longer exists.
  for (const [name, list] of Object.entries(stores)) {
    if (Array.isArray(list)) lists[name] = giveTextKeys(name, list);
  }
  // Only after the keys have become text does a 7 clash with a "7".
  refuseAmbiguousKeys(lists);
  return version < DATABASE_VERSION ? upgradeRows(lists, version) : mapStores((name) => lists[name] ?? []);
}

function refuseAmbiguousKeys(lists: Readonly<Record<string, readonly PlainObject[]>>): void {
  const findings: string[] = [];
  for (const name of BACKUP_STORE_NAMES) {
    const field = BACKUP_STORE_KEY_FIELD[name];
    const seen = new Set<string>();
    for (const [place, row] of (lists[name] ?? []).entries()) {
      const key = textOr(row[field]);
      // Places count from 0. Of three rows with the same key, the second and the third are each
      // reported.
      if (key === '') findings.push(`${name}/registro ${place}: Registro sem chave obrigatória "${field}".`);
      else if (seen.has(key)) findings.push(`${name}/${key}: Chave duplicada "${key}".`);
      seen.add(key);
    }
  }
  refuseFindings(findings);
}

function refuseSeveralClinics(rows: BackupRows): void {
  const tenants = new Set(
    Object.values(rows).flatMap((list) => list.map(({ tenantId }) => textOr(tenantId).trim())),
  );
  const clinics = [...tenants].filter((tenantId) => tenantId !== '' && tenantId !== NO_TENANT).sort();
  if (clinics.length > 1) {
    refuseFindings([`appState/tenant-scope: Backup contém múltiplos tenantId (${clinics.join(', ')}).`]);
  }
}

function refuseFindings(findings: readonly string[]): void {
  if (findings.length === 0) return;
  // The message counts all findings but quotes five at most, so 12 findings give the number 12 and
  // the first five texts.
  const first = findings.slice(0, 5).join(' | ');
  refuse(`Restore bloqueado por inconsistência semântica (${findings.length} crítica(s)): ${first}`);
}

function refuseUnusable({ users, appState }: BackupRows): void {
  const place = users.findIndex(({ loginNormalized }) => !isNonBlankText(loginNormalized));
  // Place 0 is a real row; -1 means that all users have a login or that there are none.
  if (place >= 0) refuseMigration('users', `registro ${place} sem loginNormalized.`);
  const appointments = appState.find(({ key }) => key === 'agenda:appointments');
  if (appointments && !Array.isArray(appointments['value'])) {
    refuseMigration('appState', 'agenda:appointments deve conter value como array.');
  }
}

function refuseMigration(name: StoreName, finding: string): never {
  refuse(`Restore bloqueado na migração da store "${name}": Store "${name}": ${finding}`);
}

function isClinicState(key: string): boolean {
  // `encounters:number-sequence:x` passes by its prefix, while `agenda:appointments:x` doesn't, as
  // that key must match in full.
  return CLINIC_STATE.includes(key) || CLINIC_STATE_PREFIXES.some((prefix) => key.startsWith(prefix));
}
