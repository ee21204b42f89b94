/*
 * Loads the live products, assesses them, and narrows them by search and filters. Metrics are
 * worked out twice, for the whole catalog and for the listed part. Each step is memoized on the
 * one before, so a changed filter doesn't assess the products again.
 */
import { useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import {
  assessProducts,
  type CatalogSearch,
  computeCatalogMetrics,
  searchProducts,
} from '@/catalog/model/assessed-product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';

/**
 * One shared array: a new one on each render would make the memos below run again while nothing is
 * loaded.
 */
const NO_PRODUCTS: readonly Product[] = [];
/**
 * Clearing returns to status ATIVO, not to every status.
 */
const NO_FILTERS: CatalogSearch = { search: '', quickFilter: 'all', status: 'ATIVO' };

/** The clinic's products, and those that search and filters leave. */
export function useProductList() {
  const live = useLiveRecords(PRODUCTS);
  const products = live.records ?? NO_PRODUCTS;
  const [wanted, setWanted] = useState(NO_FILTERS);
  const assessed = useMemo(() => assessProducts(products), [products]);
  const listed = useMemo(() => searchProducts(assessed, wanted), [assessed, wanted]);
  return {
    ...live,
    products,
    listed,
    metrics: useMemo(() => computeCatalogMetrics(assessed), [assessed]),
    listedMetrics: useMemo(() => computeCatalogMetrics(listed), [listed]),
    loading: !live.records && !live.hasFailed,
    wanted,
    filter: (change: Partial<CatalogSearch>) => setWanted((current) => ({ ...current, ...change })),
    clearFilters: () => setWanted(NO_FILTERS),
  };
}
