/*
 * Checks which places listStockPlaces offers for one product, under what name and with what
 * quantity.
 */
import { expect, it } from 'vitest';
import { createStockLocation, DEFAULT_STOCK_LOCATION_ID, newLocationId } from './locations.ts';
import { listStockPlaces } from './stock-places.ts';
import type { ProductBatch } from './stock-types.ts';

it('offers every place where a product lies, also one that this device does not know', () => {
  const place = (id: string, name: string) => createStockLocation({ id, name, kind: 'vehicle', now: '' });
  // The first lot's place is missing from the locations passed below, so its name has to be read
  // back from its id, which keeps neither accents nor inner capitals.
  const batches = [
    { batchNumber: 'A', quantity: 2, locationId: newLocationId('Caminhão da Ana', []) },
    { batchNumber: 'B', quantity: 3, locationId: 'antigo' },
    // Used by a phone that didn't know of them.
    { batchNumber: 'NEGATIVE-soro', quantity: -2, locationId: 'antigo' },
  ] as ProductBatch[];
  const places = listStockPlaces({ batches }, [
    place('maleta', 'Maleta'),
    { ...place('antigo', 'Depósito antigo'), active: false },
    { ...place('vazio', 'Carro vendido'), active: false },
  ]);
  // The old depot nets 3 - 2 = 1 and stays though inactive. The sold car is inactive and empty, so
  // it is left out.
  expect(places).toMatchObject([
    { id: DEFAULT_STOCK_LOCATION_ID, name: 'Clínica', quantity: 0, isActive: true },
    { name: 'Caminhao da ana', quantity: 2, isActive: false },
    { name: 'Depósito antigo', quantity: 1, isActive: false },
    { name: 'Maleta', quantity: 0, isActive: true },
  ]);
});
