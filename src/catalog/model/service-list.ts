/*
 * Filters the list of services and counts them for its summary. Both use the same table of
 * predicates, so a count agrees with what its quick filter alone would show.
 */
import { searchedBy } from '@/lib/search-text.ts';
import type { BillableStatus, ServiceRecord } from './billables.ts';

export const SERVICE_QUICK_FILTERS = {
  all: 'Todos',
  active: 'Ativos',
  inactive: 'Inativos',
  'missing-price': 'Sem preço',
  scheduling: 'Com agendamento',
} as const;
export type ServiceQuickFilter = keyof typeof SERVICE_QUICK_FILTERS;

export interface ServiceFilters {
  search: string;
  quickFilter: ServiceQuickFilter;
  status: BillableStatus | '';
}

/**
 * Typed by the filter keys, so a new label without a predicate doesn't compile.
 */
const MATCHES: Readonly<Record<ServiceQuickFilter, (service: ServiceRecord) => boolean>> = {
  all: () => true,
  active: ({ status }) => status === 'ATIVO',
  inactive: ({ status }) => status === 'INATIVO',
  'missing-price': ({ salePrice }) => salePrice <= 0,
  scheduling: ({ workflowGrid }) => workflowGrid === 'agendamento',
};

const findsService = searchedBy(({ name, code, category }: ServiceRecord) => [name, code, category]);

export function filterServices(services: readonly ServiceRecord[], wanted: ServiceFilters): ServiceRecord[] {
  // The search text is prepared once, not for each service.
  const isFound = findsService(wanted.search);
  // All three conditions must hold: quick filter "active" with status INATIVO finds nothing.
  return services.filter(
    (service) =>
      MATCHES[wanted.quickFilter](service) &&
      (wanted.status === '' || service.status === wanted.status) &&
      isFound(service),
  );
}

export function countServices(services: readonly ServiceRecord[]) {
  const count = (filter: ServiceQuickFilter) => services.filter(MATCHES[filter]).length;
  // "Vacina" and " vacina " count as one category; blank ones don't count.
  const categories = services.map(({ category }) => category.trim().toLowerCase()).filter(Boolean);
  return {
    total: services.length,
    active: count('active'),
    inactive: count('inactive'),
    withoutPrice: count('missing-price'),
    scheduling: count('scheduling'),
    categories: new Set(categories).size,
  };
}

export function formatServiceCategory(category: string): string {
  const name = category.trim();
  // Only the first letter changes, and an empty category stays empty.
  return name.charAt(0).toUpperCase() + name.slice(1);
}
