/*
 * Reads the other codes, packagings and trade names of a product from storage, where fields may be
 * missing or of another type. Packagings and trade names share the terms of a supplier, which are
 * read in one place, and each adds its own fields. The caller passes the time that stands in for a
 * missing `createdAt`, so all entries of one reading can share it.
 */
import { oneOfOr, presentFields, textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { type Stored, storedFields } from '@/lib/values.ts';
import type { ProductCommercialAlias, ProductEanAlias, ProductPackaging } from './product-record.ts';
import { ENTRY_SOURCES } from './product-vocabulary.ts';
import { positiveOrZero } from './quantity.ts';

/**
 * Unlike the other two readers, this one leaves out what is not known instead of filling it with
 * empty text.
 */
export function normalizeEanAlias(value: unknown, fallbackTime: string): ProductEanAlias {
  const stored = storedFields<ProductEanAlias>(value);
  // A factor that is 0 or can't be read is left out here, not taken as 1.
  // `isOperationallyEquivalent` keeps a stored false, which says something else than no answer.
  return {
    code: textOr(stored.code).trim(),
    source: stored.source === 'xml' ? 'xml' : 'manual',
    createdAt: textOrAbsent(stored.createdAt) || fallbackTime,
    ...presentFields({
      packagingId: textOrAbsent(stored.packagingId),
      gtinType: textOrAbsent(stored.gtinType),
      packagingDescription: textOrAbsent(stored.packagingDescription),
      packagingUnit: textOrAbsent(stored.packagingUnit),
      baseUnit: textOrAbsent(stored.baseUnit),
      conversionFactorToBase: positiveOrZero(stored.conversionFactorToBase) || undefined,
      brand: textOrAbsent(stored.brand),
      manufacturer: textOrAbsent(stored.manufacturer),
      supplierId: textOrAbsent(stored.supplierId),
      supplierItemCode: textOrAbsent(stored.supplierItemCode),
      isOperationallyEquivalent:
        typeof stored.isOperationallyEquivalent === 'boolean' ? stored.isOperationallyEquivalent : undefined,
      auditReason: textOrAbsent(stored.auditReason),
    }),
  };
}

export function normalizeProductPackaging(value: unknown, fallbackTime: string): ProductPackaging {
  const stored = storedFields<ProductPackaging>(value);
  // `isFactorTyped` is copied only if it is a boolean: a stored false stays, and an entry that
  // never had the flag gets no key.
  return {
    ...readSupplierTerms(stored, fallbackTime),
    description: textOr(stored.description),
    packagingUnit: textOr(stored.packagingUnit) || 'UN',
    baseUnit: textOr(stored.baseUnit) || 'UN',
    gtinTributary: textOr(stored.gtinTributary),
    isDefaultPurchase: Boolean(stored.isDefaultPurchase),
    isDefaultSale: Boolean(stored.isDefaultSale),
    ...(typeof stored.isFactorTyped === 'boolean' && { isFactorTyped: stored.isFactorTyped }),
  };
}

export function normalizeCommercialAlias(value: unknown, fallbackTime: string): ProductCommercialAlias {
  const stored = storedFields<ProductCommercialAlias>(value);
  // The shared terms come first; the fields below are those that the shared type does not cover or
  // that a trade name reads for itself.
  return {
    ...readSupplierTerms(stored, fallbackTime),
    name: textOr(stored.name),
    packagingId: textOr(stored.packagingId),
    packagingDescription: textOr(stored.packagingDescription),
    sourceDescription: textOr(stored.sourceDescription),
  };
}

/**
 * Follows from the two records: a required field that both come to have must be read in
 * `readSupplierTerms`, or it no longer compiles.
 */
type SupplierTerms = Pick<
  ProductPackaging & ProductCommercialAlias,
  keyof ProductPackaging & keyof ProductCommercialAlias
>;

/** What a packaging and a trade name have in common: who sells the product so, and how much of it. */
function readSupplierTerms(stored: Stored<SupplierTerms>, fallbackTime: string): SupplierTerms {
  // Kept apart because `updatedAt` falls back to it: an entry created in March and never changed
  // was last updated in March, not at the time of reading.
  const createdAt = textOrAbsent(stored.createdAt) || fallbackTime;
  // A missing factor becomes 1, so quantities multiplied or divided by it stay as they are.
  // Entries count as active unless false was stored, which keeps those from before the flag in
  // use.
  return {
    id: textOr(stored.id),
    gtin: textOr(stored.gtin),
    brand: textOr(stored.brand),
    manufacturer: textOr(stored.manufacturer),
    supplierId: textOr(stored.supplierId),
    supplierItemCode: textOr(stored.supplierItemCode),
    conversionFactorToBase: positiveOrZero(stored.conversionFactorToBase) || 1,
    active: stored.active !== false,
    source: oneOfOr(ENTRY_SOURCES, stored.source, 'manual'),
    createdAt,
    updatedAt: textOrAbsent(stored.updatedAt) || createdAt,
  };
}
