import { correctMistypedCosts } from '@/catalog/model/mistyped-costs.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { refuse } from '@/lib/refusal.ts';
import { numberOr, textOr } from '@/lib/stored-values.ts';
import { asPlainObject, pickFields } from '@/lib/values.ts';
import { applyApprovedPrices } from './approved-prices.ts';
import { correctSaleUnits } from './corrected-sale-units.ts';
import {
  createdProductId,
  createProductFromPurchaseItem,
  isBoughtAnew,
  recallCreatingLines,
} from './created-product.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { COSTS, learnFromCorrection, learnFromPurchase } from './learned-terms.ts';
import { correctPostedLine } from './line-correction.ts';
import { adviseRecount, describeLooseParts, describePartsInBoxes } from './loose-parts.ts';
import { invoiceLineNumber, isSameGoods } from './lot-lines.ts';
import { costsOtherwise, countAsKnown } from './operational-profile.ts';
import {
  buildPurchaseCorrectionMovement,
  buildPurchaseInMovement,
  countEntered,
  listMovementsOfLine,
  purchaseMovementKey,
} from './purchase-movements.ts';
import { isCountedOtherwise, isSameUnit, isStockUnit, meansSameUnit } from './purchase-units.ts';
import { buildPurchaseBatch, receiveGoods } from './received-lots.ts';
import { describePostedStock } from './reversal-texts.ts';
import type { Supplier } from './supplier.ts';
import { countedFactor, normalizeGtinDigits } from './values.ts';

export interface PurchasePosting {
  document: PurchaseDocument;
  /** As it is stored, when it has brought its goods before. */
  posted: PurchaseDocument | null;
  supplier: Supplier;
  /** Whatever their status; all of the catalog's when a line is to become a product. */
  products: Iterable<Product>;
  /** Those that this invoice has made so far. */
  movements: readonly InventoryMovement[];
  /** What other invoices brought of the products whose lines are corrected. */
  others: readonly InventoryMovement[];
  now: string;
}

export interface PostedLines {
  items: PurchaseDocumentItem[];
  /** What has to be stored. */
  products: Product[];
  movements: InventoryMovement[];
  warnings: string[];
}

/** Turns an invoice's lines into goods, costs and prices; a line that already brought its goods is only corrected. */
export function postPurchaseLines(posting: PurchasePosting): PostedLines {
  const work: Work = {
    ...posting,
    catalog: new Map([...posting.products].map((product) => [product.id, product])),
    changed: new Map(),
    moved: [],
    warnings: [],
  };
  if (posting.posted && posting.posted.items.length !== posting.document.items.length) {
    refuse(describePostedStock(posting.document));
  }
  const { items: reviewed } = posting.document;
  const before = posting.posted?.items ?? recallCreatingLines(reviewed, work.catalog);
  for (const productId of new Set(before.map((item) => item.productId))) {
    const product = work.catalog.get(productId);
    if (product) correctProduct(work, product, before);
  }
  const items = reviewed.map((item) => postLine(work, item));
  return {
    items,
    products: [...work.changed.values()],
    movements: work.moved,
    warnings: [...new Set(work.warnings)],
  };
}

interface Work extends PurchasePosting {
  /** As the lines so far have left it. */
  catalog: Map<string, Product>;
  changed: Map<string, Product>;
  moved: InventoryMovement[];
  warnings: string[];
}

/** Before its lines are, each of which may be a lot of the same goods. */
function correctProduct(work: Work, product: Product, posted: readonly PurchaseDocumentItem[]): void {
  const { items } = work.document;
  refuseRecount(product, items, posted);
  const corrected = correctSaleUnits(product, { items, posted, isTaken });
  if (corrected !== product) keep(work, corrected);
}

/** Four boxes that came in as 400 gloves, of which ten were used: six boxes would be missing. */
function refuseRecount(
  { id, name, stockQuantity }: Product,
  items: readonly PurchaseDocumentItem[],
  posted: readonly PurchaseDocumentItem[],
): void {
  const own = posted.filter(({ productId }) => productId === id);
  const entered = roundQuantity(sumQuantities(own.map(({ quantityStock }) => quantityStock)));
  if (stockQuantity === entered) return;
  const held = asPlainObject(own[0]?.rawPayload['stockBefore']);
  const isUntouched = stockQuantity === roundQuantity(entered + numberOr(held['stockQuantity'], 0));
  for (const before of own) {
    const { stockUnit } = before;
    const item = items.find(({ lineNumber }) => lineNumber === before.lineNumber);
    // Of another product by now, it has to be reversed: told to keep its unit, it would stay with this one.
    if (item?.productId !== id || !isCountedOtherwise(item, before)) continue;
    // Two boxes that came in beside five gloves, as seven boxes: those five are gloves still.
    if (isUntouched && isSameUnit(item.stockUnit, textOr(held['stockUnit']))) continue;
    refuse(
      `Item ${invoiceLineNumber(item)}: ${name} já teve uso ou outra entrada em ${stockUnit}, e o saldo ficaria errado em ${item.stockUnit}. Mantenha ${stockUnit} nesta nota e acrescente ${item.stockUnit} às formas de venda no cadastro do produto.`,
    );
  }
}

function postLine(work: Work, item: PurchaseDocumentItem): PurchaseDocumentItem {
  const before = work.posted?.items.find(({ lineNumber }) => lineNumber === item.lineNumber);
  if (work.posted && before?.productId !== item.productId) refuse(describePostedStock(work.document));
  const product = before ? work.catalog.get(before.productId) : findOrCreateProduct(work, item);
  // Its product is no longer on this device: nothing of it can be corrected.
  if (!product) return item;
  const movement = findMovement(work, before ?? item, product, before !== undefined);
  const coveredDeficit = movement
    ? correctLine(work, item, product, { movement, posted: before })
    : enterLine(work, item, product);
  return {
    ...item,
    productId: product.id,
    selectedProductName: product.name,
    rawPayload: {
      ...item.rawPayload,
      ...(!before && {
        gaveEan: product.ean === '',
        costsBefore: pickFields(product, COSTS),
        stockBefore: pickFields(product, ['stockQuantity', 'stockUnit']),
      }),
      coveredDeficit: roundQuantity(numberOr(item.rawPayload['coveredDeficit'], 0) + coveredDeficit),
    },
  };
}

function findOrCreateProduct(work: Work, item: PurchaseDocumentItem): Product {
  const { document, catalog, now } = work;
  const linked = catalog.get(item.productId);
  if (isOffered(linked)) return linked;
  const known = findByGtin(catalog, item.ean) ?? findByGtin(catalog, item.eanTributary);
  if (known) return known;
  if (item.resolutionStatus !== 'CRIADO_DO_DOCUMENTO') {
    refuse(`Item ${item.lineNumber} ainda não possui produto resolvido.`);
  }
  const takenCodes = new Set([...catalog.values()].map(({ code }) => code));
  const first = document.items.find((other) => isSameGoods(other, item)) ?? item;
  return (
    catalog.get(createdProductId(document, first)) ??
    createProductFromPurchaseItem({ ...work, item, takenCodes, now })
  );
}

/** Of several that bear it, the one that was added last. */
function findByGtin(catalog: ReadonlyMap<string, Product>, code: string): Product | undefined {
  const gtin = normalizeGtinDigits(code);
  if (!gtin) return undefined;
  return [...catalog.values()].findLast((product) => isOffered(product) && listGtins(product).includes(gtin));
}

function listGtins({ ean, eanAliases, packagings, commercialAliases }: Product): string[] {
  return [
    ean,
    ...eanAliases.map(({ code }) => code),
    ...packagings.flatMap(({ gtin, gtinTributary }) => [gtin, gtinTributary]),
    ...commercialAliases.map(({ gtin }) => gtin),
  ].map(normalizeGtinDigits);
}

/** Only such a product takes in new goods. */
export function isOffered(product: Product | undefined): product is Product {
  return product?.status === 'ATIVO' && !product.deletedAt;
}

/** Goods that came in under an older version's key, or on another device, are those that the line told of then. */
function findMovement(
  { document, movements, now }: Work,
  item: PurchaseDocumentItem,
  product: Product,
  isPosted: boolean,
): InventoryMovement | undefined {
  const key = purchaseMovementKey(document, item, product.id);
  const found = movements.find(({ idempotencyKey }) => idempotencyKey === key);
  if (found || !isPosted) return found;
  const { batchNumber } = buildPurchaseBatch(document, item, now);
  return buildPurchaseInMovement({ document, item, product, batchNumber, now });
}

interface PostedLine {
  movement: InventoryMovement;
  /** As its goods came in, where this invoice told of them. */
  posted: PurchaseDocumentItem | undefined;
}

function correctLine(
  work: Work,
  item: PurchaseDocumentItem,
  product: Product,
  { movement, posted }: PostedLine,
): number {
  const { document, movements, now } = work;
  const ofLine = listMovementsOfLine(movements, document, item, product.id);
  // As the lines so far have left them.
  const current = new Map([...work.others, ...movements, ...work.moved].map((each) => [each.id, each]));
  const others = [...current.values()].filter(
    (other) =>
      !ofLine.includes(other) &&
      other.productId === movement.productId &&
      other.batchNumber === movement.batchNumber,
  );
  const isKnown = ofLine.includes(movement);
  const correction = correctPostedLine({
    ...{ document, item, posted, product, movement, others, now },
    entered: countEntered(isKnown ? ofLine : [movement]),
  });
  const corrected = correction?.product ?? product;
  const taught = posted ? learnFromCorrection(corrected, { ...work, item }, posted) : corrected;
  const priced = applyApprovedPrices(taught, item, now);
  if (priced !== product) keep(work, priced);
  const { movement: described = movement, difference: quantity = 0 } = correction ?? {};
  const isCorrected = described !== movement || quantity !== 0;
  if (described !== movement || (isCorrected && !isKnown)) work.moved.push(described);
  if (quantity !== 0) {
    const { batchNumber } = described;
    work.moved.push(buildPurchaseCorrectionMovement({ document, item, product, batchNumber, quantity, now }));
  }
  work.warnings.push(
    isCorrected
      ? `Item ${invoiceLineNumber(item)} recebeu rastreabilidade NF-e em movimento de estoque já aplicado sem duplicar entrada.`
      : `Item ${invoiceLineNumber(item)} já possuía movimento aplicado; a finalização permaneceu idempotente.`,
  );
  return correction?.coveredDeficit ?? 0;
}

function enterLine(work: Work, item: PurchaseDocumentItem, product: Product): number {
  const { document, now } = work;
  refuseOtherUnit(item, product);
  const lot = buildPurchaseBatch(document, item, now);
  const held = correctMistypedCosts(product, item.realUnitCost);
  const received = receiveGoods(held, lot, now);
  const taught = learnFromPurchase(received.product, { ...work, item }, held);
  keep(work, applyApprovedPrices(taught, item, now));
  work.moved.push(buildPurchaseInMovement({ document, item, product, batchNumber: lot.batchNumber, now }));
  if (item.expiryDate || item.lotNumber) {
    work.warnings.push(
      `Item ${invoiceLineNumber(item)} possui informação de lote/validade e exige rastreabilidade operacional.`,
    );
  }
  return received.coveredDeficit;
}

/**
 * Three bottles beside 49 doses would be 52 bottles. A product that is only called otherwise is counted as before. Where 25
 * doses are sold from each box, "DOSE" isn't what a box is called: two boxes and 50 doses became 52, and a sale took 0,04.
 */
function refuseOtherUnit(item: PurchaseDocumentItem, product: Product): void {
  const { stockQuantity, name, saleUnits } = product;
  const stockUnit = product.stockUnit.trim();
  const factor = countedFactor(item.conversionFactor);
  const isNamedSo = !item.stockUnit.trim() || !stockUnit || meansSameUnit(item.stockUnit, stockUnit);
  // Fifty ampoules beside one box, stocked as "AMP" or "UN" for once, became 51 ampoules. With no box left, each was sold at
  // the price of one.
  const isOther =
    !isNamedSo && !isBoughtAnew(item, product) && costsOtherwise(item.xmlUnitCost, factor, product);
  const isSame = isNamedSo || (isStockUnit(item.stockUnit, stockUnit) && !isOther);
  const isCountedSo = countAsKnown(item, product).conversionFactor === factor;
  const looseParts = isSame
    ? describePartsInBoxes(item, product)
    : describeLooseParts(item.stockUnit, product);
  if (looseParts) refuse(`Item ${invoiceLineNumber(item)}: ${looseParts}`);
  const isSoldOtherwise = saleUnits.some(
    ({ saleUnit, conversionFactorToBase }) =>
      conversionFactorToBase !== 1 && meansSameUnit(saleUnit, item.stockUnit),
  );
  if (isSame || (!isSoldOtherwise && !isOther && (stockQuantity === 0 || isCountedSo))) return;
  const sale = isSoldOtherwise
    ? ''
    : ` Para vender em ${item.stockUnit}, acrescente ${item.stockUnit} às formas de venda no cadastro do produto.`;
  const advice = isOther ? ` ${adviseRecount(item.stockUnit)}` : sale;
  refuse(
    `Item ${invoiceLineNumber(item)}: há ${formatNumberInput(stockQuantity)} ${stockUnit} de ${name} no estoque. Informe quanto vem em ${stockUnit}.${advice}`,
  );
}

function isTaken({ id }: SaleUnit, { priceReviewSaleUnits }: PurchaseDocumentItem): boolean {
  return priceReviewSaleUnits.some(({ saleUnitId, approved }) => approved && saleUnitId === id);
}

function keep({ catalog, changed }: Work, product: Product): void {
  catalog.set(product.id, product);
  changed.set(product.id, product);
}
