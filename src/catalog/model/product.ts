/*
 * Rebuilds a complete product from whatever a record holds, group by group: missing or malformed
 * values get defaults, and fields that aren't named here are dropped. Some groups feed others, so
 * identity, medicine, units and prices are read before the sale units, assets and lot policy that
 * depend on them. Stock is reconciled with the lots at the very end. The result must survive
 * another reading unchanged, since products are read again and again.
 */
import { withIds } from '@/lib/ids.ts';
import {
  convertedNumberOr,
  listOf,
  numberOr,
  oneOfOr,
  presentFields,
  textOr,
  textOrAbsent,
} from '@/lib/stored-values.ts';
import { isPlainObject, type PlainObject, type Stored, storedFields } from '@/lib/values.ts';
import { ensureLegacyBaselineBatch, normalizeProductBatch } from './batches.ts';
import { resolveLotPolicy } from './lot-policy.ts';
import {
  DEFAULT_COVERAGE_DAYS,
  DEFAULT_LEAD_TIME_DAYS,
  DEFAULT_MARKUP_PERCENT,
  PRODUCT_SCHEMA_VERSION,
} from './new-product.ts';
import { normalizePosology } from './posology.ts';
import { normalizeCommercialAlias, normalizeEanAlias, normalizeProductPackaging } from './product-aliases.ts';
import { normalizeProductAssets } from './product-assets.ts';
import type { Product } from './product-record.ts';
import { EQUIVALENCE_POLICIES } from './product-vocabulary.ts';
import { nonNegativeDecimal4Or, positiveIntOrUndefined, positiveOrZero } from './quantity.ts';
import { normalizeSaleUnits } from './sale-units.ts';

/** A complete product from a stored, pulled or edited record of any age. */
export function normalizeProduct(value: unknown): Product {
  // Null reads as a record without fields and gives a product of defaults with an empty id.
  const stored = storedFields<Product>(value);
  // Taken once, so that a record with neither time gets the same value for both. Lots, assets and
  // aliases are handed these times too, instead of reading the clock themselves.
  const now = new Date().toISOString();
  const times = {
    createdAt: textOrAbsent(stored.createdAt) || now,
    updatedAt: textOrAbsent(stored.updatedAt) || now,
  };
  // These four are kept in constants because they are used twice: spread into the product, and
  // passed on with their defaults filled in. A record without sale units can thus get one from its
  // unit and price.
  const identity = readIdentity(stored, times.createdAt, times.updatedAt);
  const medicine = readMedicine(stored);
  const units = readUnits(stored);
  const prices = readPrices(stored);
  // Named fields before spread ones: the other way round, building so large a record takes many times as long,
  // and the catalog reads every product each time one of them changes.
  const product: Product = {
    saleUnits: normalizeSaleUnits(stored.saleUnits, { ...identity, ...units, ...prices, ...times }),
    stockQuantity: numberOr(stored.stockQuantity, 0),
    minimumStock: numberOr(stored.minimumStock, 0),
    reorderPoint: numberOr(stored.reorderPoint, 0),
    batches: listOf(stored.batches, (batch) => normalizeProductBatch(batch, times.updatedAt)),
    assets: normalizeProductAssets(stored.assets, identity.id, times.updatedAt),
    status: stored.status === 'INATIVO' ? 'INATIVO' : 'ATIVO',
    xmlComplement: textOr(stored.xmlComplement),
    notes: textOr(stored.notes),
    syncStatus: textOr(stored.syncStatus, 'synced'),
    ...identity,
    ...medicine,
    ...units,
    ...readProcurement(stored),
    ...readLotPolicy(stored, medicine),
    ...prices,
    ...times,
    ...presentFields({
      deletedAt: textOrAbsent(stored.deletedAt),
      stockMarks: isPlainObject(stored.stockMarks) ? readMarks(stored.stockMarks) : undefined,
      fieldHlc: isPlainObject(stored.fieldHlc) ? readMarks(stored.fieldHlc) : undefined,
    }),
  };
  // Comes last because it works on the finished lots and stock. A recorded stock of 10 with lots
  // of 7 gains a lot for the missing 3; with lots of 12, the lots win and the stock reads 12.
  return ensureLegacyBaselineBatch(product, times.updatedAt, 'normalize');
}

/**
 * Serves both maps of marks, although only `stockMarks` is keyed by device; the keys of `fieldHlc`
 * are parts of the product. Keys are kept as they stand, and only the values are made text.
 */
function readMarks(marks: PlainObject): Record<string, string> {
  return Object.fromEntries(Object.entries(marks).map(([deviceId, mark]) => [deviceId, textOr(mark)]));
}

/**
 * Entries that identify nothing are left out: a barcode alias needs its code, and a commercial
 * alias a name, a GTIN or the supplier's item code. Filtering has to come before `withIds`: an id
 * alone is enough to keep a packaging, so empty ones would stay if they were given ids first.
 */
function readIdentity(stored: Stored<Product>, createdAt: string, updatedAt: string) {
  const id = textOr(stored.id);
  const name = textOr(stored.name);
  // A product that names no other stands for itself: the canonical name and id fall back to its
  // own.
  return {
    id,
    schemaVersion: convertedNumberOr(stored.schemaVersion, PRODUCT_SCHEMA_VERSION),
    name,
    code: textOr(stored.code),
    category: textOr(stored.category),
    manufacturer: textOr(stored.manufacturer),
    canonicalName: textOr(stored.canonicalName, name),
    canonicalProductId: textOr(stored.canonicalProductId, id),
    equivalencePolicy: oneOfOr(EQUIVALENCE_POLICIES, stored.equivalencePolicy, 'NAO_APLICAVEL'),
    ean: textOr(stored.ean),
    eanAliases: listOf(stored.eanAliases, (alias) => normalizeEanAlias(alias, createdAt)).filter(
      (alias) => alias.code,
    ),
    commercialAliases: withIds(
      listOf(stored.commercialAliases, (alias) => normalizeCommercialAlias(alias, updatedAt)).filter(
        (alias) => alias.name || alias.gtin || alias.supplierItemCode,
      ),
      'alias',
    ),
    packagings: withIds(
      listOf(stored.packagings, (packaging) => normalizeProductPackaging(packaging, updatedAt)).filter(
        (packaging) => packaging.id || packaging.gtin || packaging.description,
      ),
      'packaging',
    ),
  };
}

/**
 * The lot policy goes by `controlado` and `validityMonths` as read here, not as stored: a missing
 * shelf life is 0 months and asks for no tracing.
 */
function readMedicine(stored: Stored<Product>) {
  return {
    ncm: textOr(stored.ncm),
    cest: textOr(stored.cest),
    cfop: textOr(stored.cfop),
    anvisa: textOr(stored.anvisa),
    principioAtivo: textOr(stored.principioAtivo),
    concentracao: textOr(stored.concentracao),
    formaFarmaceutica: textOr(stored.formaFarmaceutica),
    viaAdministracao: textOr(stored.viaAdministracao),
    classeTerapeutica: textOr(stored.classeTerapeutica),
    tarja: textOr(stored.tarja),
    controlado: Boolean(stored.controlado),
    requiresPrescription: Boolean(stored.requiresPrescription),
    // Records from before the field are those of a horse practice.
    especie: textOr(stored.especie, 'Equino'),
    posologies: withIds(listOf(stored.posologies, normalizePosology), 'poso'),
    validityMonths: numberOr(stored.validityMonths, 0),
    storageConditions: textOr(stored.storageConditions),
  };
}

function readUnits(stored: Stored<Product>) {
  // With `||`, an empty text counts as missing too. The other two units follow this one: a record
  // that has only "ML" is also bought and stocked in ML.
  const unit = textOr(stored.unit) || 'UN';
  // The factor can't come out as 0: a missing or zero one reads as 1, one stock unit to each
  // purchase unit.
  return {
    unit,
    purchaseUnit: textOr(stored.purchaseUnit) || unit,
    stockUnit: textOr(stored.stockUnit) || unit,
    conversionFactor: positiveOrZero(stored.conversionFactor) || 1,
    allowsFraction: Boolean(stored.allowsFraction),
  };
}

/**
 * Without a safety stock of its own, a product takes its minimum stock: a minimum of 4 gives a
 * safety stock of 4. Lead time and coverage must be positive whole numbers, so a stored 0 gives
 * way to the default, 7 and 30 days.
 */
function readProcurement(stored: Stored<Product>) {
  return {
    supplierId: textOr(stored.supplierId),
    supplierName: textOr(stored.supplierName),
    leadTimeDays: positiveIntOrUndefined(stored.leadTimeDays) ?? DEFAULT_LEAD_TIME_DAYS,
    safetyStockQuantity: nonNegativeDecimal4Or(
      stored.safetyStockQuantity,
      nonNegativeDecimal4Or(stored.minimumStock),
    ),
    targetCoverageDays: positiveIntOrUndefined(stored.targetCoverageDays) ?? DEFAULT_COVERAGE_DAYS,
    minimumPurchaseQuantity: nonNegativeDecimal4Or(stored.minimumPurchaseQuantity),
    purchaseMultiple: nonNegativeDecimal4Or(stored.purchaseMultiple),
    autoReplenishmentEnabled: Boolean(stored.autoReplenishmentEnabled),
    procurementNotes: textOr(stored.procurementNotes),
  };
}

/** A record that doesn't say whether it needs lots and dates does if it is controlled or has a shelf life. */
function readLotPolicy(stored: Stored<Product>, medicine: Pick<Product, 'controlado' | 'validityMonths'>) {
  // Either reason is enough: a shelf life of 12 months asks for tracing even if the product isn't
  // controlled.
  const needsTracing = medicine.controlado || medicine.validityMonths > 0;
  const { requiresLot, requiresExpirationDate } = stored;
  // The two answers below the spread replace whatever `resolveLotPolicy` says about the same
  // fields. Only a real boolean counts as an answer, so a stored false holds even for a controlled
  // product, while the text "false" is passed over.
  return {
    ...resolveLotPolicy(stored),
    requiresLot: typeof requiresLot === 'boolean' ? requiresLot : needsTracing,
    requiresExpirationDate:
      typeof requiresExpirationDate === 'boolean' ? requiresExpirationDate : needsTracing,
  };
}

function readPrices(stored: Stored<Product>) {
  // Read first because the average and last cost fall back to it: a record with only a real cost
  // of 12.5 gets 12.5 for all three. The base cost doesn't follow and reads 0, and a missing sale
  // price is 0 too, not worked out from cost and markup.
  const realCost = numberOr(stored.realCost, 0);
  return {
    baseCost: numberOr(stored.baseCost, 0),
    realCost,
    avgCost: numberOr(stored.avgCost, realCost),
    lastCost: numberOr(stored.lastCost, realCost),
    markupPercent: numberOr(stored.markupPercent, DEFAULT_MARKUP_PERCENT),
    salePrice: numberOr(stored.salePrice, 0),
  };
}
