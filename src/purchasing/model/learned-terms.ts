import type { Product } from '@/catalog/model/product-record.ts';
import { computeLotWeightedUnitCost, weightedAverageCost } from '@/catalog/model/sale-units.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { findsWords, foldSearchText } from '@/lib/search-text.ts';
import { usableFields } from '@/lib/stored-values.ts';
import { asPlainObject, isFiniteNumber } from '@/lib/values.ts';
import { isBoughtAnew } from './created-product.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { invoicedUnitCost, isGift } from './item-costs.ts';
import { lastPaidCost } from './purchase-movements.ts';
import { type PackedLine, registerPurchasePackaging } from './purchase-packaging.ts';
import { isPiece, isStockUnit, meansSameUnit } from './purchase-units.ts';
import type { Supplier } from './supplier.ts';
import { trimmedOr } from './values.ts';

export const COSTS = [
  'baseCost',
  'realCost',
  'avgCost',
  'lastCost',
] as const satisfies readonly (keyof Product)[];

/** What the product learns of a purchase: how it is bought and packed, from whom, and what it costs. */
export function learnFromPurchase(product: Product, line: PackedLine, held: Product): Product {
  const { item, supplier } = line;
  const heldCost = held.avgCost > 0 ? held.avgCost : held.realCost;
  return registerPurchasePackaging(
    {
      ...product,
      ...learnUnits(product, item, isBoughtAnew(item, held) ? held : undefined),
      // Free goods say nothing of what the next ones will cost.
      ...(item.realUnitCost > 0 && !isGift(item) && costsOf(item)),
      avgCost: weightedAverageCost(held.stockQuantity, heldCost, item.quantityStock, item.realUnitCost),
      ...learnSupplier(product, supplier),
      ean: product.ean || item.ean,
    },
    line,
  );
}

/** Bought elsewhere for once, it keeps the supplier that was typed. */
function learnSupplier({ supplierId, supplierName }: Product, { id, legalName, tradeName }: Supplier) {
  const isTyped = findsWords(supplierName)(foldSearchText(`${legalName} ${tradeName}`));
  return {
    supplierId: supplierId || (isTyped ? id : ''),
    supplierName: supplierName || legalName,
  };
}

/** What it learned of the line before is corrected with it, but for the cost that a later purchase has told since. */
export function learnFromCorrection(
  product: Product,
  line: PackedLine,
  posted: PurchaseDocumentItem,
): Product {
  const { item } = line;
  if (item.conversionFactor === posted.conversionFactor && item.realUnitCost === posted.realUnitCost) {
    return product;
  }
  const corrected = {
    ...product,
    ...learnUnits(product, item, posted),
    ...(product.lastCost === posted.realUnitCost && costsOf(item)),
    avgCost: computeLotWeightedUnitCost(product) || item.realUnitCost,
  };
  return registerPurchasePackaging(corrected, line);
}

/**
 * What an invoice told of costs leaves with its goods, once all of them are gone: the price of a box that was typed for
 * one syringe would be offered for the next ones, and stay in their average.
 */
export function forgetCosts(
  product: Product,
  returned: readonly PurchaseDocumentItem[],
  otherPurchases: readonly InventoryMovement[],
): Product {
  const heldCost = computeLotWeightedUnitCost(product);
  const cost = lastPaidCost(otherPurchases) ?? heldCost;
  const isTold = returned.some(({ realUnitCost }) => realUnitCost === product.lastCost);
  if (cost === 0) return isTold ? { ...product, ...costsBefore(returned) } : product;
  return {
    ...product,
    ...(isTold && { baseCost: cost, realCost: cost, lastCost: cost }),
    avgCost: heldCost || cost,
  };
}

/** What somebody had typed for a product that was never bought otherwise. One that the invoice created keeps its costs. */
function costsBefore([first]: readonly PurchaseDocumentItem[]) {
  if (first?.resolutionStatus === 'CRIADO_DO_DOCUMENTO') return {};
  return usableFields(asPlainObject(first?.rawPayload['costsBefore']), COSTS, isFiniteNumber);
}

function costsOf(item: PurchaseDocumentItem) {
  const { realUnitCost } = item;
  return { baseCost: invoicedUnitCost(item), realCost: realUnitCost, lastCost: realUnitCost };
}

/** The catalog learns its first box. What it knows of one stays: another supplier's may hold more. */
function learnUnits(
  product: Product,
  item: PurchaseDocumentItem,
  posted?: Pick<PurchaseDocumentItem, 'stockUnit' | 'conversionFactor'>,
) {
  // A unit that was wiped out in the review says nothing about the product.
  const purchaseUnit = trimmedOr(item.purchaseUnit, product.purchaseUnit);
  // Doses linked while their vaccine was stocked by the box came in as doses, and were called boxes from then on. Whoever
  // types a unit for the first delivery, or corrects it, means it: two boxes of gloves stood in the catalog as two pairs.
  const isOwnUnit =
    COSTS.some((cost) => product[cost] > 0) &&
    item.conversionFactor === 1 &&
    meansSameUnit(posted?.stockUnit ?? item.stockUnit, item.stockUnit) &&
    (isPiece(purchaseUnit) || meansSameUnit(purchaseUnit, product.stockUnit));
  const stockUnit = isOwnUnit ? product.stockUnit : trimmedOr(item.stockUnit, product.stockUnit);
  const isOfLine =
    product.conversionFactor === posted?.conversionFactor &&
    meansSameUnit(product.purchaseUnit, purchaseUnit);
  const isOpen = product.conversionFactor === 1 || isOfLine;
  const isBox = !isStockUnit(purchaseUnit, stockUnit);
  // Gloves that are stocked by the box after all: the hundred would be boxes with the next supplier's invoice.
  const isOutdated = isOfLine && !meansSameUnit(posted?.stockUnit ?? stockUnit, stockUnit);
  const conversionFactor = isBox ? item.conversionFactor : 1;
  return { stockUnit, ...(((isOpen && isBox) || isOutdated) && { purchaseUnit, conversionFactor }) };
}
