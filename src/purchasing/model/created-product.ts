import { createEmptyProduct, DEFAULT_MARKUP_PERCENT } from '@/catalog/model/new-product.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { normalizeProductSaleUnits, valuePerSaleUnit } from '@/catalog/model/sale-units.ts';
import { createId } from '@/lib/ids.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { invoicedUnitCost } from './item-costs.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import { isSameUnit, isStockUnit } from './purchase-units.ts';
import type { Supplier } from './supplier.ts';
import { computeMarkupPercent, countedFactor } from './values.ts';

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
    allowsFraction: item.fractionalSale !== undefined || item.conversionFactor > 1,
    supplierId: supplier.id,
    supplierName: supplier.legalName,
    baseCost: invoicedUnitCost(item),
    realCost: item.realUnitCost,
    avgCost: item.realUnitCost,
    lastCost: item.realUnitCost,
    markupPercent: item.markupSuggestion,
    salePrice: item.salePriceSuggestion,
    xmlComplement: item.xmlComplement,
    notes: `Criado por ${document.origin === 'manual' ? 'entrada manual' : 'NF-e'} ${document.documentKey}.`,
    createdAt: now,
    updatedAt: now,
  };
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

function fractionMarkup({ fractionalSale, realUnitCost }: PurchaseDocumentItem): number {
  const { unitsPerStock = 0, price = 0 } = fractionalSale ?? {};
  const cost = unitsPerStock > 0 ? realUnitCost / unitsPerStock : 0;
  return cost > 0 ? roundTo((price / cost - 1) * 100, 2) : 0;
}

/** A new product is sold as its line was entered: what was mistyped there is corrected with the line. */
export function correctSaleUnits(
  product: Product,
  item: PurchaseDocumentItem,
  posted: PurchaseDocumentItem,
  now: string,
): Product {
  if (posted.resolutionStatus !== 'CRIADO_DO_DOCUMENTO') return product;
  const units = normalizeProductSaleUnits(product);
  const isRenamed =
    isSameUnit(item.stockUnit, product.stockUnit) && !isSameUnit(item.stockUnit, posted.stockUnit);
  const saleUnits = units.map((unit) => {
    const counted = isRenamed ? correctCount(unit, item, posted) : unit;
    const corrected = correctMargin(counted, item, posted);
    return corrected === unit ? unit : { ...corrected, updatedAt: now };
  });
  if (saleUnits.every((unit, place) => unit === units[place])) return product;
  const byDefault = saleUnits.find(({ isDefault }) => isDefault);
  return {
    ...product,
    saleUnits,
    unit: isRenamed && isSameUnit(product.unit, posted.stockUnit) ? item.stockUnit : product.unit,
    markupPercent: byDefault?.markupPercent ?? product.markupPercent,
  };
}

/**
 * Boxes that are stocked by the tablet after all would go on being sold as one tablet each. A price that was kept and
 * covers the box is the box's; any other is that of a tablet.
 */
function correctCount(unit: SaleUnit, item: PurchaseDocumentItem, posted: PurchaseDocumentItem): SaleUnit {
  if (unit.conversionFactorToBase !== 1 || !isSameUnit(unit.saleUnit, posted.stockUnit)) return unit;
  const isRepriced = item.priceReviewSaleUnits.some(
    (entry) => entry.approved && entry.saleUnitId === unit.id,
  );
  if (isRepriced || unit.price < posted.realUnitCost) {
    return { ...unit, saleUnit: item.stockUnit.trim().toUpperCase() };
  }
  const factor = countedFactor(posted.conversionFactor) / countedFactor(item.conversionFactor);
  return { ...unit, conversionFactorToBase: roundTo(factor, 6) };
}

/**
 * A new product is to earn what its typed price does over the line's cost. Where that cost was mistyped and the price
 * stays, the next purchase would propose twice as much.
 */
function correctMargin(
  unit: SaleUnit,
  { realUnitCost }: PurchaseDocumentItem,
  posted: PurchaseDocumentItem,
): SaleUnit {
  const made = [posted.markupSuggestion, fractionMarkup(posted)].map((markup) => roundTo(markup, 2));
  const earned = computeMarkupPercent(valuePerSaleUnit(realUnitCost, unit), unit.price);
  const markupPercent = Math.max(earned, DEFAULT_MARKUP_PERCENT);
  const isMistaken =
    realUnitCost > posted.realUnitCost &&
    made.includes(unit.minMarkupPercent) &&
    markupPercent < unit.minMarkupPercent;
  return isMistaken ? { ...unit, markupPercent, minMarkupPercent: markupPercent } : unit;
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
