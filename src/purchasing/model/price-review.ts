import { isOneMistyped } from '@/catalog/model/mistyped-costs.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import {
  computeSaleUnitPrice,
  normalizeProductSaleUnits,
  pricePerBaseUnit,
} from '@/catalog/model/sale-units.ts';
import { groupBy } from '@/lib/group-by.ts';
import { formatMoneyInput, formatNumberInput, isNumberText, parseMoneyInput } from '@/lib/money-input.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import { findPriceBefore } from './approved-prices.ts';
import { correctSaleUnits } from './corrected-sale-units.ts';
import { recallCreatingLines } from './created-product.ts';
import type { PurchaseDocument } from './document.ts';
import type { PriceReviewSaleUnit, PurchaseDocumentItem } from './document-item.ts';
import { recomputePurchaseItems } from './item-costs.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import { applyMarkup, computeMarkupPercent, countedFactor } from './values.ts';

const DEFAULT_MARKUP = 30;

/** What one way of selling a product costs and earns now that it was bought dearer. */
export interface PriceReviewDraft {
  /** Of the product and its sale unit. */
  reviewKey: string;
  itemLineNumber: number;
  productId: string;
  productName: string;
  saleUnitId: string;
  saleUnitCode: string;
  saleUnitName: string;
  saleUnit: string;
  saleUnitConversionFactorToBase: number;
  pricingPolicy: SaleUnit['pricingPolicy'];
  selected: boolean;
  decision: PriceReviewSaleUnit['decision'];
  reason: string;
  documentQuantity: number;
  documentUnit: string;
  documentUnitCost: number;
  documentTotalCost: number;
  conversionFactor: number;
  stockQuantity: number;
  stockUnit: string;
  previousUnitCost: number;
  nextUnitCost: number;
  costDeltaPercent: number;
  newSaleUnitCost: number;
  previousSalePrice: number;
  previousMarkupPercent: number;
  minMarkupPercent: number;
  suggestedSalePrice: number;
  /** As it is typed. */
  nextSalePrice: string;
  nextMarkupPercent: string;
}

export type PriceReviewEdit =
  | { readonly field: 'selected'; readonly value: boolean }
  | { readonly field: 'nextSalePrice' | 'nextMarkupPercent'; readonly value: string };

/**
 * The products that cost more with this invoice, or something else since it is corrected. `maySuggest`: without the right
 * to it, no price comes selected.
 */
export function buildPriceReviewDrafts(
  document: PurchaseDocument,
  products: readonly Product[],
  maySuggest = true,
): PriceReviewDraft[] {
  const byId = new Map(products.map((product) => [product.id, product]));
  const { downstreamImpact, revisions } = document;
  const posted =
    (downstreamImpact.inventoryApplied && revisions.at(-1)?.items) ||
    recallCreatingLines(document.items, byId);
  const drafts = new Map<string, PriceReviewDraft>();
  const items = recomputePurchaseItems(document.items);
  const decided = revisions
    .flatMap((revision) => revision.items)
    .flatMap((item) => item.priceReviewSaleUnits);
  for (const item of items) {
    const product = byId.get(item.productId);
    if (!product) continue;
    const before = posted.find(({ lineNumber }) => lineNumber === item.lineNumber);
    const corrected = correctSaleUnits(product, { items, posted, isTaken: () => true });
    for (const draft of reviewItem(item, corrected, { posted: before, decided, maySuggest })) {
      const known = drafts.get(draft.reviewKey);
      if (!known || draft.nextUnitCost > known.nextUnitCost) drafts.set(draft.reviewKey, draft);
    }
  }
  return [...drafts.values()].sort(
    (a, b) => a.itemLineNumber - b.itemLineNumber || compareAlphaNumeric(a.saleUnitName, b.saleUnitName),
  );
}

/** Somebody went back to correct a line: the prices typed before hold, or the goods would be sold for the suggested ones. */
export function keepDecidedPrices(
  drafts: readonly PriceReviewDraft[],
  decided: readonly PriceReviewDraft[],
): PriceReviewDraft[] {
  return drafts.map((draft) => {
    const before = decided.find(
      ({ reviewKey, newSaleUnitCost, previousSalePrice }) =>
        reviewKey === draft.reviewKey &&
        newSaleUnitCost === draft.newSaleUnitCost &&
        previousSalePrice === draft.previousSalePrice,
    );
    return {
      ...draft,
      ...(before && pickFields(before, ['selected', 'decision', 'nextSalePrice', 'nextMarkupPercent'])),
    };
  });
}

export function editPriceReviewDraft(draft: PriceReviewDraft, edit: PriceReviewEdit): PriceReviewDraft {
  if (edit.field === 'selected') {
    return { ...draft, selected: edit.value, decision: edit.value ? 'apply_suggested' : 'keep_current' };
  }
  const typed = { ...draft, decision: 'manual', [edit.field]: edit.value } as const;
  const value = parseMoneyInput(edit.value);
  if (value <= 0) return typed;
  const { newSaleUnitCost } = draft;
  return edit.field === 'nextMarkupPercent'
    ? { ...typed, nextSalePrice: writePrice(applyMarkup(newSaleUnitCost, value)) }
    : { ...typed, nextMarkupPercent: writeMarkup(computeMarkupPercent(newSaleUnitCost, value)) };
}

/**
 * Why a box may have come in as one of its pieces: ten typed for a hundred syringes made one of R$ 1,50 cost R$ 16,29. Of goods
 * whose first cost this is, only their price tells.
 */
export function describeDoubt(draft: PriceReviewDraft): string | undefined {
  const { previousUnitCost, previousSalePrice, newSaleUnitCost } = draft;
  if (draft.costDeltaPercent >= 200) return 'O custo ao menos triplicou';
  const isAbovePrice = previousSalePrice > 0 && newSaleUnitCost > previousSalePrice;
  return previousUnitCost === 0 && isAbovePrice ? 'O custo passa do preço atual' : undefined;
}

/** Whether the price would be written as it was typed. */
export function hasUsablePrice({ nextSalePrice, nextMarkupPercent }: PriceReviewDraft): boolean {
  return parseMoneyInput(nextSalePrice) > 0 && isNumberText(nextSalePrice) && isNumberText(nextMarkupPercent);
}

/** Writes the decisions into all lines of their products. */
export function applyPriceReviewDrafts(
  items: readonly PurchaseDocumentItem[],
  drafts: readonly PriceReviewDraft[],
): PurchaseDocumentItem[] {
  const byProduct = groupBy(drafts, ({ productId }) => productId);
  return items.map((item) => {
    const decided = byProduct.get(item.productId)?.map(toDecision);
    if (!decided) return item;
    const approved = decided.find((entry) => entry.approved);
    return {
      ...item,
      priceReviewSaleUnits: decided,
      priceReviewApproved: approved !== undefined,
      ...(approved && {
        salePriceSuggestion: approved.selectedPrice,
        markupSuggestion: approved.selectedMarkupPercent,
      }),
    };
  });
}

/** Last year's decisions would bring last year's prices back. */
export function withoutPriceDecisions(item: PurchaseDocumentItem): PurchaseDocumentItem {
  return { ...item, priceReviewApproved: false, priceReviewSaleUnits: [] };
}

interface ReviewTerms {
  /** The line as it was when its goods came in. */
  posted: PurchaseDocumentItem | undefined;
  /** With this invoice, also before it was corrected. */
  decided: readonly PriceReviewSaleUnit[];
  maySuggest: boolean;
}

function reviewItem(
  item: PurchaseDocumentItem,
  product: Product,
  { posted, decided, maySuggest }: ReviewTerms,
): PriceReviewDraft[] {
  const { realCost, avgCost, lastCost, baseCost } = product;
  const postedCost = posted?.realUnitCost;
  const knownCost = [realCost, avgCost, lastCost].find((cost) => cost > 0) ?? baseCost;
  const previousUnitCost = roundTo(postedCost ?? knownCost, 4);
  // A later purchase has told another cost, which a correction of this one leaves alone.
  const isToldSince = postedCost !== undefined && lastCost !== postedCost;
  const nextUnitCost = roundTo(Math.max(item.realUnitCost, isToldSince ? lastCost : 0), 4);
  // But what was raised for a mistyped one has stayed so: nobody is asked when the next is cheaper.
  if (isToldSince && nextUnitCost >= previousUnitCost) return [];
  // Rounded: the difference of 10.0001 and 10 is a little more than it looks.
  const increase = roundTo(nextUnitCost - previousUnitCost, 6);
  if ((postedCost === undefined ? increase : Math.abs(increase)) <= 1e-4) return [];
  const figures = {
    ...describePurchase(item),
    previousUnitCost,
    nextUnitCost,
    costDeltaPercent: previousUnitCost > 0 ? roundTo((increase / previousUnitCost) * 100, 2) : 100,
  };
  // What the invoice itself made was corrected with its line.
  const isKnown = posted !== undefined && posted.resolutionStatus !== 'CRIADO_DO_DOCUMENTO';
  const drafts = normalizeProductSaleUnits(product).map((unit) => ({
    ...figures,
    ...reviewSaleUnit(unit, product, {
      ownPrice: isKnown ? Math.min(unit.price, findPriceBefore(unit, decided).price) : 0,
      isCheaper: nextUnitCost < previousUnitCost,
      nextUnitCost,
      maySuggest,
    }),
    itemLineNumber: invoiceLineNumber(item),
    productId: product.id,
    productName: item.selectedProductName || product.name,
    reason: '',
  }));
  // Somebody pressed on, and a bottle of R$ 45 was sold for R$ 413,40, the price of a box. Whoever corrects a line has counted it.
  return drafts.map((draft) =>
    posted || !describeDoubt(draft)
      ? draft
      : editPriceReviewDraft(draft, { field: 'selected', value: false }),
  );
}

function describePurchase(item: PurchaseDocumentItem) {
  const { grossTotal, allocatedExtra, allocatedDiscount, xmlUnitCost, quantityPurchase } = item;
  const charged = roundTo(grossTotal + allocatedExtra - allocatedDiscount, 2);
  const documentTotalCost = charged > 0 ? charged : roundTo(xmlUnitCost * quantityPurchase, 2);
  return {
    documentQuantity: quantityPurchase,
    documentUnit: item.purchaseUnit,
    documentUnitCost: roundTo(quantityPurchase > 0 ? documentTotalCost / quantityPurchase : xmlUnitCost, 4),
    documentTotalCost,
    conversionFactor: countedFactor(item.conversionFactor),
    stockQuantity: item.quantityStock,
    stockUnit: item.stockUnit,
  };
}

interface UnitTerms {
  /** No correction makes it cheaper than it was without this invoice. */
  ownPrice: number;
  isCheaper: boolean;
  nextUnitCost: number;
  maySuggest: boolean;
}

function reviewSaleUnit(unit: SaleUnit, product: Product, terms: UnitTerms) {
  const { ownPrice, isCheaper, nextUnitCost, maySuggest } = terms;
  const newSaleUnitCost = pricePerBaseUnit(nextUnitCost, unit);
  const suggestedSalePrice = Math.max(computeSaleUnitPrice(nextUnitCost, unit), ownPrice);
  const rise = roundTo(suggestedSalePrice - unit.price, 4);
  // Two decimals of a markup don't tell a dear price to the cent: R$ 399,90 would be proposed at R$ 399,91.
  const leastChange = 0.009 + newSaleUnitCost / 20_000;
  const isChanged = (isCheaper ? -rise : rise) > leastChange;
  // A glove of R$ 1,50 whose cost was first entered as R$ 0,01 seems to earn 150 times that: the next invoice would make it
  // one of R$ 60. No purchase triples a price that still covers its cost.
  const isMistyped =
    rise > 0 && unit.price > newSaleUnitCost && isOneMistyped(suggestedSalePrice, unit.price);
  const selected = maySuggest && isChanged && !isMistyped;
  const price = selected ? suggestedSalePrice : unit.price;
  const markup =
    computeMarkupPercent(newSaleUnitCost, price) ||
    unit.markupPercent ||
    unit.minMarkupPercent ||
    product.markupPercent;
  return {
    reviewKey: `${product.id}:${unit.id}`,
    saleUnitId: unit.id,
    saleUnitCode: unit.code || product.code,
    saleUnitName: unit.displayName || product.name,
    saleUnit: unit.saleUnit,
    saleUnitConversionFactorToBase: unit.conversionFactorToBase,
    pricingPolicy: unit.pricingPolicy,
    selected,
    decision: selected ? ('apply_suggested' as const) : ('keep_current' as const),
    newSaleUnitCost,
    previousSalePrice: unit.price,
    previousMarkupPercent: unit.markupPercent,
    minMarkupPercent: unit.minMarkupPercent,
    suggestedSalePrice,
    nextSalePrice: writePrice(price),
    nextMarkupPercent: writeMarkup(markup),
  };
}

function toDecision(draft: PriceReviewDraft): PriceReviewSaleUnit {
  const { saleUnitId, saleUnitCode, saleUnitName, saleUnit, pricingPolicy, decision, reason } = draft;
  const { previousMarkupPercent, minMarkupPercent, newSaleUnitCost } = draft;
  return {
    saleUnitId,
    saleUnitCode,
    saleUnitName,
    saleUnit,
    conversionFactorToBase: draft.saleUnitConversionFactorToBase,
    pricingPolicy,
    previousPrice: draft.previousSalePrice,
    previousMarkupPercent,
    minMarkupPercent,
    newBaseUnitCost: draft.nextUnitCost,
    newSaleUnitCost,
    suggestedPrice: draft.suggestedSalePrice,
    selectedPrice: parseMoneyInput(draft.nextSalePrice) || draft.previousSalePrice,
    selectedMarkupPercent: parseMoneyInput(draft.nextMarkupPercent) || previousMarkupPercent,
    approved: draft.selected && hasUsablePrice(draft),
    decision,
    reason,
  };
}

function writePrice(price: number): string {
  return price > 0 ? formatMoneyInput(price) : '';
}

function writeMarkup(percent: number): string {
  return formatNumberInput(percent > 0 ? roundTo(percent, 2) : DEFAULT_MARKUP);
}
