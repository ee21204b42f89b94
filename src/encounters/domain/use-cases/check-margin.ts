import { pricePerBaseUnit, resolveProductUnitCost } from '@/catalog/model/sale-units.ts';
import type { Stores } from '@/store/types.ts';
import type { EncounterItem } from '../model/item.ts';
import {
  checkMarginProtection,
  type MarginProtectionInput,
  type MarginProtectionViolation,
} from '../model/margin-protection.ts';

interface VisitMargin extends MarginProtectionInput {
  items: readonly EncounterItem[];
}

/** Tells whether a visit sells below what its lines cost. */
export class CheckMarginUseCase {
  private readonly stores: Pick<Stores, 'products' | 'exams'>;

  constructor(stores: Pick<Stores, 'products' | 'exams'>) {
    this.stores = stores;
  }

  async execute({ items, ...discount }: VisitMargin): Promise<MarginProtectionViolation | undefined> {
    const costs = await this.listCosts(items);
    return checkMarginProtection({
      ...discount,
      // A cost that was mistyped when the line was entered, and corrected since, would hold up the visit for good.
      items: items.map((item) => ({
        ...item,
        referenceCost: Math.min(item.referenceCost ?? 0, costs.get(item.id) ?? Number.POSITIVE_INFINITY),
      })),
    });
  }

  /**
   * What one sale unit of each line costs by the catalog of now. Not of a line that was entered while price and cost stood in
   * each other's place: once that was mended, a test of R$ 90 was billed at the R$ 25 that it costs.
   */
  async listCosts(items: readonly EncounterItem[]): Promise<Map<string, number>> {
    const ids = items.map(({ catalogItemId }) => catalogItemId);
    const [products, exams] = await Promise.all([
      this.stores.products.getMany(ids),
      this.stores.exams.getMany(ids),
    ]);
    return new Map(
      items.flatMap(({ id, catalogItemId, saleUnitConversionFactorToBase: factor, ...item }) => {
        const product = products.get(catalogItemId);
        const sold = product?.saleUnits.find((unit) => unit.id === item.saleUnitId);
        const price = sold?.price ?? (product ?? exams.get(catalogItemId))?.salePrice ?? 0;
        if (item.unitPrice < price && item.referenceCost === price) return [];
        // Tablets that were entered as boxes cost what a tablet does once the catalog says how many a box holds.
        const conversionFactorToBase = sold?.conversionFactorToBase || factor || 1;
        const cost = product
          ? pricePerBaseUnit(resolveProductUnitCost(product), { conversionFactorToBase })
          : exams.get(catalogItemId)?.baseCost;
        return cost === undefined ? [] : [[id, cost]];
      }),
    );
  }
}
