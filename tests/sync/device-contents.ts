import type { FoundationContainer } from '@/container/foundation-container.ts';
import { asPlainObject, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { getBlob } from '@/store/blob-store.ts';
import { getDatabase } from '@/store/database.ts';

const RECORD_TABLES = [
  'clients',
  'animals',
  'encounters',
  'encounterItems',
  'products',
  'charges',
  'payments',
] as const;

/**
 * What concerns only the device that holds the file; and the stamp that a change gets when it is queued, which
 * the sender's own copy may lack.
 */
const OF_THIS_DEVICE = ['content', 'localBlobKey', 'hlcUpdatedAt'];

/** All that the devices of a clinic must agree about, by kind and id. */
export async function readRecords(container: FoundationContainer): Promise<Record<string, PlainObject>> {
  const records: Record<string, PlainObject> = {};
  const add = (kind: string, record: { id: string }) => {
    records[`${kind} ${record.id}`] = asPlainObject(shared(record));
  };
  for (const table of RECORD_TABLES) {
    for (const row of await getDatabase().table<{ id: string }>(table).toArray()) add(table, row);
  }
  for (const appointment of await container.agenda.loadAgendaAppointments()) {
    add('agendaAppointments', appointment);
  }
  for (const acceptance of await container.legalAcceptances.loadLegalAcceptances()) {
    add('legalAcceptances', acceptance);
  }
  const company = await container.companyKV.get('profile');
  if (company) add('company', await container.companyProfile.reloadCompanyProfile());
  for (const { id, fullName, login, role, isActive, updatedAt } of await container.users.list()) {
    add('users', { id, ...{ fullName, login, role, isActive, updatedAt } });
  }
  return records;
}

export interface NamedFile {
  fileName: string;
  storageKey: string;
  /** What lies on this device under the record's key, if anything. */
  localText: string | null;
}

export async function readFiles({ animals, encounters }: FoundationContainer): Promise<NamedFile[]> {
  const photos = (await animals.list()).map(({ photo }) => photo);
  const attachments = (await encounters.list()).flatMap((encounter) => encounter.attachments);
  const files = [...photos, ...attachments].filter((file) => file !== null);
  return Promise.all(
    files.map(async ({ fileName, storageKey = '', localBlobKey }) => {
      const local = localBlobKey ? await getBlob(localBlobKey) : null;
      return { fileName, storageKey, localText: local && (await local.text()) };
    }),
  );
}

function shared(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(shared);
  if (!isPlainObject(value)) return value;
  const fields = Object.entries(value).filter(([field]) => !OF_THIS_DEVICE.includes(field));
  return Object.fromEntries(fields.map(([field, content]) => [field, shared(content)]));
}
