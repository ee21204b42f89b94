/*
 * Takes in products from the server and fills in, from the copy held here, any asset that arrives
 * without its remote URL. A product completed in this way is also queued, so that the server gets
 * the URL back. The rest is left to `recordsOf`, which writes through the `upsert` defined here.
 */
import { hasAssetRemoteUrl, normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/types.ts';
import type { Stores } from '@/store/types.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { markSyncedIn, recordsOf } from './table-records.ts';

export function syncedProducts(products: Stores['products'], outbox: FollowUpWriter): SyncedEntity {
  const store = {
    getById: (id: string) => products.getById(id),
    async upsert(pulled: Product) {
      const known = ((await products.getById(pulled.id))?.assets ?? []).filter(hasAssetRemoteUrl);
      const assets = pulled.assets.map((asset) =>
        hasAssetRemoteUrl(asset) ? asset : (known.find(({ id }) => id === asset.id) ?? asset),
      );
      // Identity is enough: an asset that needed nothing, or that nobody here knows either, stays
      // the same object.
      const isForgotten = assets.some((asset, place) => asset !== pulled.assets[place]);
      if (!isForgotten) return products.upsert(pulled);
      // One millisecond later than the pulled one, so that the completed record counts as newer:
      // 12:00:00.000 becomes 12:00:00.001.
      const updatedAt = new Date(Date.parse(pulled.updatedAt) + 1).toISOString();
      const completed = { ...pulled, assets, updatedAt };
      await products.upsert(completed);
      await outbox.enqueueFollowUp(buildRecordUpsert('products', completed));
    },
  };
  return { ...recordsOf('products', store, normalizeProduct), markSynced: markSyncedIn(products) };
}
