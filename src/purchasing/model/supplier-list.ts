/*
 * Narrows a list of suppliers by search text, quick filter and status, and counts the suppliers
 * under each quick filter. One table of conditions serves both the list and the counts, so the two
 * agree on what a filter means.
 */
import { formatDocument } from '@/lib/input-masks.ts';
import { searchedBy } from '@/lib/search-text.ts';
import type { Supplier, SupplierStatus } from './supplier.ts';

/**
 * The filter type is derived from these keys, so a key added here doesn't compile until it has a
 * condition and a count below.
 */
export const SUPPLIER_QUICK_FILTERS = {
  all: 'Todos',
  active: 'Ativos',
  approved: 'Aprovados',
  'missing-document': 'Sem CNPJ',
  xml: 'XML',
  blocked: 'Bloqueados',
} as const;
export type SupplierQuickFilter = keyof typeof SUPPLIER_QUICK_FILTERS;

export interface SupplierFilters {
  search: string;
  quickFilter: SupplierQuickFilter;
  /**
   * Empty lets any status through.
   */
  status: SupplierStatus | '';
}

/**
 * A document typed without digits still counts as one: a supplier is missing it only when both
 * fields are empty.
 */
const MATCHES: Readonly<Record<SupplierQuickFilter, (supplier: Supplier) => boolean>> = {
  all: () => true,
  active: ({ status }) => status === 'active',
  approved: ({ status }) => status === 'approved',
  'missing-document': ({ documentDigits, document }) => !documentDigits && !document?.trim(),
  xml: ({ source }) => source === 'xml',
  blocked: ({ status }) => status === 'blocked',
};

const findsSupplier = searchedBy(({ legalName, tradeName, document, documentDigits, city }: Supplier) => [
  legalName,
  tradeName,
  document,
  documentDigits,
  // Looked up from a paper, a CNPJ has its points; an invoice brought it without.
  formatDocument(documentDigits),
  city,
]);

export function matchesSupplierQuickFilter(supplier: Supplier, filter: SupplierQuickFilter): boolean {
  return MATCHES[filter](supplier);
}

/**
 * The three conditions add up: quick filter "active" with status "blocked" finds nobody.
 */
export function filterSuppliers(suppliers: readonly Supplier[], wanted: SupplierFilters): Supplier[] {
  const isFound = findsSupplier(wanted.search);
  return suppliers.filter(
    (supplier) =>
      matchesSupplierQuickFilter(supplier, wanted.quickFilter) &&
      (wanted.status === '' || supplier.status === wanted.status) &&
      isFound(supplier),
  );
}

/**
 * Search and status play no part here. The groups overlap, so an approved supplier from an XML is
 * counted under both and the numbers needn't add up to the total.
 */
export function countSuppliers(suppliers: readonly Supplier[]): Record<SupplierQuickFilter, number> {
  const count = (filter: SupplierQuickFilter) => suppliers.filter(MATCHES[filter]).length;
  return {
    all: suppliers.length,
    active: count('active'),
    approved: count('approved'),
    'missing-document': count('missing-document'),
    xml: count('xml'),
    blocked: count('blocked'),
  };
}
