import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { listStockPlaces } from '@/catalog/model/stock-places.ts';
import { stockLocationsRepository } from '@/container/index.ts';

/** The places of this device, and those where the product lies all the same. */
export function useStockPlaces(product: Product) {
  const readLocations = useCallback(() => stockLocationsRepository.list(), []);
  const { result: locations = [] } = useLiveQuery(readLocations);
  return listStockPlaces(product, locations);
}
