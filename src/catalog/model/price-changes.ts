import type { Product, SaleUnit } from './product-record.ts';

const PRICE_FIELDS = [
  'baseCost',
  'realCost',
  'avgCost',
  'lastCost',
  'markupPercent',
  'salePrice',
] as const satisfies readonly (keyof Product)[];

/** The markup of a unit is missing here: it follows from price and cost. */
const UNIT_PRICE_FIELDS = [
  'price',
  'minMarkupPercent',
  'pricingPolicy',
] as const satisfies readonly (keyof SaleUnit)[];

export const PRICES_LOCKED =
  'Permissão insuficiente: somente Administrador ou Master pode alterar preço, custo ou margem de produto.';

/** Whether somebody changed what the clinic charges or reckons with; a new product's default markup counts. */
export function changesPrices(stored: Product | undefined, edited: Product): boolean {
  if (!stored) return PRICE_FIELDS.some((field) => edited[field] > 0);
  return (
    PRICE_FIELDS.some((field) => stored[field] !== edited[field]) ||
    edited.saleUnits.some((unit) => {
      const before = stored.saleUnits.find(({ id }) => id === unit.id);
      if (!before) return unit.price !== edited.salePrice;
      return UNIT_PRICE_FIELDS.some((field) => before[field] !== unit[field]);
    })
  );
}
