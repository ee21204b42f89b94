import { dearestUnitPrice, isOneMistyped, UNKNOWN_COST } from '@/catalog/model/mistyped-costs.ts';
import type { Product, ProductPackaging } from '@/catalog/model/product-record.ts';
import {
  getProductUnitCost,
  normalizeProductSaleUnits,
  stockUnitsPerSale,
} from '@/catalog/model/sale-units.ts';
import { type ConversionFactorSource, isTypedFromPaper, type PurchaseDocumentItem } from './document-item.ts';
import { describeLooseParts } from './loose-parts.ts';
import { isMeasure, isPiece, isStockUnit, meansSameUnit } from './purchase-units.ts';
import { computeTributaryConversionFactor, countedFactor, normalizeGtin, trimmedOr } from './values.ts';

/** How a product's purchases are counted: in what it is bought, in what it is stocked, and how one becomes the other. */
export interface OperationalProfile {
  purchaseUnit: string;
  stockUnit: string;
  conversionFactor: number;
  source: ConversionFactorSource;
  /** Nobody knows for sure: the factor is no more than a proposal. */
  isAsked: boolean;
  /** By its price or its barcode, one holds another number than the factor: it isn't even a proposal. */
  isUnlikely: boolean;
}

/** How a line is counted as this product: as somebody typed it there, or else as it is known. */
export function resolveOperationalProfile(item: PurchaseDocumentItem, product: Product): OperationalProfile {
  const { conversionFactor, conversionFactorSource: source } = item;
  const known = countAsKnown(item, product);
  const isTyped = source === 'MANUAL_OVERRIDE' && isStockUnit(item.stockUnit, product.stockUnit);
  return isTyped ? { ...known, conversionFactor, source, isAsked: false, isUnlikely: false } : known;
}

/**
 * How much one unit of a supplier's line brings. The first who knows says it: whoever typed it for this supplier's code
 * before, the barcode, the catalog, the invoice, the unit itself. The reviewer is asked where an earlier program has
 * learned something else of the same code, where only a way of selling tells, and where nothing does but the price.
 */
export function countAsKnown(item: PurchaseDocumentItem, product: Product): OperationalProfile {
  const { stockUnit } = product;
  const purchaseUnit = trimmedOr(item.purchaseUnit, product.purchaseUnit);
  const line = { ...item, purchaseUnit, stockUnit };
  const packagings = listPackagings(line, product);
  const typed = packagings.find(
    ({ isFactorTyped, supplierItemCode }) => isFactorTyped && supplierItemCode === item.supplierItemCode,
  );
  if (typed) {
    const conversionFactor = countedFactor(typed.conversionFactorToBase);
    const source = 'PRODUCT_PACKAGING';
    return { purchaseUnit, stockUnit, conversionFactor, source, isAsked: false, isUnlikely: false };
  }
  const others = packagings.map(({ conversionFactorToBase }) => countedFactor(conversionFactorToBase));
  const counted = countByInvoice(line) ?? countByContents(line, product);
  // Of a box that came so before, or whose barcode is another than the catalog's.
  const isKnownBetter = counted !== undefined && (others.includes(counted) || isOtherBox(line, product));
  const packed = isKnownBetter ? undefined : countByBarcode(line, product);
  const byCatalog = isKnownBetter ? undefined : countByCatalog(line, product);
  const counts = packed ?? byCatalog ?? counted;
  const sold = counts ? undefined : countBySale(line, product);
  const told = counts ?? sold ?? countByUnit(line, product);
  // Earlier programs stored a 1 where nobody had said anything.
  const conversionFactor =
    others.find((factor) => factor > 1) ?? told ?? others[0] ?? countedFactor(product.conversionFactor);
  // Of a vaccine that is stocked by the box and sold by the dose, fifty doses came in as fifty boxes.
  const isLoosePart = describeLooseParts(purchaseUnit, product) !== undefined;
  const isGuessed =
    told === undefined &&
    others.length === 0 &&
    (isLoosePart ||
      tellsOther(purchaseUnit, conversionFactor) ||
      costsOtherwise(item.xmlUnitCost, conversionFactor, product));
  const isUnlikely =
    isGuessed || costsAsOther(line, conversionFactor, product) || isOfBox(item, conversionFactor, product);
  return {
    purchaseUnit,
    stockUnit,
    conversionFactor,
    source: packed
      ? 'PRODUCT_PACKAGING'
      : told && told === counted
        ? 'XML_TRIBUTARY_RATIO'
        : 'PRODUCT_DEFAULT',
    // What the clinic sells by the box may come in boxes of another size.
    isAsked:
      new Set(told ? [told, ...others] : others).size > 1 ||
      (sold !== undefined && others.length === 0) ||
      isUnlikely,
    isUnlikely,
  };
}

/** Where a clinic knows boxes of a hundred syringes, two "CX50" came in as 200. */
function tellsOther(purchaseUnit: string, conversionFactor: number): boolean {
  const [told] = /\d+/.exec(purchaseUnit) ?? [];
  return told !== undefined && conversionFactor > 1 && Number(told) !== conversionFactor;
}

/**
 * Two boxes of twelve bottles came in as two bottles, and twelve times the price was proposed for each. Fifty ampoules of what
 * the clinic has by the box came in as fifty boxes.
 */
export function costsOtherwise(cost: number, conversionFactor: number, product: Product): boolean {
  const known = likelyUnitCost(product);
  return Math.min(known, cost) > UNKNOWN_COST && isOneMistyped(cost / conversionFactor, known);
}

/**
 * Whoever picks a vaccine that was bought by the box finds "CX" filled in: 25 doses, typed at the price of one, came in as
 * 625. A supplier's "UN" may be a vial of ten as well as a single one of their box, and so may a unit that nobody knows, or a
 * "CX" with one bottle in it: ten came in as a hundred and twenty. A box that is only cheap costs more than one of its pieces,
 * and a free one nothing. And a "UN" that costs as much as many holds them: twelve bottles came in as one of R$ 413.
 */
function costsAsOther(item: PurchaseDocumentItem, conversionFactor: number, product: Product): boolean {
  const { purchaseUnit, xmlUnitCost: cost } = item;
  const known = likelyUnitCost(product);
  const isLikeOne = conversionFactor > 1 && cost < 3 * known;
  const isLikeMore = isPiece(purchaseUnit) && cost >= 3 * known * conversionFactor;
  return (isLikeOne || isLikeMore) && costsOtherwise(cost, conversionFactor, product);
}

/**
 * Half its price, where nobody has typed yet what a product costs: a box of a hundred syringes of R$ 1,50 came in as one of them,
 * and R$ 62,40 was proposed for each. So it did where the cost of a box had been typed for one.
 */
function likelyUnitCost(product: Product): number {
  const known = getProductUnitCost(product);
  const price = dearestUnitPrice(normalizeProductSaleUnits(product));
  const isOfBox = price > 0 && known >= 3 * price;
  return known > UNKNOWN_COST && !isOfBox ? known : price / 2;
}

/**
 * Ten free doses came in as ten boxes of 25: by its barcode one is a piece of the box, and can't hold as many. Beside boxes on
 * paper that code only stands because their product bears it.
 */
function isOfBox(item: PurchaseDocumentItem, conversionFactor: number, { packagings }: Product): boolean {
  const code = isTypedFromPaper(item) ? '' : normalizeGtin(item.ean);
  return packagings.some(
    ({ gtin, gtinTributary, conversionFactorToBase }) =>
      conversionFactor > 1 &&
      conversionFactorToBase === conversionFactor &&
      code !== '' &&
      normalizeGtin(gtinTributary) === code &&
      normalizeGtin(gtin) !== code,
  );
}

/**
 * What came in this unit under the line's barcode, or else under the supplier's code. What was only read off an invoice
 * tells nothing new: the next one is read as well.
 */
function listPackagings(item: PurchaseDocumentItem, { packagings }: Product): ProductPackaging[] {
  if (isTypedFromPaper(item)) return [];
  const ean = normalizeGtin(item.ean);
  return packagings.filter((known) => {
    const gtin = normalizeGtin(known.gtin);
    const isSameCode = item.supplierItemCode !== '' && known.supplierItemCode === item.supplierItemCode;
    return (
      known.active &&
      known.isFactorTyped !== false &&
      meansSameUnit(known.packagingUnit, item.purchaseUnit) &&
      (ean && gtin ? ean === gtin : isSameCode)
    );
  });
}

function isOtherBox({ ean }: PurchaseDocumentItem, product: Product): boolean {
  return ean !== '' && product.ean !== '' && normalizeGtin(ean) !== normalizeGtin(product.ean);
}

/** A box with a barcode of its own is that box, whatever the supplier calls it. */
function countByBarcode(item: PurchaseDocumentItem, product: Product): number | undefined {
  const { eanAliases, packagings } = product;
  const isLines = (code: string) => normalizeGtin(code) === normalizeGtin(item.ean);
  const boxes = packagings.filter(({ gtin, active }) => active && isLines(gtin));
  // A product that was made of an invoice's box bears the box's code, and its pieces have another.
  const isMadeOfBox =
    isPiece(item.purchaseUnit) &&
    !isTypedFromPaper(item) &&
    boxes.some(({ gtinTributary }) => gtinTributary !== '' && !isLines(gtinTributary));
  const isPieces =
    (isLines(product.ean) && !isMadeOfBox) || packagings.some(({ gtinTributary }) => isLines(gtinTributary));
  if (normalizeGtin(item.ean) === '' || isPieces) return undefined;
  const known = [...boxes, ...eanAliases.filter(({ code }) => isLines(code))];
  return known.find(({ conversionFactorToBase = 1 }) => conversionFactorToBase > 1)?.conversionFactorToBase;
}

/** "1 CX = 12 UN" */
function countByCatalog(item: PurchaseDocumentItem, product: Product): number | undefined {
  const { purchaseUnit, ean, eanTributary } = item;
  // What is stocked by the millilitre comes in bottles, though the supplier calls them "UN".
  const isBottle = isPiece(purchaseUnit) && isMeasure(item.stockUnit);
  const isBoughtSo = isBottle || meansSameUnit(purchaseUnit, product.purchaseUnit);
  if (product.conversionFactor > 1) return isBoughtSo ? product.conversionFactor : undefined;
  // The clinic's product is the box itself where it bears the box's code, and the piece has another.
  const isOwnCode = product.ean !== '' && !isOtherBox(item, product);
  return isPiece(purchaseUnit) && isOwnCode && eanTributary !== '' && eanTributary !== ean ? 1 : undefined;
}

/** Two boxes that the clinic sells as a hundred syringes each came in as two syringes. */
function countBySale({ purchaseUnit, stockUnit }: PurchaseDocumentItem, { saleUnits }: Product) {
  if (isStockUnit(purchaseUnit, stockUnit)) return undefined;
  const sold = saleUnits.filter(({ saleUnit }) => meansSameUnit(saleUnit, purchaseUnit));
  const [held = 1, ...others] = new Set(
    sold.map(({ conversionFactorToBase }) => stockUnitsPerSale(conversionFactorToBase)),
  );
  return held > 1 && others.length === 0 ? held : undefined;
}

/**
 * How much one brings once somebody stocks the line by another unit. Boxes that are to be stocked as boxes kept what is in
 * each: two of twelve bottles came in as 24 boxes.
 */
export function recountFactor(line: PurchaseDocumentItem): number {
  const { conversionFactor, purchaseUnit, stockUnit, tributaryUnit } = line;
  const taxed = computeTributaryConversionFactor(line.quantityPurchase, line.quantityTributary);
  // Taxed by the kilo, a bag of 25 is one bag. Of a box taxed by the litre, nobody knows how many bottles it holds.
  const isWeight =
    conversionFactor === taxed && isMeasure(tributaryUnit) && isStockUnit(purchaseUnit, stockUnit);
  if (isWeight || isStockedAsBought(line)) return 1;
  return conversionFactor > 1 ? conversionFactor : (countByInvoice(line) ?? conversionFactor);
}

/** Not of a "UN", which may be a box of what is stocked as "UN". */
function isStockedAsBought({ purchaseUnit, stockUnit }: PurchaseDocumentItem): boolean {
  return !isPiece(purchaseUnit) && meansSameUnit(purchaseUnit, stockUnit);
}

/** The taxes count pieces where the supplier sells boxes: 2 CX are 24 UN, unless the clinic stocks them by the CX. */
function countByInvoice(item: PurchaseDocumentItem): number | undefined {
  const { stockUnit, tributaryUnit, quantityPurchase, quantityTributary } = item;
  const factor = computeTributaryConversionFactor(quantityPurchase, quantityTributary);
  return factor > 1 && isStockUnit(tributaryUnit, stockUnit) && !isStockedAsBought(item) ? factor : undefined;
}

/** By the invoice a box holds six bottles, by the catalog a bottle holds 50 ml: the box isn't one bottle. */
function countByContents(item: PurchaseDocumentItem, product: Product): number | undefined {
  const { stockUnit, tributaryUnit, quantityPurchase, quantityTributary } = item;
  const bottles = computeTributaryConversionFactor(quantityPurchase, quantityTributary);
  const isBottles = isMeasure(stockUnit) && isStockUnit(product.purchaseUnit, tributaryUnit);
  return bottles > 1 && isBottles && product.conversionFactor > 1
    ? bottles * product.conversionFactor
    : undefined;
}

/**
 * One is one, also of boxes that nobody has counted yet. But a "UN" of doses is a vial, which may hold ten, and a box of what
 * the clinic counts by the dose by now costs as much as many: two came in as two doses of R$ 700. So did a hundred gloves of
 * R$ 0,45, called "UN", as a hundred boxes.
 */
function countByUnit(
  { purchaseUnit, stockUnit, xmlUnitCost }: PurchaseDocumentItem,
  product: Product,
): number | undefined {
  if (meansSameUnit(purchaseUnit, stockUnit)) return 1;
  const isBoughtSo = !isPiece(purchaseUnit) && meansSameUnit(purchaseUnit, product.purchaseUnit);
  const isOne = isBoughtSo || isStockUnit(purchaseUnit, stockUnit);
  return isOne && !costsOtherwise(xmlUnitCost, 1, product) ? 1 : undefined;
}
