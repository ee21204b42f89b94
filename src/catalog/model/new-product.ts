/*
 * Gives the blank product that a form starts from, with the defaults for markup, delivery time and
 * coverage, and the lot policy taken from `resolveLotPolicy`.
 */
import { resolveLotPolicy } from './lot-policy.ts';
import type { Product } from './product-record.ts';

/**
 * Written into each new product as the version of the form its fields have.
 */
export const PRODUCT_SCHEMA_VERSION = 8;

/**
 * As this is above 0, `changesPrices` is true even for a new product in which nobody touched a
 * price.
 */
export const DEFAULT_MARKUP_PERCENT = 30;
export const DEFAULT_LEAD_TIME_DAYS = 7;
export const DEFAULT_COVERAGE_DAYS = 30;

/** A product that somebody begins to fill in. `normalizeProduct` has other defaults, for old records. */
export function createEmptyProduct(): Product {
  // Read once, so that `createdAt` and `updatedAt` are the same.
  const now = new Date().toISOString();
  // An empty policy resolves to its own defaults: alert at 30 days, critical at 7, removal at 0,
  // and neither lot nor expiry date required. All three units are "UN" with a factor of 1, so one
  // bought is one in stock.
  return {
    id: '',
    schemaVersion: PRODUCT_SCHEMA_VERSION,
    name: '',
    code: '',
    category: '',
    manufacturer: '',
    canonicalName: '',
    canonicalProductId: '',
    equivalencePolicy: 'NAO_APLICAVEL',
    ean: '',
    eanAliases: [],
    commercialAliases: [],
    packagings: [],
    saleUnits: [],
    ncm: '',
    cest: '',
    cfop: '',
    anvisa: '',
    principioAtivo: '',
    concentracao: '',
    formaFarmaceutica: '',
    viaAdministracao: '',
    classeTerapeutica: '',
    tarja: '',
    controlado: false,
    requiresPrescription: false,
    especie: '',
    posologies: [],
    validityMonths: 0,
    storageConditions: '',
    unit: 'UN',
    purchaseUnit: 'UN',
    stockUnit: 'UN',
    conversionFactor: 1,
    allowsFraction: false,
    supplierId: '',
    supplierName: '',
    leadTimeDays: DEFAULT_LEAD_TIME_DAYS,
    safetyStockQuantity: 0,
    targetCoverageDays: DEFAULT_COVERAGE_DAYS,
    minimumPurchaseQuantity: 0,
    purchaseMultiple: 0,
    autoReplenishmentEnabled: false,
    procurementNotes: '',
    ...resolveLotPolicy({}),
    baseCost: 0,
    realCost: 0,
    avgCost: 0,
    lastCost: 0,
    markupPercent: DEFAULT_MARKUP_PERCENT,
    salePrice: 0,
    stockQuantity: 0,
    minimumStock: 0,
    reorderPoint: 0,
    batches: [],
    assets: [],
    status: 'ATIVO',
    xmlComplement: '',
    notes: '',
    syncStatus: 'pending_create',
    createdAt: now,
    updatedAt: now,
  };
}
