/*
 * Decides under which catalog entry and key an encounter's line counts in reports, so that
 * duplicates of a product add up together. The canonicalizer does its work once, on creation: it
 * follows the links between products, then groups the products that share a barcode and picks the
 * strongest of each group by score. Resolving is then a lookup in those maps, in which a link goes
 * before a barcode. resolveItemIdentity asks it about lines of type product and turns the answer
 * into a key, a name and a code; lines of other types go by what they carry themselves.
 */
import type { Product } from '@/catalog/model/product-record.ts';
import { positiveOrZero } from '@/catalog/model/quantity.ts';
import type { EncounterItem, EncounterItemType } from '@/encounters/domain/model/item.ts';
import { groupBy } from '@/lib/group-by.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { firstNonBlankText } from '@/lib/values.ts';

/** The product that stands for another in reports. Its id may name one that is missing here. */
export interface CanonicalProductRef {
  product: Product | undefined;
  canonicalId: string;
}

export interface ProductCanonicalizer {
  resolve: (productId: string) => CanonicalProductRef;
}

/** What a line counts under. */
export interface ItemIdentity {
  itemKey: string;
  /**
   * The canonical or catalog id, else the line's own name, else 'unknown', so it need not exist in
   * the catalog.
   */
  itemId: string;
  itemName: string;
  itemCode: string;
  product: Product | undefined;
}

const SHORTEST_GTIN = 8;
const nameCollator = new Intl.Collator('pt-BR');

/** Finds the one entry under which the duplicates of a product count: by what somebody linked, else by barcode. */
export function createProductCanonicalizer(products: readonly Product[]): ProductCanonicalizer {
  const byId = new Map(products.map((product) => [product.id, product]));
  const linked = new Map(products.map((product) => [product.id, followLinks(product, byId)]));
  const byBarcode = new Map<string, CanonicalProductRef>();
  // One pair for each product and barcode, so a product can meet its duplicates through any of its
  // codes.
  const scanned = products.flatMap((product) => barcodesOf(product).map((gtin) => ({ gtin, product })));
  for (const group of groupBy(scanned, ({ gtin }) => gtin).values()) {
    if (group.length < 2) continue;
    // The candidates are where the links lead, not the scanned products themselves: if A and B
    // share a code and B is linked to C, then A is weighed against C.
    const best = group.map(({ product }) => refOf(product)).reduce(betterOf);
    for (const { product } of group) byBarcode.set(product.id, best);
  }

  function refOf(product: Product): CanonicalProductRef {
    return linked.get(product.id) ?? { product, canonicalId: product.id };
  }

  return {
    resolve(productId) {
      const product = byId.get(productId);
      if (!product) return { product: undefined, canonicalId: productId };
      const link = refOf(product);
      // A link that leads elsewhere wins; the barcode is asked only for a product that stands for
      // itself.
      return link.canonicalId === productId ? (byBarcode.get(productId) ?? link) : link;
    },
  };
}

/** A link to a product that isn't here still groups the lines; the last one found names them. */
function followLinks(start: Product, byId: ReadonlyMap<string, Product>): CanonicalProductRef {
  const visited = new Set([start.id]);
  let product = start;
  for (;;) {
    const nextId = firstNonBlankText(product.canonicalProductId);
    // A blank link, a link to itself or one back to a visited product ends the walk. Without the
    // visited ids a circle of links would loop forever.
    if (nextId === '' || visited.has(nextId)) return { product, canonicalId: product.id };
    visited.add(nextId);
    const next = byId.get(nextId);
    if (!next) return { product, canonicalId: nextId };
    product = next;
  }
}

function barcodesOf(product: Product): string[] {
  const codes = [
    product.ean,
    ...product.eanAliases.map(({ code }) => code),
    ...product.packagings.flatMap(({ gtin, gtinTributary }) => [gtin, gtinTributary]),
    ...product.commercialAliases.map(({ gtin }) => gtin),
  ];
  const digits = codes.map((code) => onlyDigits(code ?? ''));
  // The length check also drops codes without digits. The Set matters to the grouping: a code
  // listed both as ean and as gtin would otherwise make a group of two out of one product.
  return [...new Set(digits.filter((code) => code.length >= SHORTEST_GTIN))];
}

function betterOf(best: CanonicalProductRef, other: CanonicalProductRef): CanonicalProductRef {
  const byScore = scoreOf(other.product) - scoreOf(best.product);
  if (byScore !== 0) return byScore > 0 ? other : best;
  // On equal scores the later update wins if both dates can be read; a missing one parses to NaN.
  // With just one readable date the entry held so far stays, and with none, or equal ones, the ids
  // decide.
  const [bestTime, otherTime] = [best, other].map(({ product }) => Date.parse(product?.updatedAt ?? ''));
  const areReadable = Number.isFinite(bestTime) && Number.isFinite(otherTime);
  if (areReadable && bestTime !== otherTime) return Number(otherTime) > Number(bestTime) ? other : best;
  if (!areReadable && (Number.isFinite(bestTime) || Number.isFinite(otherTime))) return best;
  return nameCollator.compare(other.canonicalId, best.canonicalId) < 0 ? other : best;
}

function scoreOf(product: Product | undefined): number {
  if (!product) return 0;
  // Each merit outweighs all those below it together: an undeleted product with nothing else has
  // 1000, a deleted one with all the rest 500 + 200 + 50 + 20 + 10 = 780.
  const merits: readonly (readonly [boolean, number])[] = [
    [!product.deletedAt, 1000],
    [product.status === 'ATIVO', 500],
    [firstNonBlankText(product.canonicalProductId) === product.id, 200],
    [firstNonBlankText(product.canonicalName) !== '', 50],
    [positiveOrZero(product.stockQuantity) > 0, 20],
    [catalogCostOf(product) > 0, 10],
  ];
  return merits.reduce((score, [holds, points]) => score + (holds ? points : 0), 0);
}

/** Per stock unit; 0 where the catalog knows none. */
export function catalogCostOf(product: Product | undefined): number {
  if (!product) return 0;
  const { realCost, avgCost, lastCost, baseCost } = product;
  // The order is the preference: a realCost of 0 and an avgCost of 12 give 12.
  return [realCost, avgCost, lastCost, baseCost].map(positiveOrZero).find((cost) => cost > 0) ?? 0;
}

const NO_NAME = 'Item sem nome';
const NO_CODE = '—';

export function resolveItemIdentity(item: EncounterItem, canonicalizer: ProductCanonicalizer): ItemIdentity {
  const { type, catalogItemId, catalogItemName, catalogItemCode } = item;
  if (type !== 'product')
    return {
      ...keyOf(type, catalogItemId || catalogItemName),
      itemName: catalogItemName || NO_NAME,
      itemCode: catalogItemCode || NO_CODE,
      product: undefined,
    };
  const { product, canonicalId } = canonicalizer.resolve(catalogItemId);
  const names = [product?.canonicalName, product?.name];
  // Once another entry stands for the product, that entry's name and code go first, so that its
  // lines read alike; otherwise the line keeps what was written on it.
  const isRedirected = canonicalId !== '' && canonicalId !== catalogItemId;
  return {
    ...keyOf(type, canonicalId || catalogItemName),
    itemName: firstNonBlankText(
      ...(isRedirected ? [...names, catalogItemName] : [catalogItemName, ...names]),
      NO_NAME,
    ),
    itemCode: firstNonBlankText(
      ...(isRedirected ? [product?.code, catalogItemCode] : [catalogItemCode, product?.code]),
      NO_CODE,
    ),
    product,
  };
}

function keyOf(type: EncounterItemType, known: string): Pick<ItemIdentity, 'itemKey' | 'itemId'> {
  // The type in the key keeps lines of two types apart even if they share an id or name. Lines
  // with neither fall together under one 'unknown' per type.
  const itemId = known || 'unknown';
  return { itemKey: `${type}:${itemId}`, itemId };
}
