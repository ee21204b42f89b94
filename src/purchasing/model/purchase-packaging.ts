import type {
  Product,
  ProductCommercialAlias,
  ProductEanAlias,
  ProductPackaging,
} from '@/catalog/model/product-record.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { describeWay } from './purchase-units.ts';
import type { Supplier } from './supplier.ts';
import { normalizeGtinDigits } from './values.ts';

interface PackedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  supplier: Supplier;
  now: string;
}

/** The product learns how this supplier packs and names it: the next invoice then finds it by itself. */
export function registerPurchasePackaging(product: Product, line: PackedLine): Product {
  const { item } = line;
  const gtin = normalizeGtinDigits(item.packagingGtin || item.ean || item.eanTributary);
  const packaging = buildPackaging(product, line, gtin);
  const alias = buildCommercialAlias(product, line, gtin, packaging);
  const bears = (code: string) => normalizeGtinDigits(code) === gtin;
  const isNewPackaging =
    gtin !== '' && !product.packagings.some((known) => known.id === packaging.id || bears(known.gtin));
  const isNewCode = gtin !== '' && !bears(product.ean) && !product.eanAliases.some(({ code }) => bears(code));
  const isKnownName = product.commercialAliases.some(
    (known) => known.id === alias.id || (gtin !== '' && bears(known.gtin)),
  );
  return {
    ...product,
    packagings: isNewPackaging ? [...product.packagings, packaging] : product.packagings,
    eanAliases: isNewCode
      ? [...product.eanAliases, buildEanAlias(line, gtin, packaging)]
      : product.eanAliases,
    commercialAliases: isKnownName ? product.commercialAliases : [...product.commercialAliases, alias],
    canonicalName: product.canonicalName || product.name,
    canonicalProductId: product.canonicalProductId || product.id,
    equivalencePolicy: product.equivalencePolicy || 'OPERACIONAL_EQUIVALENTE',
  };
}

function buildPackaging(
  { packagings }: Product,
  { document, item, supplier, now }: PackedLine,
  gtin: string,
): ProductPackaging {
  const { purchaseUnit, stockUnit, conversionFactor } = item;
  const place = `${document.documentKey}:${item.lineNumber}:${gtin || 'sem-gtin'}`;
  return {
    id: item.packagingId || `purchase-packaging:${place}:${purchaseUnit}:${roundTo(conversionFactor, 6)}`,
    description: item.packagingDescription || describeWay(item),
    packagingUnit: purchaseUnit,
    baseUnit: stockUnit,
    conversionFactorToBase: conversionFactor,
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
  return origin === 'manual' ? 'manual' : 'xml';
}
