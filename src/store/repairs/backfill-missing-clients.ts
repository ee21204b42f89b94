/*
 * Restores client records that other tables still refer to although their own row is gone. The
 * search runs first, outside any transaction, and collects the references by client. One
 * read-write transaction then checks each client again, stores the rebuilt record with an audit
 * event, and queues it for the sync unless the device is linked to a server. A marker written at
 * the end holds what was rebuilt and what was skipped.
 */
import { groupBy } from '@/lib/group-by.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import { getDatabase, type LocalDatabase } from '../database.ts';
import { listRowsOfAny } from '../rows-of-any.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { listKeysBeside } from './keys-beside.ts';
import { MISSING_CLIENT_BACKFILL_MARKER, storeMarker } from './markers.ts';
import {
  type ClientOrigin,
  type ClientReference,
  chooseBackfillClientName,
  describeOrigin,
  rebuildClient,
} from './missing-client.ts';
import { queueRepairedRecord } from './repaired-record.ts';

/**
 * Searched in this order, so a client's first reference, the one `isStillMissing` looks up, comes
 * from an encounter if a usable one exists.
 */
const SOURCES = ['encounters', 'animals', 'charges'] as const;

/** Rebuilds clients that are gone while encounters, animals or charges still name them; gives how many. */
export async function backfillMissingClients(): Promise<number> {
  const database = getDatabase();
  const missing = await findMissingClients(database);
  // The source tables belong to the scope because `isStillMissing` reads them: Dexie refuses a
  // table that the transaction didn't name. If any step throws, all clients of this run are rolled
  // back together.
  return database.transaction(
    'rw',
    [...SOURCES, 'clients', 'appState', 'auditEvents', 'outbox'],
    (transaction) => rebuildClients(overDexie(transaction), missing),
  );
}

async function rebuildClients(
  transaction: UpgradeTransaction,
  missing: ReadonlyMap<string, readonly ClientReference[]>,
): Promise<number> {
  const now = new Date().toISOString();
  const repaired: (ClientOrigin & { clientId: string; clientName: string })[] = [];
  const skippedWithoutName: string[] = [];
  for (const [clientId, references] of missing) {
    if (!(await isStillMissing(transaction, clientId, references))) continue;
    const clientName = chooseBackfillClientName(references);
    if (clientName === '') {
      skippedWithoutName.push(clientId);
      continue;
    }
    const origin = describeOrigin(references);
    await saveRebuiltClient(transaction, clientId, clientName, origin, now);
    repaired.push({ clientId, clientName, ...origin });
  }
  // Written on each run, also when nothing was missing. Skipped clients are listed in the marker
  // but don't count in the result.
  await storeMarker(transaction, MISSING_CLIENT_BACKFILL_MARKER, { repaired, skippedWithoutName }, now);
  return repaired.length;
}

/** Since the search, the client may have arrived, or the device may have been cleared for another clinic. */
async function isStillMissing(
  transaction: UpgradeTransaction,
  clientId: string,
  [reference]: readonly ClientReference[],
): Promise<boolean> {
  // One reference stands for all. If its record is gone, the client is left alone, since the rest
  // of the search may be just as outdated.
  const isNamed = reference && (await transaction.table(reference.source).get(reference.sourceId));
  return isNamed !== undefined && (await transaction.table('clients').get(clientId)) === undefined;
}

/** Compares keys alone: where no client is missing, no record is read. */
async function findMissingClients(database: LocalDatabase): Promise<Map<string, ClientReference[]>> {
  // Clients marked as deleted still have a row, so their keys are here and they are not rebuilt.
  const clientIds = await database.clients.toCollection().primaryKeys();
  const references: ClientReference[] = [];
  for (const source of SOURCES) {
    const records = await listRecordsOfOthers(source, clientIds);
    for (const { id, clientId, clientName } of records) {
      references.push({
        clientId: textOr(clientId).trim(),
        clientName: textOr(clientName).trim(),
        source,
        sourceId: textOr(id).trim(),
      });
    }
  }
  // A client whose records all lack a name drops out here and appears neither in the count nor in
  // the marker.
  const usable = references.filter(({ clientName, sourceId }) => clientName !== '' && sourceId !== '');
  // The ids were trimmed above, so ' jose ' in an encounter and 'jose' in a charge end up as one
  // client.
  return groupBy(usable, ({ clientId }) => clientId);
}

/** Those of clients that aren't among `clientIds`. */
async function listRecordsOfOthers(
  source: (typeof SOURCES)[number],
  clientIds: readonly string[],
): Promise<StoredRow<typeof source>[]> {
  // The empty string keeps records without a client from counting as references to a missing one.
  // Both sides are compared trimmed: ' ana ' is not missing when 'ana' exists.
  const existing = new Set(['', ...clientIds.map((id) => id.trim())]);
  const referenced = await listKeysBeside(source, 'clientId', clientIds);
  // The ids that pass keep their surrounding blanks, because the rows are looked up by the value
  // they were stored with.
  const missing = referenced.filter((id) => !existing.has(id.trim()));
  const table = getDatabase().table<StoredRow<typeof source>, string>(source);
  return listRowsOfAny(table, 'clientId', missing);
}

async function saveRebuiltClient(
  transaction: UpgradeTransaction,
  clientId: string,
  clientName: string,
  origin: ClientOrigin,
  now: string,
): Promise<void> {
  const client = rebuildClient(clientId, clientName, origin, now);
  await transaction.table('clients').put(client);
  // The id depends on the client alone, so a client that is lost and rebuilt again keeps its first
  // event.
  await ensureRepairAuditEvent(transaction, {
    id: `repair-missing-client-reference-client-${clientId}`,
    entityName: 'client',
    entityId: clientId,
    eventType: 'client_missing_reference_backfilled',
    payload: {
      clientId,
      clientName,
      ...origin,
      reason:
        'Client aggregate was absent while operational records referenced the same clientId/clientName.',
    },
    occurredAt: now,
    origin: 'system',
    module: 'clients',
    aggregateId: clientId,
    outcome: 'success',
  });
  // The clinic's server may have the real client: this one must not replace it.
  if (isLinkedToServer()) return;
  // The idempotency key carries updatedAt and so differs for each rebuilt version, while the
  // dedupe key is the same for every upsert of this client.
  await queueRepairedRecord(transaction, now, {
    id: `repair-missing-client-reference-clients-${clientId}`,
    aggregateType: 'clients',
    aggregateId: clientId,
    payload: {
      id: clientId,
      entityName: 'clients',
      aggregateId: clientId,
      updatedAt: client.updatedAt,
      record: client,
    },
    idempotencyKey: `clients:${clientId}:upsert:${client.updatedAt}:missing-client-reference-repair`,
    dedupeKey: `clients:${clientId}:upsert`,
    correlationId: `repair-missing-client-reference:${clientId}`,
  });
}
