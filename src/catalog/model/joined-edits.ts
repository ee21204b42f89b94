import { presentFields } from '@/lib/stored-values.ts';
import { layChangesOver, WHOLE_FIELDS } from '@/sync/model/record-parts.ts';
import type { Product } from './types.ts';

/** In sale units each field counts for itself; of other entries the whole. */
const PARTS = {
  ...WHOLE_FIELDS,
  entries: ['saleUnits', 'eanAliases', 'packagings', 'commercialAliases', 'posologies', 'assets'],
  together: [
    ['baseCost', 'realCost', 'avgCost', 'lastCost'],
    ['purchaseUnit', 'stockUnit', 'conversionFactor'],
    ['supplierId', 'supplierName'],
  ],
};

/**
 * The product with what two people changed of `version` without knowing of each other: a price that came with an
 * invoice must not vanish because somebody corrected the name meanwhile. What both changed is as the later one has it.
 */
export function joinEdits(version: Product, earlier: Product, later: Product): Product {
  const {
    saleUnits,
    eanAliases,
    deletedAt: _earlierDeletion,
    ...joined
  } = layChangesOver(toParts(earlier), { opened: toParts(version), typed: toParts(later) }, PARTS);
  return {
    ...joined,
    saleUnits: Object.values(saleUnits),
    eanAliases: Object.values(eanAliases),
    // Whoever edits a product that was deleted meanwhile still needs it.
    ...presentFields({ deletedAt: later.deletedAt }),
  };
}

function toParts({ saleUnits, eanAliases, ...fields }: Product) {
  return {
    ...fields,
    saleUnits: Object.fromEntries(saleUnits.map((unit) => [unit.id, unit])),
    eanAliases: Object.fromEntries(eanAliases.map((alias) => [`EAN ${alias.code}`, alias])),
  };
}
