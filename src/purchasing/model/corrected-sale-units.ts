import { DEFAULT_MARKUP_PERCENT } from '@/catalog/model/new-product.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { normalizeProductSaleUnits, valuePerSaleUnit } from '@/catalog/model/sale-units.ts';
import { roundTo } from '@/lib/values.ts';
import { fractionMarkup } from './created-product.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { isSameUnit } from './purchase-units.ts';
import { computeMarkupPercent, countedFactor } from './values.ts';

interface CorrectedLine {
  item: PurchaseDocumentItem;
  /** As it was when its goods came in. */
  posted: PurchaseDocumentItem;
  /** The product's stock unit until now. */
  stockUnit: string;
}

/** A new product is sold as its line was entered: what was mistyped there is corrected with the line. */
export function correctSaleUnits(product: Product, line: CorrectedLine, now: string): Product {
  const { item, posted } = line;
  const units = normalizeProductSaleUnits(product);
  const isRecounted = isStockedAnew(line) && isSameUnit(item.stockUnit, product.stockUnit);
  const correct = (unit: SaleUnit) => {
    if (!isRecounted) return unit;
    const isRenamed = isStockUnitItself(unit, units, line) && isPricedAnew(unit, line);
    return isRenamed ? { ...unit, saleUnit: item.stockUnit.trim().toUpperCase() } : recount(unit, line);
  };
  const saleUnits = units.map((unit) => {
    const corrected = correctMargin(correct(unit), line);
    return corrected === unit ? unit : { ...corrected, updatedAt: now };
  });
  if (saleUnits.every((unit, place) => unit === units[place])) return product;
  const byDefault = saleUnits.find(({ isDefault }) => isDefault);
  return {
    ...product,
    saleUnits,
    unit: isRecounted && isSameUnit(product.unit, posted.stockUnit) ? item.stockUnit : product.unit,
    markupPercent: byDefault?.markupPercent ?? product.markupPercent,
  };
}

/** As they are offered for new prices, before anybody decided on one: what was the stock unit is the new one there. */
export function listCorrectedSaleUnits(product: Product, line: CorrectedLine): SaleUnit[] {
  const units = normalizeProductSaleUnits(product);
  return units.map((unit) => {
    const isKept = !isStockedAnew(line) || isStockUnitItself(unit, units, line);
    return correctMargin(isKept ? unit : recount(unit, line), line);
  });
}

function isStockedAnew({ item, posted, stockUnit }: CorrectedLine): boolean {
  const isCreated = posted.resolutionStatus === 'CRIADO_DO_DOCUMENTO';
  return isCreated && isSameUnit(stockUnit, posted.stockUnit) && !isSameUnit(item.stockUnit, stockUnit);
}

/** Not a sack beside its kilos: once these are stocked, it goes on being sold as a sack. */
function isStockUnitItself(unit: SaleUnit, units: readonly SaleUnit[], { item, posted }: CorrectedLine) {
  return (
    unit.conversionFactorToBase === 1 &&
    isSameUnit(unit.saleUnit, posted.stockUnit) &&
    !units.some(({ saleUnit }) => isSameUnit(saleUnit, item.stockUnit))
  );
}

/**
 * Boxes that are stocked by the tablet after all, or gloves by the box: a price that was kept and covers the box is the
 * box's; any other is that of a piece.
 */
function isPricedAnew(unit: SaleUnit, { item, posted }: CorrectedLine): boolean {
  const isSmaller = countedFactor(item.conversionFactor) > countedFactor(posted.conversionFactor);
  const isOfBox = unit.price >= Math.max(item.realUnitCost, posted.realUnitCost);
  const isApproved = item.priceReviewSaleUnits.some(
    (entry) => entry.approved && entry.saleUnitId === unit.id,
  );
  return isApproved || isOfBox !== isSmaller;
}

/** It takes from the shelf what it took before, counted in the new stock unit. What bears its name is one of it. */
function recount(unit: SaleUnit, { item, posted }: CorrectedLine): SaleUnit {
  if (isSameUnit(unit.saleUnit, item.stockUnit)) return { ...unit, conversionFactorToBase: 1 };
  const share = countedFactor(posted.conversionFactor) / countedFactor(item.conversionFactor);
  return { ...unit, conversionFactorToBase: roundTo(unit.conversionFactorToBase * share, 6) };
}

/**
 * A new product is to earn what its typed price does over the line's cost. Where that cost was mistyped and the price
 * covers the true one, it would be proposed at twice as much. A price below it was typed for a smaller unit.
 */
function correctMargin(unit: SaleUnit, { item, posted }: CorrectedLine): SaleUnit {
  const made = [posted.markupSuggestion, fractionMarkup(posted)].map((markup) => roundTo(markup, 2));
  const cost = valuePerSaleUnit(item.realUnitCost, unit);
  const markupPercent = Math.max(computeMarkupPercent(cost, unit.price), DEFAULT_MARKUP_PERCENT);
  const isMistaken =
    posted.resolutionStatus === 'CRIADO_DO_DOCUMENTO' &&
    item.realUnitCost > posted.realUnitCost &&
    unit.price >= cost &&
    made.includes(unit.minMarkupPercent) &&
    markupPercent < unit.minMarkupPercent;
  return isMistaken ? { ...unit, markupPercent, minMarkupPercent: markupPercent } : unit;
}
