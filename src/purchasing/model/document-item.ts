import { fieldsLike } from '@/lib/stored-values.ts';
import { isOneOf, type PlainObject } from '@/lib/values.ts';
import type { PurchaseStatusTone } from './document-status.ts';

export type ItemResolutionStatus =
  | 'AUTO_VINCULADO'
  | 'VINCULO_MANUAL'
  | 'SUGERIDO_PENDENTE_CONFIRMACAO'
  | 'PENDENTE_SEM_VINCULO'
  | 'CRIACAO_PENDENTE_CONFIRMACAO'
  | 'CRIADO_DO_DOCUMENTO'
  | 'DIVERGENTE';

export type ItemIdentificationStatus =
  | 'GTIN_VALIDO'
  | 'GTIN_INVALIDO'
  | 'GTIN_CONFLITANTE'
  | 'CODIGO_FORNECEDOR_VALIDO'
  | 'GTIN_AUSENTE'
  | 'IDENTIFICACAO_INSUFICIENTE';

export type ConversionFactorSource =
  | 'UNRESOLVED'
  | 'XML_TRIBUTARY_RATIO'
  | 'PRODUCT_PACKAGING'
  | 'COMMERCIAL_ALIAS'
  | 'PRODUCT_DEFAULT'
  | 'MANUAL_OVERRIDE';

export type ConversionValidationStatus =
  'NAO_APLICAVEL' | 'INFERIDO_DO_XML' | 'VALIDADO' | 'DIVERGENTE_DO_CADASTRO' | 'PENDENTE_CONFIRMACAO';

export type ItemResolutionStrategy =
  'ean' | 'ean_alias' | 'supplier_code' | 'similarity' | 'manual' | 'new_product' | 'unresolved';

/** What the reviewer decided about the price of one sale unit, with the figures it was decided on. */
export interface PriceReviewSaleUnit {
  saleUnitId: string;
  saleUnitCode: string;
  saleUnitName: string;
  saleUnit: string;
  conversionFactorToBase: number;
  pricingPolicy: 'standard' | 'fractional_premium';
  previousPrice: number;
  previousMarkupPercent: number;
  minMarkupPercent: number;
  newBaseUnitCost: number;
  newSaleUnitCost: number;
  suggestedPrice: number;
  selectedPrice: number;
  selectedMarkupPercent: number;
  approved: boolean;
  decision: 'apply_suggested' | 'keep_current' | 'manual';
  reason: string;
}

/** A second sale unit for a product that the line creates: a box also sold by the ampoule. */
export interface FractionalSale {
  saleUnit: string;
  unitsPerStock: number;
  price: number;
}

/** One line of a supplier invoice, on its way from the supplier's words to the clinic's stock. */
export interface PurchaseDocumentItem {
  lineNumber: number;
  supplierItemCode: string;
  description: string;
  rawDescription: string;
  xmlComplement: string;
  ean: string;
  eanTributary: string;
  ncm: string;
  cfop: string;
  cest: string;
  /** The unit the supplier sells in; stock is counted in `stockUnit`. */
  purchaseUnit: string;
  stockUnit: string;
  tributaryUnit: string;
  /** Stock units per purchase unit. */
  conversionFactor: number;
  conversionFactorSource: ConversionFactorSource;
  conversionFactorValidationStatus: ConversionValidationStatus;
  conversionFactorNotes: string;
  packagingId: string;
  packagingDescription: string;
  packagingGtin: string;
  quantityPurchase: number;
  quantityStock: number;
  quantityTributary: number;
  /** Price on the invoice, per purchase unit. */
  xmlUnitCost: number;
  grossTotal: number;
  itemDiscountAmount: number;
  itemFreightAmount: number;
  itemOtherAmount: number;
  taxAmount: number;
  /** The line's share of the invoice's charges and discount. */
  allocatedExtra: number;
  allocatedDiscount: number;
  /** Cost per stock unit with those shares. */
  realUnitCost: number;
  lotNumber: string;
  manufacturingDate: string;
  expiryDate: string;
  requiresLotTracking: boolean;
  requiresExpiryTracking: boolean;
  /** The reviewer accepts the line without its lot or expiry. */
  allowsMissingLotOverride: boolean;
  inspectionStatus: 'NOT_REQUIRED' | 'PENDING' | 'APPROVED';
  rotationPolicy: 'NAO_APLICAVEL' | 'FIFO' | 'FEFO';
  productId: string;
  selectedProductName: string;
  suggestionProductId: string;
  suggestionProductName: string;
  canonicalProductId: string;
  canonicalProductName: string;
  commercialAliasId: string;
  commercialAliasDescription: string;
  commercialBrand: string;
  commercialManufacturer: string;
  resolutionStatus: ItemResolutionStatus;
  resolutionStrategy: ItemResolutionStrategy;
  category: string;
  fractionalSale?: FractionalSale | undefined;
  salePriceSuggestion: number;
  markupSuggestion: number;
  priceReviewApproved: boolean;
  priceReviewSaleUnits: PriceReviewSaleUnit[];
  rawPayload: PlainObject;
  identificationStatus: ItemIdentificationStatus;
  identificationNotes: string;
}

export const ITEM_MATCH_STATUS_LABELS: Readonly<Record<ItemResolutionStatus, string>> = {
  AUTO_VINCULADO: 'Vínculo automático',
  VINCULO_MANUAL: 'Vínculo manual',
  SUGERIDO_PENDENTE_CONFIRMACAO: 'Sugestão pendente de confirmação',
  PENDENTE_SEM_VINCULO: 'Sem vínculo definido',
  CRIACAO_PENDENTE_CONFIRMACAO: 'Criação pendente de confirmação',
  CRIADO_DO_DOCUMENTO: 'Produto criado a partir do documento',
  DIVERGENTE: 'Divergência identificada',
};

const ITEM_MATCH_STATUS_TONES: Readonly<Record<string, PurchaseStatusTone>> = {
  AUTO_VINCULADO: 'success',
  VINCULO_MANUAL: 'success',
  SUGERIDO_PENDENTE_CONFIRMACAO: 'warning',
  PENDENTE_SEM_VINCULO: 'neutral',
  CRIACAO_PENDENTE_CONFIRMACAO: 'warning',
  CRIADO_DO_DOCUMENTO: 'success',
  DIVERGENTE: 'danger',
} satisfies Record<ItemResolutionStatus, PurchaseStatusTone>;

export function itemMatchStatusTone(status: string): PurchaseStatusTone {
  return ITEM_MATCH_STATUS_TONES[status] ?? 'neutral';
}

/** Whether somebody still has to say how much one purchase unit brings. Whoever linked the line has seen it. */
export function awaitsFactor(item: PurchaseDocumentItem): boolean {
  const { conversionFactorValidationStatus: validation, resolutionStatus } = item;
  return (
    isOneOf(['DIVERGENTE_DO_CADASTRO', 'PENDENTE_CONFIRMACAO'], validation) &&
    !isOneOf(['VINCULO_MANUAL', 'CRIADO_DO_DOCUMENTO'], resolutionStatus)
  );
}

/** A line as far as it is known; null counts as not known. */
export type PartialPurchaseDocumentItem = {
  readonly [Field in keyof PurchaseDocumentItem]?: PurchaseDocumentItem[Field] | null | undefined;
};

export function createEmptyPurchaseDocumentItem(
  known: PartialPurchaseDocumentItem = {},
): PurchaseDocumentItem {
  const purchaseUnit = known.purchaseUnit ?? 'UN';
  const stockUnit = known.stockUnit ?? purchaseUnit;
  return {
    lineNumber: 1,
    supplierItemCode: '',
    description: '',
    rawDescription: '',
    xmlComplement: '',
    ean: '',
    eanTributary: '',
    ncm: '',
    cfop: '',
    cest: '',
    purchaseUnit,
    stockUnit,
    tributaryUnit: stockUnit,
    conversionFactor: 1,
    conversionFactorSource: 'UNRESOLVED',
    conversionFactorValidationStatus: 'NAO_APLICAVEL',
    conversionFactorNotes: '',
    packagingId: '',
    packagingDescription: '',
    packagingGtin: known.ean ?? '',
    quantityPurchase: 0,
    quantityStock: 0,
    quantityTributary: known.quantityStock ?? known.quantityPurchase ?? 0,
    xmlUnitCost: 0,
    grossTotal: 0,
    itemDiscountAmount: 0,
    itemFreightAmount: 0,
    itemOtherAmount: 0,
    taxAmount: 0,
    allocatedExtra: 0,
    allocatedDiscount: 0,
    realUnitCost: 0,
    lotNumber: '',
    manufacturingDate: '',
    expiryDate: '',
    requiresLotTracking: false,
    requiresExpiryTracking: false,
    allowsMissingLotOverride: false,
    inspectionStatus: 'NOT_REQUIRED',
    rotationPolicy: 'NAO_APLICAVEL',
    productId: '',
    selectedProductName: '',
    suggestionProductId: '',
    suggestionProductName: '',
    canonicalProductId: '',
    canonicalProductName: '',
    commercialAliasId: '',
    commercialAliasDescription: '',
    commercialBrand: '',
    commercialManufacturer: '',
    resolutionStatus: 'PENDENTE_SEM_VINCULO',
    resolutionStrategy: 'unresolved',
    category: '',
    salePriceSuggestion: 0,
    markupSuggestion: 30,
    priceReviewApproved: false,
    priceReviewSaleUnits: [],
    rawPayload: {},
    identificationStatus: 'IDENTIFICACAO_INSUFICIENTE',
    identificationNotes: '',
    ...Object.fromEntries(Object.entries(known).filter(([, value]) => value !== null && value !== undefined)),
  };
}

/** Its codes come from the catalog, not from the goods. */
export function isTypedFromPaper({ rawPayload }: PurchaseDocumentItem): boolean {
  return rawPayload['source'] === 'manual';
}

const EMPTY_ITEM = createEmptyPurchaseDocumentItem();

/** A line as it is stored. One lot that was kept as a number would keep all invoices from showing. */
export function readPurchaseDocumentItem(stored: PlainObject): PurchaseDocumentItem {
  return createEmptyPurchaseDocumentItem(fieldsLike(EMPTY_ITEM, stored));
}
