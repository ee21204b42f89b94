import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import type { EditedProduct } from './edited-product.ts';
import type { ProductForm } from './product-form.ts';
import { readFactor, type SaleUnitForm } from './sale-unit-form.ts';
import { stockUnitsPerSale } from './sale-units.ts';

/*
 * Encounters charge the price of a sale unit under its name, people look at those of the product. As long as both
 * say the same they are the same thing, and change together.
 */

const SHARED_FIELDS = {
  name: 'displayName',
  code: 'code',
  unit: 'saleUnit',
  salePrice: 'price',
} as const satisfies { readonly [Field in keyof ProductForm]?: keyof SaleUnitForm };
type SharedField = keyof typeof SHARED_FIELDS;

/** A change of the product's fields, with what its sale units take over of it. */
export function changeProductFields(
  edited: EditedProduct,
  changes: Partial<ProductForm>,
): Partial<ProductForm> {
  const fields = (Object.keys(SHARED_FIELDS) as SharedField[]).filter(
    (field) => changes[field] !== undefined,
  );
  if (fields.length === 0) return changes;
  const saleUnits = edited.typed.saleUnits.map((unit) => {
    const shared = fields.filter((field) => isShared(edited, unit, field));
    return {
      ...unit,
      ...Object.fromEntries(shared.map((field) => [SHARED_FIELDS[field], changes[field]])),
    };
  });
  return { ...changes, saleUnits };
}

/** A change of one row; the price of the default unit, or else of the one sold as the product, is the product's as well. */
export function changeSaleUnit(
  edited: EditedProduct,
  id: string,
  changes: Partial<SaleUnitForm>,
): Partial<ProductForm> {
  const priced = edited.typed.saleUnits.filter((unit) => isShared(edited, unit, 'salePrice'));
  const price = followFactor(edited, id, changes);
  const sold = priced.find(({ isDefault }) => isDefault) ?? priced[0];
  return {
    saleUnits: changeEntry(edited.typed.saleUnits, id, { ...changes, ...(price !== undefined && { price }) }),
    ...(sold?.id === id && changes.price !== undefined && { salePrice: changes.price }),
  };
}

/** A new row begins with the product's price: left so, a millilitre would be sold for that of its bottle. */
function followFactor(
  { opened, typed }: EditedProduct,
  id: string,
  { conversionFactorToBase }: Partial<SaleUnitForm>,
): string | undefined {
  const unit = typed.saleUnits.find((each) => each.id === id);
  const sold = typed.saleUnits.find(({ isDefault }) => isDefault);
  if (!unit || !sold || sold === unit || conversionFactorToBase === undefined) return undefined;
  const stockUnitPrice = parseMoneyInput(sold.price) / stockUnitsPerSale(readFactor(sold));
  const propose = (factor: number) => formatMoneyInput(stockUnitPrice * stockUnitsPerSale(factor));
  const isProposed = [typed.salePrice, propose(readFactor(unit))].includes(unit.price);
  const isNew = !opened.saleUnits.some((each) => each.id === id);
  return isNew && isProposed ? propose(readFactor({ conversionFactorToBase })) : undefined;
}

export function changeEntry<Entry extends { readonly id: string }>(
  entries: readonly Entry[],
  id: string,
  changes: Partial<Entry>,
): Entry[] {
  return entries.map((entry) => (entry.id === id ? { ...entry, ...changes } : entry));
}

function isShared({ opened, typed }: EditedProduct, unit: SaleUnitForm, field: SharedField): boolean {
  const before = opened.saleUnits.find(({ id }) => id === unit.id);
  // A name that was typed into the row ends it, and one that happens to become the same doesn't begin it.
  const isOne = isSame(typed, unit, field) && (!before || isSame(opened, before, field));
  if (field === 'name' || field === 'code') return isOne;
  // The bottle's price is none for the millilitre that its unit is made now.
  if (!isOne || !before || readFactor(unit) !== readFactor(before)) return false;
  if (before.isDefault || readFactor(unit) === 1) return true;
  // A bottle out of a stock in millilitres, which is sold by the millilitre by default, still has the product's price.
  return field === 'salePrice' && isSame(opened, before, 'unit');
}

function isSame(product: ProductForm, unit: SaleUnitForm, field: SharedField): boolean {
  return product[field].trim().toUpperCase() === unit[SHARED_FIELDS[field]].trim().toUpperCase();
}
