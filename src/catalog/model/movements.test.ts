/*
 * Checks how stored movements and places are read, and what `planStockTransfer` makes of the lots
 * at two places. A few lots shared by the transfer tests stand at the default place and in
 * "caminhao"; each case plans a move and compares the lines, the lots after it or the reason for a
 * refusal.
 */
import { describe, expect, it } from 'vitest';
import { normalizeProductBatch } from './batches.ts';
import { DEFAULT_STOCK_LOCATION_ID, normalizeStockLocation } from './locations.ts';
import { normalizeInventoryMovement } from './movements.ts';
import { planStockTransfer } from './transfer.ts';

const NOW = '2026-05-09T12:00:00.000Z';

it('reads old and foreign ledger entries', () => {
  const movement = normalizeInventoryMovement({
    sourceId: 'doc-1',
    movementType: 'LOST',
    reasonCode: 'theft',
  });
  expect(movement).toMatchObject({
    movementType: 'ADJUSTMENT',
    sourceDocumentId: 'doc-1',
    documentoEntradaId: 'doc-1',
    aggregateId: 'doc-1',
    syncStatus: 'synced',
  });
  // An unknown reason leaves no key at all, whereas the unknown type above falls back to
  // "ADJUSTMENT".
  expect(movement).not.toHaveProperty('reasonCode');
  const arrival = { locationId: 'caminhao', fromLocationId: DEFAULT_STOCK_LOCATION_ID, movementType: 'IN' };
  expect(normalizeInventoryMovement(arrival)).toMatchObject(arrival);
  expect(normalizeStockLocation({ kind: 'boat' })).toMatchObject({ kind: 'clinic', name: 'Local sem nome' });
});

describe('a transfer', () => {
  // Without a `locationId` the lot counts as lying at the default place. All share the id "x", so
  // no expectation can tell them apart by it.
  const lot = (batchNumber: string, quantity: number, expiryDate: string, locationId?: string) =>
    normalizeProductBatch(
      { id: 'x', batchNumber, quantity, expiryDate, locationId, reservedQuantity: 2 },
      NOW,
    );
  const batches = [
    lot('B', 4, '2026-07-01'),
    lot('A', 3, '2026-06-01'),
    lot('B', 1, '2026-07-01', 'caminhao'),
  ];
  const transfer = (
    quantity: number,
    toLocationId = 'caminhao',
    fromLocationId = DEFAULT_STOCK_LOCATION_ID,
  ) => planStockTransfer({ batches, fromLocationId, toLocationId, quantity, now: NOW });

  it('moves what expires first, and joins it to the same lot where it arrives', () => {
    const result = transfer(5);
    if (!result.ok) throw new Error(result.error);
    // The 5 are made up of all 3 of lot A, which expires in June, and 2 of the 4 of lot B, which
    // expires in July.
    expect(result.lines.map((line) => [line.batchNumber, line.quantity])).toEqual([
      ['A', 3],
      ['B', 2],
    ]);
    // Lot B in "caminhao" grows from 1 to 3, while A has no lot there yet and gets a new one at
    // the end. Reservations do not travel: A keeps its 2 at the origin, and its new lot begins
    // with 0.
    expect(
      result.batches.map((batch) => [
        batch.batchNumber,
        batch.locationId,
        batch.quantity,
        batch.reservedQuantity,
      ]),
    ).toEqual([
      ['B', undefined, 2, 2],
      ['A', undefined, 0, 2],
      ['B', 'caminhao', 3, 1],
      ['A', 'caminhao', 3, 0],
    ]);
    // A new lot must not carry the id of the one it was split from.
    expect(result.batches[3]).not.toHaveProperty('id');
    // The plan works on copies, so the lots handed in keep their quantities.
    expect(batches.map((batch) => batch.quantity)).toEqual([4, 3, 1]);
  });

  it('takes the cost of the goods along, also to where the last of their lot was used', () => {
    const priced = (quantity: number, unitCost: number, place?: string) => ({
      ...lot('A', quantity, '', place),
      unitCost,
    });
    const costsAfter = (held: number) => {
      const places = [priced(2, 16), priced(held, 10, 'caminhao')];
      const move = {
        fromLocationId: DEFAULT_STOCK_LOCATION_ID,
        toLocationId: 'caminhao',
        quantity: 2,
        now: NOW,
      };
      const result = planStockTransfer({ ...move, batches: places });
      // This is the worth of each lot after the move; a refusal gives false and fails the
      // comparison.
      return result.ok && result.batches.map(({ quantity, unitCost }) => quantity * unitCost);
    };
    // With 4 held at 10 and 2 arriving at 16, the place holds 40 + 32 = 72. With nothing held, the
    // old cost of 10 has no weight, and 2 × 16 = 32 remains.
    expect(costsAfter(4)).toEqual([0, 72]);
    expect(costsAfter(0)).toEqual([0, 32]);
  });

  it('brings first what was sold there already', () => {
    const result = planStockTransfer({
      batches: [lot('A', 9, ''), lot('NEGATIVE-x', -2, '', 'caminhao'), lot('NEGATIVE-x', -4, '', 'kit')],
      fromLocationId: DEFAULT_STOCK_LOCATION_ID,
      toLocationId: 'caminhao',
      quantity: 5,
      now: NOW,
    });
    // Of the 5 that arrive, 2 bring the lot below zero up to 0 and 3 go into a new lot A. The −4
    // lies at another place and stays.
    expect(result).toMatchObject({
      lines: [{ quantity: 5 }],
      batches: [{ quantity: 4 }, { quantity: 0 }, { quantity: -4 }, { batchNumber: 'A', quantity: 3 }],
    });
  });

  // The 7 available are the 4 and 3 at the origin; the 1 already in "caminhao" does not count.
  it.each([
    [transfer(8), 'Quantidade indisponível no local de origem (disponível: 7).'],
    [transfer(Number.NaN), 'Informe uma quantidade válida para transferir.'],
    [transfer(1, ' '), 'Informe os locais de origem e destino.'],
    [transfer(1, DEFAULT_STOCK_LOCATION_ID), 'Os locais de origem e destino devem ser diferentes.'],
  ])('refuses with the reason (%#)', (result, error) => {
    expect(result).toEqual({ ok: false, error });
  });

  it('forgives a difference of rounding', () => {
    expect(transfer(7.00005).ok).toBe(true);
  });
});
