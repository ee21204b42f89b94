/*
 * Sets the application's repositories beside the raw database for opening, reading and saving. It
 * runs in a browser page, and its functions return plain timings that a test can fetch. Reads and
 * saves open the database first, so that this cost stays in the figure for opening.
 */
import { clientsRepository, encountersRepository, initializeLocalDatabase } from '@/container/index.ts';
import { clientsUseCases } from '@/container/patients.ts';
import { ENCOUNTER_STATUS_LABELS, type EncounterStatus } from '@/encounters/domain/model/status.ts';
import { CLIENT_EDIT_PERMISSION } from '@/patients/model/edit-permissions.ts';
import { getDatabase } from '@/store/database.ts';
import { compare, type Timings, timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

const STATUSES = Object.keys(ENCOUNTER_STATUS_LABELS) as EncounterStatus[];

/** Runs in a page where the database is still closed. */
export async function timeOpening(): Promise<Timings> {
  // The raw connection is closed at once and isn't left open while the application opens its own.
  const raw = await timeOf(async () => (await RawDatabase.open()).close());
  return { ours: await timeOf(initializeLocalDatabase), raw };
}

export async function timeReads(): Promise<Record<string, Timings>> {
  await initializeLocalDatabase();
  const raw = await RawDatabase.open();
  const [latest] = await encountersRepository.page({ index: 'encounterDate', limit: 1, descending: true });
  // Takes the client of the latest visit, who is certain to have at least one encounter if there
  // are any.
  const clientId = latest?.clientId ?? '';
  return {
    'The 50 latest encounters': await compare({
      ours: () => encountersRepository.page({ index: 'encounterDate', limit: 50, descending: true }),
      raw: () => raw.readLast('encounters', 'encounterDate', 50),
    }),
    "One client's encounters": await compare({
      ours: () => encountersRepository.listByClient(clientId),
      raw: () => raw.readBy('encounters', 'clientId', clientId),
    }),
    'Encounters counted by status': await compare({
      // One count for each status, all started together on both sides, so that neither gains from
      // running in parallel.
      ours: () => Promise.all(STATUSES.map((status) => encountersRepository.countByStatus(status))),
      raw: () => Promise.all(STATUSES.map((status) => raw.countBy('encounters', 'status', status))),
    }),
  };
}

/** A change of a client goes into the outbox and the audit trail too: the raw database writes the same rows. */
export async function timeSave(): Promise<Timings> {
  const database = await initializeLocalDatabase();
  const raw = await RawDatabase.open();
  const [client] = await clientsRepository.page({ index: 'name', limit: 1 });
  if (!client) throw new Error('The clinic has no clients.');
  const userPermissions = [CLIENT_EDIT_PERMISSION];
  let edits = 0;
  // The growing number gives each save different notes ('Edit 1', 'Edit 2'), so every one is a
  // real change.
  const save = async () => {
    edits += 1;
    return clientsUseCases.persistClient.execute({
      client: { ...client, notes: `Edit ${edits}` },
      userPermissions,
    });
  };
  // One save ahead of the measuring makes sure that the outbox and the audit trail have had their
  // entries before they are read below.
  await save();
  const written = {
    clients: await getDatabase().clients.where('id').equals(client.id).toArray(),
    outbox: await database.outbox.where('aggregateId').equals(client.id).toArray(),
    auditEvents: await database.auditEvents.where('aggregateId').equals(client.id).toArray(),
  };
  // The raw side puts the rows it has just read, under the same keys, and so replaces them instead
  // of adding more.
  return compare({ ours: save, raw: () => raw.write(written) });
}
