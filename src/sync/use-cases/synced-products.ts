import { hasAssetRemoteUrl, normalizeProduct } from '@/catalog/model/product.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { markSyncedIn, recordsOf } from './table-records.ts';

export function syncedProducts(products: Stores['products'], outbox: FollowUpWriter): SyncedEntity {
  const records = recordsOf('products', products, normalizeProduct);
  const merge = async (record: PlainObject): Promise<PlainObject> => {
    const pulled = normalizeProduct(record);
    const own = await products.getById(pulled.id);
    const known = (own?.assets ?? []).filter(hasAssetRemoteUrl);
    const lost = pulled.assets.filter(
      (asset) => !hasAssetRemoteUrl(asset) && known.some(({ id }) => id === asset.id),
    );
    if (lost.length === 0) return record;
    const assets = pulled.assets.map((asset) =>
      lost.includes(asset) ? (known.find(({ id }) => id === asset.id) ?? asset) : asset,
    );
    const updatedAt = new Date(Date.parse(pulled.updatedAt) + 1).toISOString();
    const merged = { ...pulled, assets, updatedAt };
    await outbox.enqueueFollowUp(buildRecordUpsert('products', merged));
    return { ...merged };
  };
  return {
    ...records,
    markSynced: markSyncedIn(products),
    merge,
    storeServerVersion: async (record) => records.storeServerVersion(await merge(record)),
  };
}
