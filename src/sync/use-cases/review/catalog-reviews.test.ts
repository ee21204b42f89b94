/*
 * Tests how refused catalog records are listed for review and sent again, on a newly opened device
 * for each test. `refuse` writes the sync record that puts an entity up for review, and the tests
 * then go through `CatalogReviews` with the real `CatalogRequeue` and audit service behind it. The
 * request for a sync is a mock; other effects are read back from the stores.
 */
import { aProduct } from '@tests/support/records.ts';
import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AuditService } from '@/audit/use-cases/audit-service.ts';
import { CatalogRequeue } from './catalog-requeue.ts';
import { CatalogReviews } from './catalog-reviews.ts';

let device: SyncingDevice;
let reviews: CatalogReviews;
const requestManualSync = vi.fn(async () => {});

beforeEach(async () => {
  device = await openSyncingDevice();
  const { syncRecords, audit } = device.stores;
  reviews = new CatalogReviews({
    syncRecords,
    catalog: new CatalogRequeue(device),
    audit: new AuditService(audit),
    requestManualSync,
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Needs no stored record of that id, which is how the tests get a refusal of something gone.
 * Revision 4 is what the requeued event must later name as its base.
 */
async function refuse(entityName: string, entityId: string): Promise<void> {
  await device.stores.syncRecords.save({
    id: `${entityName}:${entityId}`,
    entityName,
    entityId,
    syncStatus: 'dead_letter',
    updatedAt: TEST_NOW,
    remoteRevision: '4',
  });
}

it('shows refused catalog records as they stand on this device', async () => {
  // The blank category must show as a dash, and 1234.5 as `R$ 1234,50`, with two decimals and no
  // thousands separator.
  const product = aProduct({
    id: 'flunixin',
    code: 'P-1',
    salePrice: 1234.5,
    category: ' ',
    syncStatus: 'pending_update',
  });
  await device.stores.products.upsert(product);
  await refuse('product', 'flunixin');
  await refuse('exams', 'gone');
  // Clients aren't in the catalog, so two of the three refusals are listed.
  await refuse('clients', 'ana');

  const listed = await reviews.listCatalogConflictReviews();
  expect(listed).toHaveLength(2);
  expect(listed.find(({ entityId }) => entityId === 'flunixin')).toMatchObject({
    entityName: 'products',
    title: 'Flunixin',
    subtitle: 'P-1',
    summaryLines: [
      'Categoria: —',
      'Preço de venda: R$ 1234,50',
      'Status local: Ativo · Sincronização: Atualização pendente',
    ],
  });
  expect(listed.find(({ entityId }) => entityId === 'gone')).toMatchObject({
    title: 'Exame sem identificação amigável',
    localExists: false,
  });
});

it('sends the local version again, on top of the revision that the server has', async () => {
  // `deletedAt` makes the requeued operation a delete, hence `sync.product.delete` and
  // `pending_delete` below.
  await device.stores.products.upsert(aProduct({ id: 'flunixin', deletedAt: TEST_NOW }));
  await refuse('product', 'flunixin');
  const [review] = await reviews.listCatalogConflictReviews();
  if (!review) throw new Error('Nothing to review.');

  await reviews.requeueCatalogLocalVersion(review, 'user_vet');
  expect(await device.stores.outbox.listPending()).toMatchObject([
    { type: 'sync.product.delete', aggregateType: 'products', baseRevision: '4' },
  ]);
  expect(await device.stores.products.getById('flunixin')).toMatchObject({ syncStatus: 'pending_delete' });
  // Requeuing turned the sync record back to waiting, which takes it off the list.
  expect(await reviews.listCatalogConflictReviews()).toEqual([]);
  expect(await device.stores.audit.list()).toMatchObject([{ actorId: 'user_vet', outcome: 'success' }]);
  expect(requestManualSync).toHaveBeenCalledWith('incremental', 'manual-conflict-products');
});

it('says that there is nothing left to send', async () => {
  // No service is stored under this id, so there is no record to queue and the call must reject
  // instead of reporting success.
  await refuse('services', 'gone');
  const [review] = await reviews.listCatalogConflictReviews();
  if (!review) throw new Error('Nothing to review.');

  await expect(reviews.requeueCatalogLocalVersion(review, 'user_vet')).rejects.toThrow(
    'Serviço local não encontrado para reenvio.',
  );
});
