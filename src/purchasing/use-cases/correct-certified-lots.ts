import type { Product } from '@/catalog/model/product-record.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { buildVaccineEncounterRecordId, renameLot } from '@/clinical/model/vaccine.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';

interface RenamedLots {
  /** As they are with what has moved. */
  products: readonly Product[];
  /** All that the invoice had moved before. */
  movements: readonly InventoryMovement[];
  changed: readonly InventoryMovement[];
}

interface Vaccinations {
  stores: Pick<Stores, 'inventoryMovements' | 'vaccineRecords'>;
  records: Pick<RecordWriters, 'vaccineRecords'>;
}

/** Mistyped in the invoice, a lot's number stood on the certificate of every horse that was vaccinated of it. */
export async function correctCertifiedLots(
  { stores, records }: Vaccinations,
  { products, movements, changed }: RenamedLots,
): Promise<void> {
  for (const { id, productId, batchNumber, occurredAt } of changed) {
    const before = movements.find((movement) => movement.id === id)?.batchNumber ?? batchNumber;
    const lots = products.find((product) => product.id === productId)?.batches ?? [];
    // Goods of another invoice that bear the same number keep it: nobody knows whose were used.
    const renamed = lots.find(
      (lot) => lot.batchNumber === batchNumber && lot.formerNumbers?.includes(before),
    );
    if (!renamed || before === batchNumber) continue;
    const moved = await stores.inventoryMovements.listByProductId(productId);
    // Corrected twice, it had the first of its numbers when it was used. What was used earlier was of a box before it.
    const given = moved.filter(
      (use) =>
        use.sourceType === 'encounter' &&
        use.occurredAt >= occurredAt &&
        renamed.formerNumbers?.includes(use.batchNumber),
    );
    const lines = new Map(given.map((use) => [use.sourceItemId, use.encounterId]));
    for (const [itemId, encounterId] of lines) {
      const ofLine = buildVaccineEncounterRecordId(encounterId, itemId, '');
      for (const record of await stores.vaccineRecords.listByEncounter(encounterId)) {
        const named = renameLot(record.batchNumber, before, batchNumber);
        if (record.id.startsWith(ofLine) && named !== record.batchNumber)
          await records.vaccineRecords.carryOver(record.id, (stored) => ({ ...stored, batchNumber: named }));
      }
    }
  }
}
