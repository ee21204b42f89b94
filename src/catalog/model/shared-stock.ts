import { presentFields } from '@/lib/stored-values.ts';
import { justAfter } from '@/sync/model/edit-time.ts';
import { listChangedParts, mergeVersions, type RecordParts } from '@/sync/model/record-parts.ts';
import { latestStamp } from '@/sync/model/version-stamps.ts';
import { normalizeProductBatch } from './batches.ts';
import { resolveBatchLocationId } from './locations.ts';
import { hasAssetRemoteUrl } from './product-assets.ts';
import type { Product, ProductAsset } from './product-record.ts';
import { roundQuantity, sumQuantities } from './quantity.ts';
import type { ProductBatch } from './stock-types.ts';

/*
 * Two vets sell from one stock without a network: what counts are their changes, not their figures. Whoever learns
 * of the other's version adds the own changes to it.
 */

/** How much lies in each lot at each place. One that is missing holds nothing. */
export type LotQuantities = Readonly<Record<string, number>>;

/** While this device has changed a product: what the server has, or may have, of it. */
export interface ProductAtServer {
  /** The version that was changed here. */
  version: Product;
  /** The lots of each version sent since, by its mark: the reply to one that arrived may have been lost. */
  sent: Readonly<Record<string, LotQuantities>>;
}

const QUANTITIES_OF_LOT = ['quantity', 'quantityInitial', 'reservedQuantity', 'updatedAt'];

/**
 * The server's product with what this device did and it lacks. Gives the server's product itself when it lacks
 * nothing.
 */
export function mergeProducts(
  own: Product,
  servers: Product,
  { version, sent }: ProductAtServer,
  deviceId: string,
): Product {
  const contained = sent[servers.stockMarks?.[deviceId] ?? ''] ?? quantitiesByLot(version.batches);
  const changes = listStockChanges(contained, quantitiesByLot(own.batches));
  const edited = chooseEdited(own, servers, version);
  const assets = edited.assets.map((asset) => withKnownAddress(asset, [...servers.assets, ...own.assets]));
  const lots = servers.batches.map((lot) => withOwnCorrections(lot, [own, version, servers]));
  const hasNews =
    edited !== servers ||
    changes.length > 0 ||
    assets.some((asset, place) => asset !== servers.assets[place]) ||
    lots.some((lot, place) => lot !== servers.batches[place]);
  if (!hasNews) return servers;
  const batches = addStockChanges(lots, changes, [own, version, servers]).map((lot) =>
    withOwnTime(lot, own, version),
  );
  const { stockMarks: _outdated, ...fields } = edited;
  return {
    ...fields,
    assets,
    batches,
    stockQuantity: sumQuantities(batches.map(({ quantity }) => quantity)),
    updatedAt: justAfter(laterOf(own, servers)),
    ...presentFields({ stockMarks: servers.stockMarks }),
  };
}

export function quantitiesByLot(lots: readonly ProductBatch[]): LotQuantities {
  const quantities: Record<string, number> = {};
  for (const lot of lots) {
    const key = keyOf(lot);
    quantities[key] = roundQuantity((quantities[key] ?? 0) + lot.quantity);
  }
  return quantities;
}

/** Where the server keeps the same picture: somebody may have edited the product as it was before the upload. */
export function withKnownAddress(asset: ProductAsset, known: readonly ProductAsset[]): ProductAsset {
  if (hasAssetRemoteUrl(asset)) return asset;
  const uploaded = known.find((other) => other.id === asset.id && hasAssetRemoteUrl(other));
  if (!uploaded) return asset;
  const { storageKey, syncStatus, updatedAt } = uploaded;
  return { ...asset, ...presentFields({ remoteUrl: uploaded.remoteUrl }), storageKey, syncStatus, updatedAt };
}

/** Prices and costs follow from each other. */
export const PRODUCT_PARTS: RecordParts = {
  entries: ['saleUnits', 'assets', 'eanAliases', 'commercialAliases', 'packagings', 'posologies'],
  texts: [],
  joinedTexts: ['notes', 'procurementNotes', 'storageConditions'],
  together: [
    ['salePrice', 'markupPercent'],
    ['baseCost', 'realCost', 'avgCost', 'lastCost'],
    ['unit', 'purchaseUnit', 'stockUnit', 'conversionFactor'],
  ],
};

/** What somebody edited. Selling a product is no edit, nor is an upload, which only tells where a picture lies. */
export function listEditedParts(before: Product, after: Product): string[] {
  const [earlier, later] = [before, after].map((product) => {
    const { batches: _lots, stockQuantity: _sum, stockMarks: _marks, ...edited } = toParts(product);
    const assets = Object.entries(edited.assets).map(([id, { kind, isPrimary, sortOrder }]) => [
      id,
      { kind, isPrimary, sortOrder },
    ]);
    return { ...edited, assets: Object.fromEntries(assets) };
  });
  return listChangedParts(earlier ?? {}, later ?? {}, PRODUCT_PARTS);
}

/** A sale never brings back an old price: each part is as it was last edited. */
function chooseEdited(own: Product, servers: Product, version: Product): Product {
  const isEdited = listEditedParts(version, own).length > 0;
  const merged = isEdited ? mergeEdits(own, servers) : servers;
  const [deleted] = [own, servers].filter(({ deletedAt }) => deletedAt);
  const [living] = [own, servers].filter(({ deletedAt }) => !deletedAt);
  if (!deleted || !living) return merged;
  // Whoever deleted the product knew neither of this edit nor of these goods.
  const isBack =
    living.stockQuantity > version.stockQuantity ||
    latestEdit(living) > (deleted.fieldHlc?.['deletedAt'] ?? '');
  if (isBack !== Boolean(merged.deletedAt)) return merged;
  const { deletedAt: _outdated, ...kept } = merged;
  return { ...kept, ...presentFields({ deletedAt: isBack ? undefined : deleted.deletedAt }) };
}

function latestEdit({ fieldHlc = {} }: Product): string {
  return latestStamp(Object.values(fieldHlc));
}

function mergeEdits(own: Product, servers: Product): Product {
  const { saleUnits, assets, eanAliases, ...merged } = mergeVersions(
    toParts(own),
    toParts(servers),
    PRODUCT_PARTS,
  );
  return {
    ...merged,
    saleUnits: Object.values(saleUnits),
    assets: Object.values(assets),
    eanAliases: Object.values(eanAliases),
  };
}

/**
 * Lists as tables, in which each field of an entry counts for itself: a new name of the product names its usual sale
 * unit as well, and says nothing about the price there.
 */
function toParts({ saleUnits, assets, eanAliases, ...fields }: Product) {
  return {
    ...fields,
    saleUnits: byKey(saleUnits, ({ id }) => id),
    assets: byKey(assets, ({ id }) => id),
    eanAliases: byKey(eanAliases, ({ code }) => code),
  };
}

function byKey<Entry>(
  entries: readonly Entry[],
  keyOfEntry: (entry: Entry) => string,
): Record<string, Entry> {
  return Object.fromEntries(entries.map((entry) => [keyOfEntry(entry), entry]));
}

/**
 * A date or a cost that was corrected here; the quantity stays the server's. Of a lot that several invoices brought, each
 * entry has its own.
 */
function withOwnCorrections(
  lot: ProductBatch,
  [own, version, servers]: readonly [own: Product, version: Product, servers: Product],
): ProductBatch {
  const [mine, before] = findEntries(lot, [own, version]);
  if (!mine || !before) return withCorrections(lot, version, own);
  if (isSameBut(QUANTITIES_OF_LOT, mine, before) || isSameBut(QUANTITIES_OF_LOT, mine, lot)) return lot;
  // Corrected there too, and later: the invoice, or the product's page, tells that cost by now.
  const isOutdated = !isSameBut(QUANTITIES_OF_LOT, lot, before) && laterOf(own, servers) === servers;
  return isOutdated ? lot : { ...mine, quantity: lot.quantity };
}

/**
 * Loaded on the truck, or found, while another device corrected what such goods cost: four of ten bottles went on lying
 * there at R$ 70 in place of 7, and no visit that used one could be closed. On the truck, they expire as the others do.
 */
function withCorrections(lot: ProductBatch, before: Product, corrected: Product): ProductBatch {
  // Counted ones cost what the product did, which an invoice may have told: two that were found stayed at R$ 70 beside it.
  const isCounted = lot.sourceReferenceId === before.id;
  const alike = before.batches.filter(
    ({ sourceReferenceId, unitCost }) =>
      (isCounted || sourceReferenceId === lot.sourceReferenceId) && unitCost === lot.unitCost,
  );
  const origin = alike.find(
    ({ batchNumber, expiryDate }) => batchNumber === lot.batchNumber && expiryDate === lot.expiryDate,
  );
  // Each lot of an invoice has its own cost.
  const known = origin ?? (isCounted ? alike[0] : undefined);
  const [now] = known ? findEntries(known, [corrected]) : [];
  if (!now) return lot;
  const { unitCost } = now;
  const expiryDate = origin ? now.expiryDate : lot.expiryDate;
  const isCorrected = unitCost !== lot.unitCost || expiryDate !== lot.expiryDate;
  return isCorrected ? { ...lot, unitCost, expiryDate } : lot;
}

/**
 * When this device moved the lot, if nobody else has since. A mistyped count is known by that time: without it, ten of
 * thirteen flea tablets lost their lot and their date once the count was put right.
 */
function withOwnTime(lot: ProductBatch, own: Product, version: Product): ProductBatch {
  const [mine, before] = findEntries(lot, [own, version]);
  return mine && before?.updatedAt === lot.updatedAt ? { ...lot, updatedAt: mine.updatedAt } : lot;
}

function findEntries(lot: ProductBatch, products: readonly Product[]): (ProductBatch | undefined)[] {
  return products.map(({ batches }) => batches.find((entry) => isSameEntry(entry, lot)));
}

function isSameEntry(a: ProductBatch, b: ProductBatch): boolean {
  return keyOf(a) === keyOf(b) && a.sourceReferenceId === b.sourceReferenceId;
}

function isSameBut(ignored: readonly string[], a: object, b: object): boolean {
  const [text, other] = [a, b].map((record) => {
    const fields = Object.entries(record).filter(
      ([name, value]) => value !== undefined && !ignored.includes(name),
    );
    return JSON.stringify(fields.sort(([one], [two]) => (one < two ? -1 : 1)));
  });
  return text === other;
}

type StockChange = readonly [key: string, quantity: number];

function listStockChanges(before: LotQuantities, after: LotQuantities): StockChange[] {
  return Object.keys({ ...before, ...after })
    .map((key) => [key, roundQuantity((after[key] ?? 0) - (before[key] ?? 0))] as const)
    .filter(([, quantity]) => quantity !== 0);
}

/** What is left of the changes beside lots that came in. */
function listRest(changes: readonly StockChange[], received: readonly ProductBatch[]): StockChange[] {
  const entered = quantitiesByLot(received);
  return listStockChanges(entered, Object.fromEntries(changes));
}

function addStockChanges(
  lots: readonly ProductBatch[],
  changes: readonly StockChange[],
  [own, before, servers]: readonly [own: Product, before: Product, servers: Product],
): ProductBatch[] {
  const known = [...lots, ...before.batches];
  // Counted to an earlier delivery of the same lot, goods would cost what that one did.
  const received = own.batches
    .filter((lot) => lot.quantity > 0 && !known.some((entry) => isSameEntry(entry, lot)))
    .map((lot) => ({ ...withCorrections(lot, before, servers), reservedQuantity: 0 }));
  let batches = [...lots, ...received];
  for (const [key, quantity] of listRest(changes, received)) {
    if (findLot(batches, key)) {
      batches = addToLots(batches, key, quantity);
    } else {
      // Both may have removed the lot once it was empty, and yet have used the same goods.
      const removed = findLot(own.batches, key) ?? findLot(before.batches, key) ?? lotOf(key, own);
      batches.push({ ...removed, quantity, reservedQuantity: 0 });
    }
  }
  return batches;
}

/**
 * Several can share a number and a place. What was used is taken from those that hold it: a first one that had run out
 * would go below zero beside a full one, whose goods would all count as worth their cost.
 */
function addToLots(lots: readonly ProductBatch[], key: string, quantity: number): ProductBatch[] {
  let rest = quantity;
  const changed = lots.map((lot) => {
    const part = keyOf(lot) === key ? Math.max(rest, Math.min(0, -lot.quantity)) : 0;
    rest = roundQuantity(rest - part);
    return part === 0 ? lot : { ...lot, quantity: roundQuantity(lot.quantity + part) };
  });
  const first = findLot(changed, key);
  return changed.map((lot) =>
    lot === first && rest !== 0 ? { ...lot, quantity: roundQuantity(lot.quantity + rest) } : lot,
  );
}

function findLot(lots: readonly ProductBatch[], key: string): ProductBatch | undefined {
  return lots.find((lot) => keyOf(lot) === key);
}

function keyOf(lot: ProductBatch): string {
  return `${lot.batchNumber}@${resolveBatchLocationId(lot)}`;
}

function lotOf(key: string, { id, updatedAt }: Product): ProductBatch {
  const place = key.lastIndexOf('@');
  const [batchNumber, locationId] = [key.slice(0, place), key.slice(place + 1)];
  return normalizeProductBatch(
    { batchNumber, locationId, source: 'adjustment', sourceReferenceId: id },
    updatedAt,
  );
}

function laterOf(own: Product, servers: Product): Product {
  return own.updatedAt > servers.updatedAt ? own : servers;
}
