import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import {
  type LotQuantities,
  mergeProducts,
  quantitiesByLot,
  withKnownAddress,
} from '@/catalog/model/shared-stock.ts';
import { randomId } from '@/lib/ids.ts';
import type { PlainObject } from '@/lib/values.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import { justAfter } from '@/sync/model/edit-time.ts';
import { NO_REVISION } from '@/sync/model/merge-rules.ts';
import type { FollowUpWriter, OutboxItemStatus } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import { listWaitingChanges } from '../outbox/record-queue.ts';
import { dateEdits } from './product-edits.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { markSyncedIn } from './table-records.ts';

/** Whatever of these is in the queue goes out with the product as it then stands. */
const WAITING: readonly OutboxItemStatus[] = ['pending', 'failed', 'parked', 'processing'];
/** While no reply comes, each attempt adds one; the server can only hold one of the latest. */
const MAX_SENT_VERSIONS = 100;

/**
 * The server takes a product only from a device that knows its latest version; a refused device adds its own changes
 * to that version and sends again. So everybody's sales count, lot by lot.
 */
export function syncedProducts(
  usual: SyncedEntity,
  { products, syncRecords, outbox: queue }: Stores,
  outbox: FollowUpWriter,
): SyncedEntity {
  async function storeVersion(record: PlainObject): Promise<void> {
    const version = versionOfServer(record);
    const known = (await products.getById(version.id))?.assets ?? [];
    const assets = version.assets.map((asset) => withKnownAddress(asset, known));
    if (assets.every((asset, place) => asset === version.assets[place])) return products.putVersion(version);
    // At the same time the server would take it for a repetition.
    const completed = { ...version, assets, updatedAt: justAfter(version) };
    await products.putVersion(completed, { version, sent: {} });
    await outbox.enqueueFollowUp(buildRecordUpsert('products', completed));
  }

  return {
    ...usual,
    tables: ['products', 'syncRecords'],
    markSynced: markSyncedIn(products),
    storePulled: async (records) => void (await Promise.all(records.map(storeVersion))),
    storeServerVersion: storeVersion,

    /** Whatever was queued: the product as it now stands, with a mark by which its changes are known again. */
    async prepare(waiting) {
      const product = await products.getById(waiting.aggregateId);
      const atServer = await products.readAtServer(waiting.aggregateId);
      if (!product) return waiting;
      // Refused once and sent again after others' sales had arrived, the old product would replace them.
      if (!atServer) return { ...waiting, baseRevision: NO_REVISION };
      const mark = randomId();
      const sent = [...Object.entries(atServer.sent), [mark, quantitiesByLot(product.batches)] as const];
      await products.putVersion(product, { ...atServer, sent: latestOf(sent) });
      const stockMarks = { ...product.stockMarks, [getOrCreateDeviceId()]: mark };
      const known = await syncRecords.getByEntity('products', product.id);
      return {
        ...waiting,
        eventType: product.deletedAt ? 'delete' : 'upsert',
        payload: { ...waiting.payload, record: { ...product, stockMarks } },
        baseRevision: known?.remoteRevision ?? NO_REVISION,
        // Under the key of an earlier attempt the server would answer as then, and store nothing.
        idempotencyKey: `products:${product.id}:${mark}`,
      };
    },

    async noteAccepted({ aggregateId, payload }) {
      const product = await products.getById(aggregateId);
      if (!product || !(await products.readAtServer(aggregateId))) return;
      const version = normalizeProduct(payload.record);
      const { stockMarks = {} } = version;
      await products.putVersion({ ...product, stockMarks }, { version, sent: {} });
    },

    async join(record) {
      const servers = versionOfServer(record);
      const own = await products.getById(servers.id);
      if (!own) return products.putVersion(servers);
      // Of what an earlier program changed, the later version stands whole.
      const earlier = own.updatedAt > servers.updatedAt ? servers : own;
      const atServer = (await products.readAtServer(servers.id)) ?? { version: earlier, sent: {} };
      const dated = dateEdits(servers, atServer.version, 'another-device');
      const ownDated = dateEdits(own, atServer.version, getOrCreateDeviceId());
      const merged = mergeProducts(ownDated, dated, atServer, getOrCreateDeviceId());
      if (merged === dated) return products.putVersion(servers);
      const waiting = { ...merged, syncStatus: 'pending_update' };
      await products.putVersion(waiting, { version: servers, sent: {} });
      const changes = await listWaitingChanges(queue, 'products', servers.id);
      const isWaiting = changes.some(({ status }) => WAITING.includes(status));
      if (!isWaiting) await outbox.enqueue(buildRecordUpsert('products', waiting));
    },
  };
}

function latestOf(sent: readonly (readonly [string, LotQuantities])[]): Record<string, LotQuantities> {
  return Object.fromEntries(sent.slice(-MAX_SENT_VERSIONS));
}

function versionOfServer(record: PlainObject): Product {
  return { ...normalizeProduct(record), syncStatus: 'synced' };
}
