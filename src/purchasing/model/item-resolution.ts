/*
 * Matches the lines of a purchase invoice to catalog products and recounts each matched line in
 * its product's units. autoResolvePurchaseDocument hands the lines to resolveItem, which asks
 * autoResolvePurchaseItem for a match and lays the fields from countAsProduct over the line. A
 * match by barcode or code sets the line's product, while one by name fills only the suggestion
 * fields. Products are searched in list order, so the first that fits wins. The results are new
 * objects, and the given document and lines stay unchanged.
 */
import type { Product } from '@/catalog/model/product-record.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { findsWords, foldSearchText } from '@/lib/search-text.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { ItemResolutionStatus, ItemResolutionStrategy, PurchaseDocumentItem } from './document-item.ts';
import { hasDownstreamImpact } from './document-status.ts';
import { asInvoiced, keepInvoiced } from './invoiced-line.ts';
import { evaluateItemIdentification } from './item-identification.ts';
import { type OperationalProfile, resolveOperationalProfile } from './operational-profile.ts';
import { describeFactor, describeWay } from './purchase-units.ts';
import {
  applyMarkup,
  collectItemGtins,
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  normalizeForMatching,
  normalizeGtin,
  normalizeGtinDigits,
  tokenSimilarity,
} from './values.ts';

const LOWEST_SIMILARITY = 0.55;

/**
 * A product is present for a link and for a mere suggestion, so callers must read the status
 * before they treat it as linked.
 */
export interface ItemResolution {
  product?: Product | undefined;
  status: ItemResolutionStatus;
  strategy: ItemResolutionStrategy;
}

/** Finds the product that a supplier's line means: by barcode, by code, or as a guess by its name. */
export function autoResolvePurchaseItem(
  item: PurchaseDocumentItem,
  products: readonly Product[],
): ItemResolution {
  // An EAN with no usable digits is dropped here, before both the conflict check and the
  // collecting of codes.
  const ean = normalizeGtinDigits(item.ean) && item.ean;
  // A conflict ends the search at once: neither the supplier's code nor the name may link such a
  // line.
  if (evaluateItemIdentification({ ...item, ean }, products).status === 'GTIN_CONFLITANTE') {
    return { status: 'DIVERGENTE', strategy: 'unresolved' };
  }
  const codes = collectItemGtins({ ...item, ean });
  // Without a product this yields undefined, which lets the ?? chain below go on to the next,
  // weaker way.
  const linkedBy = (strategy: ItemResolutionStrategy, product: Product | undefined) =>
    product && ({ product, status: 'AUTO_VINCULADO', strategy } satisfies ItemResolution);
  // The whole catalog is searched for a product's own barcode before any alias counts, so a later
  // product with the code as its EAN beats an earlier one that has it as an alias.
  return (
    linkedBy('ean', codes.length > 0 ? products.find(bearsOwn(codes)) : undefined) ??
    linkedBy('ean_alias', codes.length > 0 ? products.find(bearsFurther(codes)) : undefined) ??
    linkedBy('supplier_code', matchProductBySupplierCode(products, item.supplierItemCode)) ??
    suggestByName(item, products) ?? { status: 'PENDENTE_SEM_VINCULO', strategy: 'unresolved' }
  );
}

export function matchProductBySupplierCode(
  products: readonly Product[],
  supplierItemCode: string,
): Product | undefined {
  // A code that normalizes to nothing matches nothing; otherwise it would equal the first product
  // without a code.
  const code = normalizeForMatching(supplierItemCode);
  return code ? products.find((product) => normalizeForMatching(product.code) === code) : undefined;
}

/** Links the lines of an invoice that has moved nothing yet, and counts them as the catalog does. */
export function autoResolvePurchaseDocument(
  document: PurchaseDocument,
  products: readonly Product[],
): PurchaseDocument {
  if (hasDownstreamImpact(document)) return document;
  return { ...document, items: document.items.map((item) => resolveItem(item, products)) };
}

function bearsOwn(codes: readonly string[]) {
  return ({ ean }: Product) => codes.includes(normalizeGtin(ean));
}

function bearsFurther(codes: readonly string[]) {
  return ({ eanAliases, packagings, commercialAliases }: Product) =>
    [
      ...eanAliases.map(({ code }) => code),
      ...packagings.flatMap(({ gtin, gtinTributary }) => [gtin, gtinTributary]),
      ...commercialAliases.map(({ gtin }) => gtin),
    ].some((code) => codes.includes(normalizeGtin(code)));
}

function suggestByName(
  { description }: PurchaseDocumentItem,
  products: readonly Product[],
): ItemResolution | undefined {
  // Invoices come without accents: "VACINA TRIPLICE EQUINA" was taken for the clinic's "Vacina Antirrábica Equina".
  const words = foldSearchText(description);
  let best: { product: Product; score: number } | undefined;
  for (const product of products) {
    const name = foldSearchText(product.name);
    // Of as many mL, and as strong, "Acepromazina 1% 20 mL" was taken for "Detomidina 1% 20 mL".
    const [noun = ''] = name.split(/\s+/);
    // The first word of the product's name is a condition, not part of the score: without it, no
    // likeness of the rest helps.
    if (!findsWords(noun)(words)) continue;
    const score = tokenSimilarity(name, words);
    // A score of exactly 0.55 is enough. Of two products at 0.7 the earlier stays, since only a
    // higher score replaces the best.
    if (score >= LOWEST_SIMILARITY && score > (best?.score ?? 0)) best = { product, score };
  }
  return best && { product: best.product, status: 'SUGERIDO_PENDENTE_CONFIRMACAO', strategy: 'similarity' };
}

function resolveItem(resolved: PurchaseDocumentItem, products: readonly Product[]): PurchaseDocumentItem {
  // What a person has linked, or wants created, no barcode links otherwise.
  const isDecided = isOneOf(['VINCULO_MANUAL', 'CRIADO_DO_DOCUMENTO'], resolved.resolutionStatus);
  const item = isDecided ? resolved : asInvoiced(resolved);
  // This runs for decided lines too, but their product, status and strategy are then left out of
  // the result.
  const resolution = autoResolvePurchaseItem(item, products);
  const { status: identificationStatus, notes: identificationNotes } = evaluateItemIdentification(
    item,
    products,
  );
  const ownProduct = products.find(({ id }) => id === item.productId);
  const found = isDecided ? undefined : resolution.product;
  // A certain match replaces the product that the line had; a guess or no match leaves it in
  // place.
  const linked = resolution.status === 'AUTO_VINCULADO' && found ? found : ownProduct;
  // A suggested product counts the line only where it has none of its own. Linked to A while the
  // name suggests B, it is counted as A and shows B as the suggestion.
  const reference = linked ?? found;
  const isSuggested = resolution.status === 'SUGERIDO_PENDENTE_CONFIRMACAO';
  return {
    ...item,
    ...(linked && { productId: linked.id, selectedProductName: linked.name }),
    ...(isSuggested && found && { suggestionProductId: found.id, suggestionProductName: found.name }),
    ...(reference && countAsProduct(item, reference, linked)),
    identificationStatus,
    identificationNotes,
    ...(!isDecided && { resolutionStatus: resolution.status, resolutionStrategy: resolution.strategy }),
  };
}

/** The line in the product's units, with what follows from them. */
export function countAsProduct(
  item: PurchaseDocumentItem,
  product: Product,
  linked: Product | undefined,
): Partial<PurchaseDocumentItem> {
  const profile = resolveOperationalProfile(item, product);
  // These three are taken out so that spreading the units below doesn't write them onto the line.
  const { source, isAsked, isUnlikely: _doubt, ...units } = profile;
  const realUnitCost = computeRealUnitCost(item, units.conversionFactor);
  // A validity of 24 months asks for lot and expiry alike; requiresExpirationDate alone asks only
  // for the expiry.
  const hasShelfLife = product.validityMonths > 0;
  // Goods that came without the date that their product asks for would count as unusable, with no way to enter it.
  const requiresExpiry = hasShelfLife || product.requiresExpirationDate;
  // Tracking that the line already requires is never switched off here, and the rotation policy
  // changes only where an expiry is required.
  return {
    canonicalProductId: product.canonicalProductId || product.id,
    canonicalProductName: product.canonicalName || product.name,
    ...units,
    tributaryUnit: item.tributaryUnit || units.stockUnit,
    packagingDescription: describeWay(units),
    conversionFactorSource: source,
    conversionFactorValidationStatus: isAsked ? 'PENDENTE_CONFIRMACAO' : 'VALIDADO',
    conversionFactorNotes: explainFactor(item, profile),
    quantityStock: computeStockQuantity(item.quantityPurchase, units.conversionFactor),
    realUnitCost,
    ...suggestSalePrice(item, realUnitCost, linked),
    requiresLotTracking:
      item.requiresLotTracking || product.controlado || product.requiresLot || hasShelfLife,
    requiresExpiryTracking: item.requiresExpiryTracking || requiresExpiry,
    ...(requiresExpiry && { rotationPolicy: 'FEFO' }),
    rawPayload: keepInvoiced(item),
  };
}

function explainFactor(
  item: PurchaseDocumentItem,
  { source, isAsked, ...units }: OperationalProfile,
): string {
  const { purchaseUnit, stockUnit, conversionFactor } = units;
  // An open question goes before the factor's source, as the note must then tell what to type.
  if (isAsked) {
    const ofOne = `Ou digite em "Qtd. por ${purchaseUnit}" quanto vem em 1 ${purchaseUnit}`;
    const pieces = `${formatNumberInput(item.quantityPurchase)} ${stockUnit}`;
    // For 10 bought, stocked in UN at a factor of 20, the note offers 1 if there are only 10 UN in
    // all. At a factor of 1 that hint would change nothing.
    return conversionFactor === 1 ? `${ofOne}.` : `${ofOne}: 1, se ao todo são só ${pieces}.`;
  }
  if (source === 'PRODUCT_DEFAULT') return 'Fator atualizado a partir do cadastro atual do produto.';
  if (source !== 'PRODUCT_PACKAGING') return item.conversionFactorNotes;
  return `Fator atualizado a partir da embalagem cadastrada ${describeWay(units)}: ${describeFactor(units, conversionFactor)}.`;
}

/** What the product sells for already, or else the line's own suggestion. */
function suggestSalePrice(item: PurchaseDocumentItem, unitCost: number, linked: Product | undefined) {
  // Only a linked product's price counts, not a suggested one's. With 0 there and 30 on the line,
  // 30 is taken; with neither above zero, the markup is put on the unit cost.
  const salePriceSuggestion =
    [linked?.salePrice ?? 0, item.salePriceSuggestion].find((price) => price > 0) ??
    applyMarkup(unitCost, item.markupSuggestion);
  // The markup is worked out again from the chosen price, so that the two agree; without a price
  // the line keeps its own.
  return {
    salePriceSuggestion,
    markupSuggestion:
      salePriceSuggestion > 0 ? computeMarkupPercent(unitCost, salePriceSuggestion) : item.markupSuggestion,
  };
}
