import type { PartStamps } from '@/sync/model/version-stamps.ts';
import type { LotPolicy } from './lot-policy.ts';
import type {
  EntrySource,
  EquivalencePolicy,
  ProductAssetKind,
  ProductAssetMimeType,
  ProductAssetRightsStatus,
  ProductAssetSource,
  ProductAssetSyncStatus,
  ProductStatus,
} from './product-vocabulary.ts';
import type { ProductBatch } from './stock-types.ts';

/** One way of selling a product: the bottle, or its millilitres. The price is that of one sale unit. */
export interface SaleUnit {
  id: string;
  code: string;
  displayName: string;
  /** Unit code in capitals: "ML". */
  saleUnit: string;
  /** How many of this unit make one stock unit. */
  conversionFactorToBase: number;
  price: number;
  markupPercent: number;
  minMarkupPercent: number;
  pricingPolicy: 'standard' | 'fractional_premium';
  isDefault: boolean;
  active: boolean;
  createdAt: string;
  updatedAt: string;
}

/** A dose from the literature. The fields are called "MgPerKg" whatever `doseUnit` says. */
export interface Posology {
  id: string;
  /** Empty: for any species. */
  species: string;
  indication: string;
  minMgPerKg: number | null;
  maxMgPerKg: number | null;
  /** Absent: "mg/kg". */
  doseUnit?: string;
  /** A key of the administration routes, or empty. */
  route: string;
  frequency: string;
  duration: string;
  sourceLabel: string;
  sourceUrl: string;
  sourceYear: number | null;
  notes: string;
}

/** An image or document of a product; the content lies in the blob store. */
export interface ProductAsset {
  id: string;
  productId: string;
  kind: ProductAssetKind;
  storageKey: string;
  /** Key of the content on the device that took it. */
  localBlobId?: string;
  /** Address of the uploaded copy. */
  remoteUrl?: string;
  fileNameOriginal: string;
  fileNameStored: string;
  mimeType: ProductAssetMimeType;
  sizeBytes: number;
  width?: number;
  height?: number;
  sha256: string;
  altText?: string;
  source: ProductAssetSource;
  rightsStatus: ProductAssetRightsStatus;
  isPrimary: boolean;
  sortOrder: number;
  createdAt: string;
  updatedAt: string;
  createdBy: string;
  syncStatus: ProductAssetSyncStatus;
}

/** One more barcode under which the product is known. */
export interface ProductEanAlias {
  code: string;
  source: 'manual' | 'xml';
  createdAt: string;
  packagingId?: string;
  /** "GTIN_UNIDADE_BASE" or "GTIN_EMBALAGEM_COMPRA". */
  gtinType?: string;
  packagingDescription?: string;
  packagingUnit?: string;
  baseUnit?: string;
  conversionFactorToBase?: number;
  brand?: string;
  manufacturer?: string;
  supplierId?: string;
  supplierItemCode?: string;
  isOperationallyEquivalent?: boolean;
  auditReason?: string;
}

/** One way in which the product is packed for purchase or sale. */
export interface ProductPackaging {
  id: string;
  description: string;
  packagingUnit: string;
  baseUnit: string;
  conversionFactorToBase: number;
  /** Somebody typed the factor: no invoice tells it. Earlier programs didn't note which of the two it was. */
  isFactorTyped?: boolean;
  gtin: string;
  gtinTributary: string;
  supplierId: string;
  supplierItemCode: string;
  brand: string;
  manufacturer: string;
  isDefaultPurchase: boolean;
  isDefaultSale: boolean;
  active: boolean;
  source: EntrySource;
  createdAt: string;
  updatedAt: string;
}

/** A trade name under which the product is bought. */
export interface ProductCommercialAlias {
  id: string;
  name: string;
  brand: string;
  manufacturer: string;
  supplierId: string;
  supplierItemCode: string;
  gtin: string;
  packagingId: string;
  packagingDescription: string;
  conversionFactorToBase: number;
  sourceDescription: string;
  source: EntrySource;
  active: boolean;
  createdAt: string;
  updatedAt: string;
}

/** A medicine, material or other article that the clinic buys, stocks and sells. */
export interface Product extends LotPolicy {
  id: string;
  schemaVersion: number;
  name: string;
  code: string;
  category: string;
  manufacturer: string;
  canonicalName: string;
  /** The product that stands for this one in reports; its own id, or empty, when none does. */
  canonicalProductId: string;
  equivalencePolicy: EquivalencePolicy;
  ean: string;
  eanAliases: ProductEanAlias[];
  commercialAliases: ProductCommercialAlias[];
  packagings: ProductPackaging[];
  saleUnits: SaleUnit[];

  ncm: string;
  cest: string;
  cfop: string;
  anvisa: string;
  principioAtivo: string;
  concentracao: string;
  formaFarmaceutica: string;
  viaAdministracao: string;
  classeTerapeutica: string;
  tarja: string;
  controlado: boolean;
  requiresPrescription: boolean;
  especie: string;
  posologies: Posology[];
  validityMonths: number;
  storageConditions: string;

  /** The unit of sale, and of `salePrice`. */
  unit: string;
  purchaseUnit: string;
  /** The unit in which lots, movements and costs count. */
  stockUnit: string;
  /** Stock units in one purchase unit. */
  conversionFactor: number;
  allowsFraction: boolean;

  supplierId: string;
  supplierName: string;
  leadTimeDays: number;
  safetyStockQuantity: number;
  targetCoverageDays: number;
  minimumPurchaseQuantity: number;
  purchaseMultiple: number;
  autoReplenishmentEnabled: boolean;
  procurementNotes: string;

  baseCost: number;
  realCost: number;
  avgCost: number;
  lastCost: number;
  markupPercent: number;
  salePrice: number;

  /**
   * Always the sum of the lots. Whoever changes lots stores the new sum with them: reading a product whose
   * stock exceeds its lots adds a lot for the difference, so a stale sum brings stock out of nowhere.
   */
  stockQuantity: number;
  minimumStock: number;
  reorderPoint: number;
  batches: ProductBatch[];
  /** By device: the mark of its last version whose changes the lots contain. Only the sync writes it. */
  stockMarks?: Readonly<Record<string, string>>;
  assets: ProductAsset[];

  status: ProductStatus;
  xmlComplement: string;
  notes: string;
  /** One of `RECORD_SYNC_STATUSES`, or what another version of the system wrote. */
  syncStatus: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
  /** When each part was last edited; sales and purchases leave them alone. */
  fieldHlc?: PartStamps;
}
