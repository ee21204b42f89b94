import { getStoredTenantId, hasLocalDeviceKey } from '@/platform/device-values.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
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

/** Rebuilds clients that are gone while encounters, animals or charges still name them. */
export async function backfillMissingClients(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  const repaired: (ClientOrigin & { clientId: string; clientName: string })[] = [];
  const skippedWithoutName: string[] = [];
  for (const [clientId, references] of await findMissingClients(transaction)) {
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
}

/** Compares keys alone, so that an opening with nothing to repair reads no record. */
async function findMissingClients(transaction: UpgradeTransaction): Promise<Map<string, ClientReference[]>> {
  const clientIds = await transaction.table('clients').primaryKeys();
  const existing = new Set(clientIds.map((id) => textOr(id).trim()));
  existing.add('');
  const missing = new Map<string, ClientReference[]>();
  for (const source of ['encounters', 'animals', 'charges'] as const) {
    const table = transaction.table(source);
    const referenced = await table.uniqueKeysBeside('clientId', clientIds);
    const unknownIds = referenced.filter((id) => !existing.has(id.trim()));
    for (const record of await table.whereAnyOf('clientId', unknownIds)) {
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
  // The clinic's server may have the real client, which this device just hasn't received yet.
  if (hasLocalDeviceKey() || getStoredTenantId() !== null) return;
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
