import type { Product } from '@/catalog/model/product-record.ts';
import type { ConversionFactorSource, PurchaseDocumentItem } from './document-item.ts';
import { collectItemGtins, isPositiveFinite, normalizeGtin, trimmedOr } from './values.ts';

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
    if (profile) return profile;
  }
  const purchaseUnit = trimmedOr(product.purchaseUnit, trimmedOr(item.purchaseUnit, 'UN'));
  if (isCountedOtherwise(item, product, purchaseUnit)) return profileOfLine(item, product);
  return {
    // A box called a tube would teach the product that a tube holds twelve.
    purchaseUnit: trimmedOr(item.purchaseUnit, purchaseUnit),
    stockUnit: trimmedOr(product.stockUnit, trimmedOr(item.stockUnit, trimmedOr(product.unit, 'UN'))),
    conversionFactor: product.conversionFactor,
    packagingId: item.packagingId,
    packagingDescription: item.packagingDescription,
    packagingGtin: item.packagingGtin || item.ean,
    source: 'PRODUCT_DEFAULT',
    notes: 'Fator atualizado a partir do cadastro atual do produto.',
  };
}

export function isSameUnit(a: string, b: string): boolean {
  return a.trim().toUpperCase() === b.trim().toUpperCase();
}

const MEASURES = ['ML', 'L', 'LT', 'MG', 'G', 'GR', 'KG', 'CM', 'M', 'MT'];

/** On invoices a bottle, a tube and a dose are all "UN"; a millilitre is not. */
export function isStockUnit(unit: string, stockUnit: string): boolean {
  const isPiece = isSameUnit(unit, 'UN') && !MEASURES.includes(stockUnit.trim().toUpperCase());
  return isPiece || isSameUnit(unit, stockUnit);
}

/**
 * Bought in another unit than the factor is for, and counted in the product's own: the factor of a dozen would make
 * 288 pieces of 24 loose ones.
 */
function isCountedOtherwise(item: PurchaseDocumentItem, product: Product, purchaseUnit: string): boolean {
  return (
    !isSameUnit(item.purchaseUnit, purchaseUnit) &&
    isStockUnit(item.stockUnit, trimmedOr(product.stockUnit, product.unit))
  );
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
  const conversionFactor = alias.conversionFactorToBase ?? 1;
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
  const { conversionFactorToBase, description, packagingUnit, baseUnit } = packaging;
  // These codes name the piece, whatever it came packed in.
  const namesPiece = normalizeGtin(product.ean) === code || normalizeGtin(packaging.gtin) !== code;
  if (namesPiece && isCountedOtherwise(item, product, packagingUnit)) return profileOfLine(item, product);
  return {
    ...unitsOf(item, product, packaging),
    conversionFactor: conversionFactorToBase,
    packagingId: packaging.id,
    packagingDescription: description,
    packagingGtin: packaging.gtin || packaging.gtinTributary || code,
    source: 'PRODUCT_PACKAGING',
    notes: `Fator atualizado a partir da embalagem cadastrada ${description}: ${describeFactor({ purchaseUnit: packagingUnit, stockUnit: baseUnit }, conversionFactorToBase)}.`,
  } satisfies OperationalProfile;
}

function profileOfCommercialAlias(item: PurchaseDocumentItem, product: Product, code: string) {
  const alias = product.commercialAliases.find(({ gtin }) => normalizeGtin(gtin) === code);
  if (!alias?.active) return null;
  const packaging = product.packagings.find(({ id }) => id !== '' && id === alias.packagingId);
  const units = unitsOf(item, product, packaging);
  return {
    ...units,
    conversionFactor: alias.conversionFactorToBase,
    packagingId: alias.packagingId,
    packagingDescription: alias.packagingDescription || packaging?.description || alias.name,
    packagingGtin: alias.gtin,
    source: 'COMMERCIAL_ALIAS',
    notes: `Fator atualizado a partir do alias comercial ${alias.name}: ${describeFactor(units, alias.conversionFactorToBase)}.`,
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

/** "CX → UN" */
export function describeWay({ purchaseUnit, stockUnit }: Units): string {
  return `${purchaseUnit} → ${stockUnit}`;
}

/** "1 CX = 12 UN" */
export function describeFactor({ purchaseUnit, stockUnit }: Units, factor: number): string {
  return `1 ${purchaseUnit} = ${factor} ${stockUnit}`;
}
