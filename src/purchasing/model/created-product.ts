import { createEmptyProduct } from '@/catalog/model/new-product.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { createId } from '@/lib/ids.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import { isTypedFromPaper, type PurchaseDocumentItem } from './document-item.ts';
import { invoicedUnitCost } from './item-costs.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import { isStockUnit, meansSameUnit } from './purchase-units.ts';
import type { Supplier } from './supplier.ts';

const MADE_BY = { manual: 'Criado por entrada manual', xml_nfe: 'Criado por NF-e' } as const;

interface CreatingLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  supplier: Supplier;
  /** Codes that no new product may bear. */
  takenCodes: ReadonlySet<string>;
  now: string;
}

/** The product that the reviewer had made of a line. */
export function createProductFromPurchaseItem(line: CreatingLine): Product {
  const { document, item, supplier, takenCodes, now } = line;
  return {
    ...createEmptyProduct(),
    id: createdProductId(document, item),
    name: item.description,
    code: generateProductCode(takenCodes, new Date(now)),
    category: item.category.trim() || 'Produto XML',
    manufacturer: item.commercialManufacturer || item.commercialBrand,
    canonicalName: item.canonicalProductName || item.description,
    equivalencePolicy: 'OPERACIONAL_EQUIVALENTE',
    ean: item.ean,
    saleUnits: buildSaleUnits(item, now),
    ncm: item.ncm,
    cest: item.cest,
    cfop: item.cfop,
    especie: 'Equino',
    unit: item.stockUnit,
    stockUnit: item.stockUnit,
    purchaseUnit: item.purchaseUnit,
    // A supplier's "2 UN" can be two boxes. A product whose piece holds twelve would count loose ones twelvefold.
    conversionFactor: isStockUnit(item.purchaseUnit, item.stockUnit) ? 1 : item.conversionFactor,
    allowsFraction: isSoldInParts(item),
    supplierId: supplier.id,
    supplierName: supplier.legalName,
    baseCost: invoicedUnitCost(item),
    realCost: item.realUnitCost,
    avgCost: item.realUnitCost,
    lastCost: item.realUnitCost,
    markupPercent: item.markupSuggestion,
    salePrice: item.salePriceSuggestion,
    xmlComplement: item.xmlComplement,
    notes: `${MADE_BY[document.origin]} ${document.documentKey}.`,
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * Nothing that was bought of the product is left, not even an empty lot: how it is bought is known of an invoice that was
 * reversed, or was never tried. What is typed from the paper corrects that.
 */
export function isBoughtAnew(
  item: PurchaseDocumentItem,
  { batches, stockQuantity, purchaseUnit }: Product,
): boolean {
  const isUntouched = batches.length === 0 && stockQuantity === 0;
  return isTypedFromPaper(item) && isUntouched && meansSameUnit(item.purchaseUnit, purchaseUnit);
}

/** The lines that products were made of whose invoice was reversed since, as far as the products tell. */
export function recallCreatingLines(
  items: readonly PurchaseDocumentItem[],
  products: ReadonlyMap<string, Product>,
): PurchaseDocumentItem[] {
  return items.flatMap((item) => {
    const product = products.get(item.productId);
    const isMade = Object.values(MADE_BY).some((text) => product?.notes.startsWith(text));
    if (!product || !isMade || !isBoughtAnew(item, product)) return [];
    const { stockUnit, conversionFactor, lastCost: realUnitCost, salePrice: salePriceSuggestion } = product;
    const known = { stockUnit, conversionFactor, realUnitCost, salePriceSuggestion, quantityStock: 0 };
    return [{ ...item, ...known, resolutionStatus: 'CRIADO_DO_DOCUMENTO' }];
  });
}

export function isSoldInParts({ fractionalSale, conversionFactor }: PurchaseDocumentItem): boolean {
  return fractionalSale !== undefined || conversionFactor > 1;
}

/** Two devices that enter the same NF-e make one product of its line, not two of the same name. */
export function createdProductId(
  { origin, accessKey }: Pick<PurchaseDocument, 'origin' | 'accessKey'>,
  item: Pick<PurchaseDocumentItem, 'lineNumber'>,
): string {
  return origin === 'xml_nfe' && accessKey
    ? `product_${accessKey}_${invoiceLineNumber(item)}`
    : createId('product');
}

/** "PRD-202603" and six digits of the time; the lines of one invoice come within one millisecond. */
function generateProductCode(taken: ReadonlySet<string>, now: Date): string {
  const month = `PRD-${now.getFullYear()}${String(now.getMonth() + 1).padStart(2, '0')}`;
  for (let time = now.getTime(); ; time += 1) {
    const code = `${month}${String(time).slice(-6)}`;
    if (!taken.has(code)) return code;
  }
}

/** What a part of a piece was to earn over the line's cost. */
function fractionMarkup({ fractionalSale, realUnitCost }: PurchaseDocumentItem): number {
  const { unitsPerStock = 0, price = 0 } = fractionalSale ?? {};
  const cost = unitsPerStock > 0 ? realUnitCost / unitsPerStock : 0;
  return cost > 0 ? roundTo((price / cost - 1) * 100, 2) : 0;
}

function buildSaleUnits(item: PurchaseDocumentItem, now: string): SaleUnit[] {
  const { fractionalSale, description, markupSuggestion } = item;
  if (!fractionalSale) return [];
  const { saleUnit, unitsPerStock, price } = fractionalSale;
  const unit = { id: '', code: '', active: true, createdAt: now, updatedAt: now };
  const markup = fractionMarkup(item);
  return [
    {
      ...unit,
      id: createId('product-sale-unit'),
      displayName: description,
      saleUnit: item.stockUnit.trim().toUpperCase() || 'UN',
      conversionFactorToBase: 1,
      price: item.salePriceSuggestion,
      markupPercent: markupSuggestion,
      minMarkupPercent: markupSuggestion,
      pricingPolicy: 'standard',
      isDefault: true,
    },
    {
      ...unit,
      id: createId('product-sale-unit'),
      displayName: `${description} (${saleUnit})`,
      saleUnit,
      conversionFactorToBase: unitsPerStock > 0 ? unitsPerStock : 1,
      price,
      markupPercent: markup,
      minMarkupPercent: markup,
      pricingPolicy: 'fractional_premium',
      isDefault: false,
    },
  ];
}
