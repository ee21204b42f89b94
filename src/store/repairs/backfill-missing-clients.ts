import { isLinkedToServer } from '@/platform/device-values.ts';
import { getDatabase, type LocalDatabase } from '../database.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTable, UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { MISSING_CLIENT_BACKFILL_MARKER, storeMarker } from './markers.ts';
import {
  type ClientOrigin,
  type ClientReference,
  chooseBackfillClientName,
  describeOrigin,
  rebuildClient,
} from './missing-client.ts';
import { queueRepairedRecord } from './repaired-record.ts';

/** Rebuilds clients that are gone while encounters, animals or charges still name them; gives how many. */
export async function backfillMissingClients(): Promise<number> {
  const database = getDatabase();
  const missing = await findMissingClients(database);
  return database.transaction('rw', ['clients', 'appState', 'auditEvents', 'outbox'], (transaction) =>
    rebuildClients(overDexie(transaction), missing),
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
    // Saved or received since the search.
    if ((await transaction.table('clients').get(clientId)) !== undefined) continue;
    const clientName = chooseBackfillClientName(references);
    if (clientName === '') {
      skippedWithoutName.push(clientId);
      continue;
    }
    const origin = describeOrigin(references);
    await saveRebuiltClient(transaction, clientId, clientName, origin, now);
    repaired.push({ clientId, clientName, ...origin });
  }
  await storeMarker(transaction, MISSING_CLIENT_BACKFILL_MARKER, { repaired, skippedWithoutName }, now);
  return repaired.length;
}

/** Compares keys alone: where no client is missing, no record is read. */
async function findMissingClients(database: LocalDatabase): Promise<Map<string, ClientReference[]>> {
  const clientIds = await database.clients.toCollection().primaryKeys();
  const missing = new Map<string, ClientReference[]>();
  for (const source of ['encounters', 'animals', 'charges'] as const) {
    // A transaction for each table: whoever saves meanwhile waits for one of them at most.
    const records = await database.transaction('r', [source], (transaction) =>
      listRecordsOfOthers(overDexie(transaction).table(source), clientIds),
    );
    for (const record of records) {
      const clientId = textOr(record.clientId).trim();
      const reference = {
        clientName: textOr(record.clientName).trim(),
        source,
        sourceId: textOr(record.id).trim(),
      };
      if (reference.clientName === '' || reference.sourceId === '') continue;
      missing.set(clientId, [...(missing.get(clientId) ?? []), reference]);
    }
  }
  return missing;
}

type Source = ClientReference['source'];

/** Those of clients that aren't among `clientIds`. */
async function listRecordsOfOthers(
  table: UpgradeTable<Source>,
  clientIds: readonly string[],
): Promise<StoredRow<Source>[]> {
  const existing = new Set(['', ...clientIds.map((id) => id.trim())]);
  const referenced = await table.uniqueKeysBeside('clientId', clientIds);
  return table.whereAnyOf(
    'clientId',
    referenced.filter((id) => !existing.has(id.trim())),
  );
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
