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
  return { ...changes, saleUnits: proposePrices(edited, saleUnits) };
}

/** A change of one row; the price of the default unit, or else of the one sold as the product, is the product's as well. */
export function changeSaleUnit(
  edited: EditedProduct,
  id: string,
  changes: Partial<SaleUnitForm>,
): Partial<ProductForm> {
  const priced = edited.typed.saleUnits.filter((unit) => isShared(edited, unit, 'salePrice'));
  const saleUnits = changeEntry(edited.typed.saleUnits, id, changes);
  const sold = priced.find(({ isDefault }) => isDefault) ?? priced[0];
  return {
    saleUnits: proposePrices(edited, saleUnits),
    ...(sold?.id === id && changes.price !== undefined && { salePrice: changes.price }),
  };
}

/**
 * A new row begins with the product's price: left so, a millilitre would be sold for that of its bottle. Until somebody types
 * another, it is the share of the price as it stands: that of R$ 600, mended to 60, would be ten times too much.
 */
function proposePrices(
  { opened, typed }: EditedProduct,
  changed: readonly SaleUnitForm[],
): readonly SaleUnitForm[] {
  return changed.map((unit) => {
    const before = typed.saleUnits.find(({ id }) => id === unit.id);
    const isNew = !opened.saleUnits.some(({ id }) => id === unit.id);
    if (!before || !isNew || unit.isDefault || unit.price !== before.price) return unit;
    const isBegun = readFactor(unit) !== readFactor(before) && before.price === typed.salePrice;
    const isProposed = isBegun || before.price === shareOfPrice(typed.saleUnits, before);
    return isProposed ? { ...unit, price: shareOfPrice(changed, unit) ?? unit.price } : unit;
  });
}

function shareOfPrice(units: readonly SaleUnitForm[], unit: SaleUnitForm): string | undefined {
  const sold = units.find(({ isDefault }) => isDefault);
  if (!sold) return undefined;
  const stockUnitPrice = parseMoneyInput(sold.price) / stockUnitsPerSale(readFactor(sold));
  return formatMoneyInput(stockUnitPrice * stockUnitsPerSale(readFactor(unit)));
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
