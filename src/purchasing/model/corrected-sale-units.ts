import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { normalizeProductSaleUnits, valuePerSaleUnit } from '@/catalog/model/sale-units.ts';
import { roundTo } from '@/lib/values.ts';
import { isSoldInParts } from './created-product.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { isSameUnit } from './purchase-units.ts';
import { computeMarkupPercent, countedFactor, proposePrice } from './values.ts';

interface CorrectedInvoice {
  items: readonly PurchaseDocumentItem[];
  /** Its lines as their goods came in. */
  posted: readonly PurchaseDocumentItem[];
  /** Whether somebody took the price that was proposed for this way of selling. */
  isTaken: (unit: SaleUnit, item: PurchaseDocumentItem) => boolean;
}

interface CorrectedLine {
  item: PurchaseDocumentItem;
  posted: PurchaseDocumentItem;
}

/**
 * The product that an invoice created, sold as if its line had been entered rightly at first. Its prices only change with
 * their review, which proposes by the markups that are corrected here.
 */
export function correctSaleUnits(product: Product, { items, posted, isTaken }: CorrectedInvoice): Product {
  const item = items.find(({ productId }) => productId === product.id);
  const before = posted.find(({ lineNumber }) => lineNumber === item?.lineNumber);
  const isSame = (['stockUnit', 'conversionFactor', 'realUnitCost'] as const).every(
    (field) => item?.[field] === before?.[field],
  );
  if (!item || before?.resolutionStatus !== 'CRIADO_DO_DOCUMENTO' || isSame) return product;
  const line = { item, posted: before };
  const units = normalizeProductSaleUnits(product);
  const saleUnits = units.map((unit) =>
    correctMarkups(unit, recount(unit, { product, units, line, isTaken: isTaken(unit, item) }), line),
  );
  const byDefault = saleUnits.find(({ isDefault }) => isDefault);
  return {
    ...product,
    saleUnits,
    unit: isSameUnit(product.unit, before.stockUnit) && byDefault ? byDefault.saleUnit : product.unit,
    markupPercent: byDefault?.markupPercent ?? product.markupPercent,
    allowsFraction:
      product.allowsFraction === isSoldInParts(before) ? isSoldInParts(item) : product.allowsFraction,
  };
}

interface SoldUnit {
  product: Product;
  units: readonly SaleUnit[];
  line: CorrectedLine;
  isTaken: boolean;
}

/** What was the stock unit is the new one. All else, and what was to keep its price, takes from the shelf what it took. */
function recount(unit: SaleUnit, { product, units, line, isTaken }: SoldUnit): SaleUnit {
  const { item, posted } = line;
  if (!isSameUnit(product.stockUnit, posted.stockUnit) || isSameUnit(item.stockUnit, posted.stockUnit)) {
    return unit;
  }
  const isNew = ({ saleUnit }: SaleUnit) => isSameUnit(saleUnit, item.stockUnit);
  if (isNew(unit)) return { ...unit, conversionFactorToBase: 1 };
  const renamed = { ...unit, saleUnit: item.stockUnit.trim().toUpperCase() };
  const isPriced = isTaken || correctPrice(unit.price, unit, renamed, line) === unit.price;
  if (isStockUnit(unit, posted) && isPriced && !units.some(isNew)) return renamed;
  const share = countedFactor(posted.conversionFactor) / countedFactor(item.conversionFactor);
  return { ...unit, conversionFactorToBase: roundTo(unit.conversionFactorToBase * share, 6) };
}

/** What a price earned over the mistyped cost would be proposed over the true one, at twice the price. */
function correctMarkups(before: SaleUnit, unit: SaleUnit, line: CorrectedLine): SaleUnit {
  const { item, posted } = line;
  const costBefore = valuePerSaleUnit(posted.realUnitCost, before);
  const cost = valuePerSaleUnit(item.realUnitCost, unit);
  const earn = (price: number, ofCost: number) => Math.max(0, computeMarkupPercent(ofCost, price));
  const prices = [before.price, shareOf(posted.salePriceSuggestion, before)];
  const correct = (percent: number) => {
    const price = prices.find((each) => earn(each, costBefore) === percent);
    const corrected = price === undefined ? 0 : correctPrice(price, before, unit, line);
    return corrected >= cost ? earn(corrected, cost) : percent;
  };
  return {
    ...unit,
    markupPercent: correct(unit.markupPercent),
    minMarkupPercent: correct(unit.minMarkupPercent),
  };
}

/**
 * Proposed anew, unless somebody typed it. That may have been for the unit as it is now, or for what was stocked before:
 * it is the lower price of the two that covers the cost.
 */
function correctPrice(price: number, before: SaleUnit, unit: SaleUnit, { item, posted }: CorrectedLine) {
  if (price === shareOf(proposePrice(posted.realUnitCost), before)) {
    return shareOf(proposePrice(item.realUnitCost), unit);
  }
  const [held, holds] = [countedFactor(posted.conversionFactor), countedFactor(item.conversionFactor)];
  // A "UN" of twelve may be one of the twelve after all. Three tablets in place of six are tablets all the same.
  const isOther = !isSameUnit(item.stockUnit, posted.stockUnit) || (held === 1) !== (holds === 1);
  if (!isOther || !isStockUnit(before, posted) || unit.conversionFactorToBase !== 1) return price;
  const share = roundTo((price * held) / holds, 2);
  const [lower, higher] = [Math.min(price, share), Math.max(price, share)];
  return lower >= item.realUnitCost ? lower : higher;
}

function isStockUnit(unit: SaleUnit, { stockUnit }: PurchaseDocumentItem): boolean {
  return unit.conversionFactorToBase === 1 && isSameUnit(unit.saleUnit, stockUnit);
}

function shareOf(price: number, { conversionFactorToBase }: SaleUnit): number {
  return roundTo(price / conversionFactorToBase, 2);
}
