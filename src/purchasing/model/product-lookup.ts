import type { Product } from '@/catalog/model/product-record.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import { createManualEntryItem, type ManualEntryItemInput } from './manual-entry-form.ts';
import { stockedPer } from './open-purchases.ts';
import { meansSameUnit } from './purchase-units.ts';
import { countedFactor, foldKey, tokenSimilarity } from './values.ts';

/** "Flunixina meglumina — Vetnil · 7896017919317 · PRD-104" */
export function productOptionLabel(product: Product): string {
  return offerProduct(product).value;
}

/**
 * For a list of products: choosing one types its label. Renamed since its first purchase, it was found by its former name
 * only, and its next delivery seemed to need a product of its own.
 */
export function offerProduct({ name, canonicalName, code, ean, manufacturer }: Product) {
  const [title = ''] = trimmed([name, canonicalName, code]);
  const others = trimmed([canonicalName, manufacturer, ean, code]).filter((text) => text !== title);
  const detail = others.join(' · ');
  return { value: detail ? `${title} — ${detail}` : title, name: title, detail };
}

/** All that a product can be found by, each once, whatever its case. */
export function productSearchKeys(product: Product): string[] {
  const { id, name, canonicalName, code, ean, eanAliases, packagings, commercialAliases } = product;
  return distinct([
    id,
    productOptionLabel(product),
    name,
    canonicalName,
    code,
    ean,
    ...eanAliases.flatMap((alias) => [alias.code, alias.supplierItemCode]),
    ...packagings.flatMap((packaging) => [
      packaging.id,
      packaging.description,
      packaging.gtin,
      packaging.gtinTributary,
      packaging.supplierItemCode,
    ]),
    ...commercialAliases.flatMap((alias) => [
      alias.name,
      alias.gtin,
      alias.supplierItemCode,
      alias.sourceDescription,
    ]),
  ]);
}

/** The clinic's code of the product, then its suppliers'. */
export function productCodeCandidates(product: Product): string[] {
  const { code, eanAliases, packagings, commercialAliases } = product;
  const known = [...eanAliases, ...packagings, ...commercialAliases];
  return distinct([code, ...known.map(({ supplierItemCode }) => supplierItemCode)]);
}

/** What was typed has to be just what the list offers: half a name must not link a line. */
export function findProductByLookup(products: readonly Product[], text: string): Product | undefined {
  const sought = text.trim();
  if (!sought) return undefined;
  return products.find((product) => {
    const { id, name, canonicalName, code, ean } = product;
    return [id, productOptionLabel(product), name, canonicalName, code, ean].some(
      (key) => key.trim() === sought,
    );
  });
}

export const findProductByAnyKey = findByKeys(productSearchKeys);
export const findProductBySupplierCode = findByKeys(productCodeCandidates);

const FILLED = ['supplierItemCode', 'description', 'ean', 'purchaseUnit', 'unitCost', 'ncm', 'cfop'] as const;

/** The row of a paper invoice, filled from the catalog. Its cost is that of its unit, a box of twelve. */
export function applyProductToManualItem(
  typedRow: ManualEntryItemInput,
  product: Product,
  typedCode = '',
): ManualEntryItemInput {
  const row = forgetProduct(typedRow);
  const { name, canonicalName, code, ean, purchaseUnit, unit, ncm, cfop } = product;
  const first = (...texts: readonly (string | undefined)[]) => trimmed(texts)[0] ?? '';
  const blank = createManualEntryItem();
  // Typed from the paper, unit and cost stand when another product is picked: the debt is what the paper says.
  const boughtAs =
    row.purchaseUnit === blank.purchaseUnit ? first(purchaseUnit, unit, 'UN') : row.purchaseUnit;
  const cost = manualItemUnitCost(product, boughtAs);
  const known = {
    supplierItemCode: first(typedCode, productCodeCandidates(product)[0], row.supplierItemCode),
    description: first(name, canonicalName, code, row.description),
    ean: first(ean, row.ean),
    purchaseUnit: boughtAs,
    unitCost: row.unitCost === blank.unitCost && cost > 0 ? formatNumberInput(cost) : row.unitCost,
    ncm: first(ncm, row.ncm),
    cfop: first(cfop, row.cfop),
  };
  const pickedBy = typedCode ? 'supplierItemCode' : 'description';
  const filled = FILLED.filter((field) => field !== pickedBy && known[field] !== row[field]);
  return { ...row, ...known, filled };
}

/** What a product filled in goes with it: by its barcode or code, other goods would enter its stock. */
export function forgetProduct(row: ManualEntryItemInput): ManualEntryItemInput {
  return { ...row, ...pickFields(createManualEntryItem(), row.filled ?? []), filled: [] };
}

/**
 * Whether a row may be of the product that its code names. Another supplier has the same "789" for other goods: typed after
 * them, it made gloves of ten syringes.
 */
export function mayBeOf(
  product: Product,
  { description, filled }: ManualEntryItemInput,
  products: readonly Product[],
): boolean {
  if (!description.trim() || filled?.includes('description')) return true;
  const named = findProductByAnyKey(products, description);
  if (named) return named.id === product.id;
  return productSearchKeys(product).some((key) => tokenSimilarity(key, description) > 0);
}

/** A cost that the product filled in goes with its unit: a box would enter at the price of one bottle. */
export function changeManualUnit(
  row: ManualEntryItemInput,
  purchaseUnit: string,
  products: readonly Product[],
): ManualEntryItemInput {
  const filled = (row.filled ?? []).filter((field) => field !== 'purchaseUnit');
  const product = filled.includes('unitCost') ? findProductByAnyKey(products, row.description) : undefined;
  const unitCost = product ? formatNumberInput(manualItemUnitCost(product, purchaseUnit)) : row.unitCost;
  return { ...row, purchaseUnit, unitCost, filled };
}

/** Typed or scanned of another product: with its barcode or code, the goods would go into its stock. */
export function withoutOthersCodes(
  row: ManualEntryItemInput,
  product: Product,
  products: readonly Product[],
): ManualEntryItemInput {
  const isOthers = (bearer: Product | undefined) => bearer !== undefined && bearer.id !== product.id;
  return {
    ...row,
    ...(isOthers(findProductByAnyKey(products, row.ean)) && { ean: '' }),
    ...(isOthers(findProductBySupplierCode(products, row.supplierItemCode)) && { supplierItemCode: '' }),
  };
}

/** 0 for a box of which nobody knows how much it holds. As it was last bought, one counts as it did then. */
function manualItemUnitCost(product: Product, unit: string): number {
  const { lastCost, realCost, avgCost, baseCost, purchaseUnit, conversionFactor } = product;
  const cost = [lastCost, realCost, avgCost].find((each) => each > 0) ?? baseCost;
  const isBoughtSo = unit.trim() === '' || meansSameUnit(unit, purchaseUnit);
  const count = isBoughtSo ? countedFactor(conversionFactor) : (stockedPer(unit, product) ?? 0);
  return roundTo(cost * count, 4);
}

/** The catalog's keys are gathered once, not at every letter typed. */
function findByKeys(listKeys: (product: Product) => string[]) {
  const indexes = new WeakMap<readonly Product[], ReadonlyMap<string, Product>>();
  return (products: readonly Product[], text: string): Product | undefined => {
    const index = indexes.get(products) ?? indexByKeys(products, listKeys);
    indexes.set(products, index);
    return index.get(foldKey(text));
  };
}

/** Of several products with the same key the first is found. */
function indexByKeys(products: readonly Product[], listKeys: (product: Product) => string[]) {
  const keys = products.flatMap((product) =>
    listKeys(product).map((key) => [foldKey(key), product] as const),
  );
  // An EAN pasted as a mark without width is none: each emptied description would find its product.
  return new Map(keys.filter(([key]) => key).reverse());
}

function distinct(texts: readonly (string | undefined)[]): string[] {
  const known = new Map<string, string>();
  for (const text of trimmed(texts)) if (!known.has(foldKey(text))) known.set(foldKey(text), text);
  return [...known.values()];
}

function trimmed(texts: readonly (string | undefined)[]): string[] {
  return texts.map((text) => text?.trim() ?? '').filter(Boolean);
}
