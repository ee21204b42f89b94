import type { EditedProduct } from './edited-product.ts';
import type { ProductForm } from './product-form.ts';
import { readFactor, type SaleUnitForm } from './sale-unit-form.ts';

/*
 * Encounters charge the price of a sale unit, people look at the one of the product. As long as the product's
 * usual way of being sold is the whole stock unit, both are the same thing and change together.
 */

const SHARED_FIELDS = {
  name: 'displayName',
  code: 'code',
  unit: 'saleUnit',
  salePrice: 'price',
} as const satisfies { readonly [Field in keyof ProductForm]?: keyof SaleUnitForm };
type SharedField = keyof typeof SHARED_FIELDS;

/** A change of the product's fields, with what the default sale unit takes over of it. */
export function changeProductFields(
  edited: EditedProduct,
  changes: Partial<ProductForm>,
): Partial<ProductForm> {
  const sharing = findSharing(edited);
  const shared = (sharing?.fields ?? []).filter((field) => changes[field] !== undefined);
  if (!sharing || shared.length === 0) return changes;
  const taken = Object.fromEntries(shared.map((field) => [SHARED_FIELDS[field], changes[field]]));
  return { ...changes, saleUnits: changeEntry(edited.typed.saleUnits, sharing.unitId, taken) };
}

/** A change of one row; the price of the default unit is the product's as well. */
export function changeSaleUnit(
  edited: EditedProduct,
  id: string,
  changes: Partial<SaleUnitForm>,
): Partial<ProductForm> {
  const sharing = findSharing(edited);
  const isProductPrice = sharing?.unitId === id && sharing.fields.includes('salePrice');
  return {
    saleUnits: changeEntry(edited.typed.saleUnits, id, changes),
    ...(isProductPrice && changes.price !== undefined && { salePrice: changes.price }),
  };
}

export function changeEntry<Entry extends { readonly id: string }>(
  entries: readonly Entry[],
  id: string,
  changes: Partial<Entry>,
): Entry[] {
  return entries.map((entry) => (entry.id === id ? { ...entry, ...changes } : entry));
}

/** Null where the unit is sold by the millilitre: its price is another. */
function findSharing({ opened, typed }: EditedProduct) {
  const openedUnit = opened.saleUnits.find(({ isDefault }) => isDefault);
  const unit = typed.saleUnits.find(({ id }) => id === openedUnit?.id);
  if (!openedUnit || !unit || readFactor(unit) !== 1) return null;
  const fields = Object.keys(SHARED_FIELDS) as SharedField[];
  return {
    unitId: unit.id,
    // Typing another name into the row ends it, and a name that happens to become the same doesn't begin it.
    fields: fields.filter((field) => isSame(opened, openedUnit, field) && isSame(typed, unit, field)),
  };
}

function isSame(product: ProductForm, unit: SaleUnitForm, field: SharedField): boolean {
  return product[field].trim().toUpperCase() === unit[SHARED_FIELDS[field]].trim().toUpperCase();
}
