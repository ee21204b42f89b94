/*
 * Writes into a product what one invoice line taught about it, and takes that out again when the
 * invoice is reversed. On the way in, one packaging is built from the line, and the barcode and
 * the commercial name are tied to it by its id. That id begins with the document key and the line
 * number, and on the way back this beginning is what tells which entries the invoice brought.
 * Changes to how ids are built therefore touch both directions. The product passed in stays as it
 * was, and a new one is returned.
 */
import type {
  Product,
  ProductCommercialAlias,
  ProductEanAlias,
  ProductPackaging,
} from '@/catalog/model/product-record.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { asInvoiced } from './invoiced-line.ts';
import { countAsKnown } from './operational-profile.ts';
import { describeWay, meansSameUnit } from './purchase-units.ts';
import type { Supplier } from './supplier.ts';
import { normalizeGtinDigits } from './values.ts';

export interface PackedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  supplier: Supplier;
  /**
   * Stamps whatever the line adds, so that packaging, barcode and name bear one instant.
   */
  now: string;
}

/** The product learns how this supplier packs and names it: the next invoice then finds it by itself. */
export function registerPurchasePackaging(product: Product, line: PackedLine): Product {
  const { item } = line;
  // The first field that is filled wins, and the tributary barcode comes last. Where this ends in
  // '', no barcode is added and the name is matched by its id alone.
  const gtin = normalizeGtinDigits(item.packagingGtin || item.ean || item.eanTributary);
  const packaging = buildPackaging(product, line, gtin);
  const alias = buildCommercialAlias(product, line, gtin, packaging);
  const bears = (code: string) => normalizeGtinDigits(code) === gtin;
  // A code is new if neither the product's own barcode nor an alias bears it. Both sides are
  // normalized, so a mere difference in writing adds no second alias.
  const isNewCode = gtin !== '' && !bears(product.ean) && !product.eanAliases.some(({ code }) => bears(code));
  // One name per barcode is enough: a line that brings a known barcode under another description
  // adds nothing, and the name already there is not rewritten.
  const isKnownName = product.commercialAliases.some(
    (known) => known.id === alias.id || (gtin !== '' && bears(known.gtin)),
  );
  return {
    ...product,
    packagings: addPackaging(product.packagings, packaging),
    eanAliases: isNewCode
      ? [...product.eanAliases, buildEanAlias(line, gtin, packaging)]
      : product.eanAliases,
    commercialAliases: isKnownName ? product.commercialAliases : [...product.commercialAliases, alias],
    canonicalName: product.canonicalName || product.name,
    canonicalProductId: product.canonicalProductId || product.id,
    equivalencePolicy: product.equivalencePolicy || 'OPERACIONAL_EQUIVALENTE',
  };
}

/**
 * The barcodes that somebody linked to this product for an invoice that was reversed since. Xylazine linked to dipyrone by
 * mistake would go on coming in as dipyrone, unasked. A factor that was typed stays with a code that is the product's own.
 */
export function forgetLinkedCodes(
  product: Product,
  { documentKey }: PurchaseDocument,
  returned: readonly PurchaseDocumentItem[],
): Product {
  // Lines that were resolved in another way leave no place behind, and without places everything
  // below is kept.
  const linked = returned.filter(({ resolutionStatus }) => resolutionStatus === 'VINCULO_MANUAL');
  const places = linked.map((item) => placeOf(documentKey, item));
  // Bought on paper before, it took the first barcode for its own. One that somebody typed there stays.
  const tookCode = linked.some(({ rawPayload }) => rawPayload['gaveEan'] === true);
  const ownCode = normalizeGtinDigits(product.ean);
  // A typed factor outlives the reversal while its barcode is the product's own, but not if the
  // product got that barcode from this very invoice.
  const typed = product.packagings.filter(
    ({ isFactorTyped, gtin }) => isFactorTyped && !tookCode && gtin !== '' && gtin === ownCode,
  );
  // An alias without a packaging id falls back to '', which begins with no place, so it stays.
  const isKept = (id = '') =>
    typed.some((packaging) => packaging.id === id) || !places.some((place) => id.startsWith(place));
  // The product's own barcode is emptied below only if it was taken from this invoice and one of
  // the packagings dropped here bears it.
  const forgotten = product.packagings.filter(({ id }) => !isKept(id)).map(({ gtin }) => gtin);
  return {
    ...product,
    ean: tookCode && forgotten.includes(ownCode) ? '' : product.ean,
    packagings: product.packagings.filter(({ id }) => isKept(id)),
    eanAliases: product.eanAliases.filter(({ packagingId }) => isKept(packagingId)),
    commercialAliases: product.commercialAliases.filter(({ packagingId }) => isKept(packagingId)),
  };
}

function placeOf(documentKey: string, { lineNumber }: PurchaseDocumentItem): string {
  return `purchase-packaging:${documentKey}:${lineNumber}:`;
}

/** Any new barcode, and what somebody typed of this supplier's code. */
function addPackaging(packagings: ProductPackaging[], packaging: ProductPackaging): ProductPackaging[] {
  const { isFactorTyped, gtin, supplierItemCode, packagingUnit, conversionFactorToBase, updatedAt } =
    packaging;
  const ofCode = packagings.filter((known) => normalizeGtinDigits(known.gtin) === gtin);
  // Without a typed factor, a packaging is added just for a barcode that no other packaging bears.
  // What is known of that barcode is left as it is, even if this line counts otherwise.
  if (!isFactorTyped) return gtin === '' || ofCode.length > 0 ? packagings : [...packagings, packaging];
  // A typed factor corrects a packaging of the same barcode, or one without a barcode if the line
  // has none. Supplier code and unit must agree too: a box of 12 and a blister of 10 stay two
  // packagings.
  const known = ofCode.find(
    (each) => each.supplierItemCode === supplierItemCode && meansSameUnit(each.packagingUnit, packagingUnit),
  );
  if (!known) return [...packagings, packaging];
  // The id stays that of the line which first brought the packaging, so a later reversal of the
  // correcting invoice does not remove it by its place.
  const corrected = { ...known, conversionFactorToBase, isFactorTyped, updatedAt };
  return packagings.map((each) => (each === known ? corrected : each));
}

function buildPackaging(
  product: Product,
  { document, item, supplier, now }: PackedLine,
  gtin: string,
): ProductPackaging {
  const { packagings } = product;
  const { stockUnit, conversionFactor } = item;
  const invoiced = asInvoiced(item);
  const known = countAsKnown(invoiced, product);
  // A typed factor is worth remembering only if the product could not have told it. If 12 was
  // typed and countAsKnown gives 12 without asking, isFactorTyped stays false and addPackaging
  // treats the line like any other.
  const isNews = known.isAsked || known.conversionFactor !== conversionFactor;
  const isTyped = document.origin === 'xml_nfe' && item.conversionFactorSource === 'MANUAL_OVERRIDE';
  return {
    id: `${placeOf(document.documentKey, item)}${gtin || 'sem-gtin'}:${invoiced.purchaseUnit}:${roundTo(conversionFactor, 6)}`,
    description: describeWay(item),
    packagingUnit: invoiced.purchaseUnit,
    baseUnit: stockUnit,
    conversionFactorToBase: conversionFactor,
    isFactorTyped: isTyped && isNews,
    gtin,
    gtinTributary: normalizeGtinDigits(item.eanTributary),
    supplierId: supplier.id,
    supplierItemCode: item.supplierItemCode,
    brand: item.commercialBrand,
    manufacturer: item.commercialManufacturer,
    isDefaultPurchase: !packagings.some(({ isDefaultPurchase }) => isDefaultPurchase),
    isDefaultSale: conversionFactor === 1 && !packagings.some(({ isDefaultSale }) => isDefaultSale),
    active: true,
    source: sourceOf(document),
    createdAt: now,
    updatedAt: now,
  };
}

function buildEanAlias(
  { document, now }: PackedLine,
  code: string,
  packaging: ProductPackaging,
): ProductEanAlias {
  // Unit, factor and supplier are copied from the packaging, not read from the line again, so that
  // barcode and packaging cannot disagree. A factor of 1 marks the code as that of the base unit,
  // 12 as that of a purchase package.
  const { conversionFactorToBase, brand, manufacturer, supplierId, supplierItemCode } = packaging;
  return {
    code,
    source: sourceOf(document),
    createdAt: now,
    packagingId: packaging.id,
    gtinType: conversionFactorToBase === 1 ? 'GTIN_UNIDADE_BASE' : 'GTIN_EMBALAGEM_COMPRA',
    packagingDescription: packaging.description,
    packagingUnit: packaging.packagingUnit,
    baseUnit: packaging.baseUnit,
    conversionFactorToBase,
    brand,
    manufacturer,
    supplierId,
    supplierItemCode,
    isOperationallyEquivalent: true,
    auditReason: `Alias comercial confirmado na entrada ${document.documentKey}.`,
  };
}

function buildCommercialAlias(
  product: Product,
  { document, item, supplier, now }: PackedLine,
  gtin: string,
  packaging: ProductPackaging,
): ProductCommercialAlias {
  // With a barcode, the same goods get the same id from any supplier. Without one, supplier, item
  // code and description together make the id, so the next invoice with the same three is
  // recognized as a known name.
  const terms = gtin || `${supplier.id}:${item.supplierItemCode}:${item.description}`;
  return {
    id: item.commercialAliasId || `alias:${product.id}:${terms}`,
    name: item.commercialAliasDescription || item.description,
    brand: item.commercialBrand,
    manufacturer: item.commercialManufacturer,
    supplierId: supplier.id,
    supplierItemCode: item.supplierItemCode,
    gtin,
    packagingId: packaging.id,
    packagingDescription: packaging.description,
    conversionFactorToBase: item.conversionFactor,
    sourceDescription: item.rawDescription || item.description,
    source: sourceOf(document),
    active: true,
    createdAt: now,
    updatedAt: now,
  };
}

function sourceOf({ origin }: PurchaseDocument): 'manual' | 'xml' {
  // Every origin other than 'manual' counts as 'xml'.
  return origin === 'manual' ? 'manual' : 'xml';
}
