import type { Product } from '@/catalog/model/product-record.ts';
import type { ConversionFactorSource, PurchaseDocumentItem } from './document-item.ts';
import {
  describeFactor,
  describeWay,
  isPiece,
  isStockUnit,
  isVessel,
  meansSameUnit,
} from './purchase-units.ts';
import { collectItemGtins, countedFactor, isPositiveFinite, normalizeGtin, trimmedOr } from './values.ts';

/** How a product's purchases are counted: in what it is bought, in what it is stocked, and how one becomes the other. */
export interface OperationalProfile {
  purchaseUnit: string;
  stockUnit: string;
  conversionFactor: number;
  packagingId: string;
  packagingDescription: string;
  packagingGtin: string;
  source: ConversionFactorSource;
  notes: string;
}

/** What the catalog knows of the packaging that the line's barcodes name, or else of the product itself. */
export function resolveOperationalProfile(item: PurchaseDocumentItem, product: Product): OperationalProfile {
  for (const code of collectItemGtins(item)) {
    const profile =
      profileOfEanAlias(item, product, code) ??
      profileOfPackaging(item, product, code) ??
      profileOfCommercialAlias(item, product, code);
    if (profile && isCountedByLine(item, product, profile, code)) return profileOfLine(item, product);
    if (profile && !isSoldAsProduct(item, product, profile)) return profile;
  }
  const purchaseUnit = trimmedOr(product.purchaseUnit, trimmedOr(item.purchaseUnit, 'UN'));
  if (isSoldOtherwise(item, product, purchaseUnit) || isBoxCalledPiece(item, product)) {
    return profileOfLine(item, product);
  }
  return {
    // A box called a tube would teach the product that a tube holds twelve.
    purchaseUnit: trimmedOr(item.purchaseUnit, purchaseUnit),
    stockUnit: trimmedOr(product.stockUnit, trimmedOr(item.stockUnit, trimmedOr(product.unit, 'UN'))),
    conversionFactor: countedFactor(product.conversionFactor),
    packagingId: item.packagingId,
    packagingDescription: item.packagingDescription,
    packagingGtin: item.packagingGtin || item.ean,
    source: 'PRODUCT_DEFAULT',
    notes: 'Fator atualizado a partir do cadastro atual do produto.',
  };
}

function isSoldBy({ purchaseUnit }: PurchaseDocumentItem, unit: string): boolean {
  return meansSameUnit(purchaseUnit, unit) || (isPiece(purchaseUnit) && isPiece(unit));
}

/** A box, by the code under which pieces came loose: how many it holds only the product itself knows. */
function isSoldAsProduct(item: PurchaseDocumentItem, product: Product, known: OperationalProfile): boolean {
  return (
    known.conversionFactor === 1 &&
    product.conversionFactor > 1 &&
    !isSoldBy(item, known.purchaseUnit) &&
    isSoldBy(item, product.purchaseUnit)
  );
}

/**
 * Bought in another unit than the factor is for, and counted in the product's own: the factor of a dozen would make
 * 288 pieces of 24 loose ones.
 */
function isSoldOtherwise(item: PurchaseDocumentItem, product: Product, purchaseUnit: string): boolean {
  const stockUnit = stockUnitOf(product);
  const isCounted =
    isStockUnit(item.stockUnit, stockUnit) || (isPiece(stockUnit) && isVessel(item.stockUnit));
  return isCounted && !isSoldBy(item, purchaseUnit);
}

/** "2 UN" which the file itself counts as 24: the product's factor of 1 is that of a real piece. */
function isBoxCalledPiece(item: PurchaseDocumentItem, product: Product): boolean {
  const { ean, eanTributary } = item;
  const stockUnit = stockUnitOf(product);
  // The clinic's product is the box itself where it bears the box's code, and the piece has another.
  const isStockedByBox =
    eanTributary !== '' && eanTributary !== ean && normalizeGtin(product.ean) === normalizeGtin(ean);
  return (
    product.conversionFactor === 1 &&
    isCountedByFile(item, stockUnit) &&
    isStockUnit(item.purchaseUnit, stockUnit) &&
    !isStockedByBox
  );
}

function isCountedByFile(item: PurchaseDocumentItem, stockUnit: string): boolean {
  return item.conversionFactorSource === 'XML_TRIBUTARY_RATIO' && isStockUnit(item.stockUnit, stockUnit);
}

/** Where the code names the piece, whatever it came packed in, the line tells how many there are. */
function isCountedByLine(
  item: PurchaseDocumentItem,
  product: Product,
  { packagingId, purchaseUnit, conversionFactor }: OperationalProfile,
  code: string,
): boolean {
  const packaging = product.packagings.find(({ id }) => id === packagingId);
  const isTaxedCode = normalizeGtin(packaging?.gtinTributary) === code;
  const isOwnCode = normalizeGtin(product.ean) === code;
  if ((isTaxedCode || isOwnCode) && isSoldOtherwise(item, product, purchaseUnit)) return true;
  const stockUnit = stockUnitOf(product);
  const isLoose =
    item.quantityPurchase === item.quantityTributary && isStockUnit(item.purchaseUnit, stockUnit);
  // Typed from paper, a line has its code from the catalog, not from the goods.
  if (isLoose && (isTaxedCode || (isOwnCode && !item.eanTributary))) return true;
  // A box with a code of its own that the catalog hasn't met may hold more than the known one.
  const isOtherBox = isTaxedCode && conversionFactor > 1 && normalizeGtin(packaging?.gtin) !== code;
  return isOtherBox && isCountedByFile(item, stockUnit);
}

function stockUnitOf({ stockUnit, unit }: Product): string {
  return trimmedOr(stockUnit, unit);
}

function profileOfLine(item: PurchaseDocumentItem, product: Product): OperationalProfile {
  return {
    purchaseUnit: item.purchaseUnit,
    stockUnit: trimmedOr(product.stockUnit, item.stockUnit),
    conversionFactor: item.conversionFactor,
    packagingId: item.packagingId,
    packagingDescription: item.packagingDescription,
    packagingGtin: item.packagingGtin,
    source: item.conversionFactorSource,
    notes: item.conversionFactorNotes,
  };
}

function profileOfEanAlias(item: PurchaseDocumentItem, product: Product, code: string) {
  const alias = product.eanAliases.find(
    (candidate) =>
      normalizeGtin(candidate.code) === code && isPositiveFinite(candidate.conversionFactorToBase),
  );
  if (!alias) return null;
  const units = unitsOf(item, product, alias);
  const conversionFactor = countedFactor(alias.conversionFactorToBase ?? 1);
  return {
    ...units,
    conversionFactor,
    packagingId: alias.packagingId || item.packagingId,
    packagingDescription: alias.packagingDescription || item.packagingDescription || describeWay(units),
    packagingGtin: alias.code,
    source: alias.packagingId ? 'PRODUCT_PACKAGING' : 'COMMERCIAL_ALIAS',
    notes: `Fator atualizado a partir do perfil GTIN ${code}: ${describeFactor(units, conversionFactor)}.`,
  } satisfies OperationalProfile;
}

function profileOfPackaging(item: PurchaseDocumentItem, product: Product, code: string) {
  const packaging = product.packagings.find(({ gtin, gtinTributary }) =>
    [gtin, gtinTributary].some((own) => normalizeGtin(own) === code),
  );
  if (!packaging?.active) return null;
  const { description, packagingUnit, baseUnit } = packaging;
  const conversionFactor = countedFactor(packaging.conversionFactorToBase);
  return {
    ...unitsOf(item, product, packaging),
    conversionFactor,
    packagingId: packaging.id,
    packagingDescription: description,
    packagingGtin: packaging.gtin || packaging.gtinTributary || code,
    source: 'PRODUCT_PACKAGING',
    notes: `Fator atualizado a partir da embalagem cadastrada ${description}: ${describeFactor({ purchaseUnit: packagingUnit, stockUnit: baseUnit }, conversionFactor)}.`,
  } satisfies OperationalProfile;
}

function profileOfCommercialAlias(item: PurchaseDocumentItem, product: Product, code: string) {
  const alias = product.commercialAliases.find(({ gtin }) => normalizeGtin(gtin) === code);
  if (!alias?.active) return null;
  const packaging = product.packagings.find(({ id }) => id !== '' && id === alias.packagingId);
  const units = unitsOf(item, product, packaging);
  const conversionFactor = countedFactor(alias.conversionFactorToBase);
  return {
    ...units,
    conversionFactor,
    packagingId: alias.packagingId,
    packagingDescription: alias.packagingDescription || packaging?.description || alias.name,
    packagingGtin: alias.gtin,
    source: 'COMMERCIAL_ALIAS',
    notes: `Fator atualizado a partir do alias comercial ${alias.name}: ${describeFactor(units, conversionFactor)}.`,
  } satisfies OperationalProfile;
}

type Units = Pick<OperationalProfile, 'purchaseUnit' | 'stockUnit'>;

function unitsOf(
  item: PurchaseDocumentItem,
  product: Product,
  packed: { readonly packagingUnit?: string; readonly baseUnit?: string } | undefined,
): Units {
  return {
    purchaseUnit: trimmedOr(
      packed?.packagingUnit,
      trimmedOr(item.purchaseUnit, trimmedOr(product.purchaseUnit, 'UN')),
    ),
    stockUnit: trimmedOr(
      packed?.baseUnit,
      trimmedOr(item.stockUnit, trimmedOr(product.stockUnit, trimmedOr(product.unit, 'UN'))),
    ),
  };
}
