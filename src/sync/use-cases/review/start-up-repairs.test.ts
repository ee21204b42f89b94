/*
 * Runs the two start-up repairs against a test clinic's stores, with a real outbox service and
 * catalog requeue. Each test saves refused sync records and queued changes, runs one repair, and
 * compares its counts with the statuses and changes that remain.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aProduct } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { transactionOver } from '@/store/transactions.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import { OutboxService } from '../outbox/outbox-service.ts';
import { CatalogRequeue } from './catalog-requeue.ts';
import { StartUpRepairs } from './start-up-repairs.ts';

let stores: ClinicContainer;
let outbox: OutboxService;
let repairs: StartUpRepairs;

beforeEach(async () => {
  stubStringStorage();
  stores = await openTestClinic();
  outbox = new OutboxService(stores.outbox);
  repairs = new StartUpRepairs({
    stores,
    catalog: new CatalogRequeue({
      stores,
      outbox,
      transactionOver,
    }),
  });
});

afterEach(() => vi.unstubAllGlobals());

async function refuse(
  entityName: string,
  entityId: string,
  syncStatus: SyncRecord['syncStatus'] = 'conflict',
) {
  const id = `${entityName}:${entityId}`;
  await stores.syncRecords.save({
    id,
    entityName,
    entityId,
    syncStatus,
    updatedAt: TEST_NOW,
    remoteRevision: '4',
  });
}

/**
 * Gives both status fields, as a repair has to move them together.
 */
async function statusOf(entityName: string, entityId: string) {
  const record = await stores.syncRecords.getByEntity(entityName, entityId);
  return [record?.syncStatus, record?.status];
}

it('gives up the conflicts and changes of services that are gone', async () => {
  // Marked as deleted, yet still in the store. The repair counts such a service as present, so its
  // conflict and its change must survive.
  const kept = { id: 'kept', deletedAt: TEST_NOW, updatedAt: TEST_NOW };
  await stores.serviceRecords.upsert({
    ...kept,
    schemaVersion: 1,
    name: 'Consulta',
    code: 'SRV-001',
    category: '',
    salePrice: 100,
    workflowGrid: 'default',
    status: 'ATIVO',
    notes: '',
    syncStatus: 'synced',
    createdAt: TEST_NOW,
  });
  // The capital and the trailing space check that names are normalized before they are compared
  // with the service names.
  await refuse('Services ', 'gone');
  await refuse('services', 'kept');
  await outbox.enqueue('sync.servicerecords.update', { id: 'gone' });
  const remaining = await outbox.enqueue('sync.service.update', { id: 'kept' });

  expect(await repairs.reconcileLegacyServiceConflicts()).toEqual({
    syncRecordsFixed: 1,
    orphanOutboxPurged: 1,
  });
  expect(await statusOf('Services ', 'gone')).toEqual(['synced', 'synced']);
  expect(await statusOf('services', 'kept')).toEqual(['conflict', 'conflict']);
  expect(await stores.outbox.listAll()).toEqual([remaining]);
});

it('sends refused catalog records again', async () => {
  const product = aProduct({ deletedAt: TEST_NOW, syncStatus: 'sync_error' });
  await stores.products.upsert(product);
  await refuse('products', product.id, 'dead_letter');
  // A second refused sync record for the same product, under the singular name. The count of 1
  // below shows that the product is queued only once.
  await refuse('product', product.id);
  // No such exam is stored, so there is nothing to send and its conflict stays.
  await refuse('exams', 'gone');

  expect(await repairs.reconcileCatalogConflictsByLastWriter()).toEqual({ reEnqueued: 1 });
  // The product has a deletedAt, so a delete is queued instead of an update. Its base revision 4
  // is the remoteRevision that refuse saved.
  expect(await stores.outbox.listAll()).toMatchObject([
    { type: 'sync.product.delete', dedupeKey: `products:${product.id}:delete`, baseRevision: '4' },
  ]);
  expect(await stores.products.getById(product.id)).toEqual({ ...product, syncStatus: 'pending_delete' });
  expect(await statusOf('products', product.id)).toEqual(['pending', 'pending']);
  expect(await statusOf('exams', 'gone')).toEqual(['conflict', 'conflict']);
});
