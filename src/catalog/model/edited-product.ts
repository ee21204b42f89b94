import { parseFormNumber } from '@/lib/money-input.ts';
import { readFields } from '@/lib/stored-values.ts';
import { pickFields } from '@/lib/values.ts';
import { layChangesOver, WHOLE_FIELDS } from '@/sync/model/record-parts.ts';
import { correctMistypedCosts, isBought, isOneMistyped } from './mistyped-costs.ts';
import { createEmptyProduct } from './new-product.ts';
import { normalizeProductAssets } from './product-assets.ts';
import {
  PRODUCT_FORM_CHOICES,
  PRODUCT_FORM_TEXTS,
  PRODUCT_FORM_UNITS,
  type ProductForm,
  productToForm,
  readFormNumbers,
} from './product-form.ts';
import type { Product, ProductEanAlias } from './product-record.ts';
import {
  formSaleUnitToRecord,
  productFormUnitCost,
  readSaleUnitPrice,
  type SaleUnitForm,
} from './sale-unit-form.ts';
import { computeLotWeightedUnitCost, isCostKnown, nextLotCostOf } from './sale-units.ts';
import type { ProductBatch } from './stock-types.ts';

/** A form as it was opened and as it is now. */
export interface EditedProduct {
  opened: ProductForm;
  typed: ProductForm;
}

/**
 * The product with what was typed since its form was opened; all else stays as it is stored, lots and stock
 * included.
 */
export function applyProductForm(stored: Product | undefined, edited: EditedProduct, now: string): Product {
  // Saved again, a product that was deleted meanwhile is back.
  const { deletedAt: _deletion, ...base } = stored ?? {
    ...createEmptyProduct(),
    id: edited.typed.id,
    createdAt: now,
  };
  const form = stored ? layFormOver(productToForm(stored), edited) : edited.typed;
  const product: Product = {
    ...base,
    ...readFields(form, PRODUCT_FORM_TEXTS, (text) => String(text).trim()),
    ...readFields(form, PRODUCT_FORM_UNITS, (unit) => String(unit).trim() || 'UN'),
    ...pickFields(form, PRODUCT_FORM_CHOICES),
    ...readFormNumbers(form, base),
    // Under another's name, it would be ordered from the supplier that an invoice told.
    supplierId: form.supplierName.trim() === base.supplierName ? base.supplierId : '',
    eanAliases: splitEans(form.eanAliasesText).map((code) => findAlias(base, code)),
    posologies: [...form.posologies],
    updatedAt: now,
  };
  const costed = withTypedCost(product, base, form.saleUnits);
  const unitCost = productFormUnitCost(productToForm(costed));
  return {
    ...costed,
    saleUnits: withDefault(
      form.saleUnits.map((unit) =>
        formSaleUnitToRecord(unit, {
          product: form,
          productPrice: product.salePrice,
          unitCost,
          dearestCost: Math.max(unitCost, ...costed.batches.map((lot) => lot.unitCost)),
          // Dearer by a little, it is what the supplier asks from January on: the least markup stays the clinic's own.
          isCostCorrected: isOneMistyped(productFormUnitCost(productToForm(base)), unitCost),
          stored: base.saleUnits.find(({ id }) => id === unit.id),
          now,
        }),
      ),
    ),
    assets: normalizeProductAssets(
      form.assets.map((asset, sortOrder) => ({ ...asset, productId: base.id, sortOrder })),
      base.id,
      now,
    ),
  };
}

/** The total that somebody counted; undefined when the field was left alone. */
export function readCountedStock({ opened, typed }: EditedProduct): number | undefined {
  const shown = parseFormNumber(opened.stockQuantity, 0);
  const counted = parseFormNumber(typed.stockQuantity, shown);
  return counted === shown ? undefined : counted;
}

function splitEans(text: string): string[] {
  return text
    .split(/[,;\n]/)
    .map((code) => code.trim())
    .filter(Boolean);
}

/**
 * Lists become tables, in which each field of an entry counts for itself: whoever renames a sale unit must not
 * bring back the price that another window has changed meanwhile.
 */
function layFormOver(stored: ProductForm, { opened, typed }: EditedProduct): ProductForm {
  const { eans, saleUnits, assets, posologies, ...laid } = layChangesOver(
    toParts(stored),
    { opened: toParts(opened), typed: toParts(typed) },
    { ...WHOLE_FIELDS, entries: ['eans', 'saleUnits', 'assets', 'posologies'] },
  );
  return {
    ...laid,
    eanAliasesText: Object.values(eans).join(', '),
    saleUnits: Object.values(saleUnits),
    assets: Object.values(assets),
    posologies: Object.values(posologies),
  };
}

function toParts({ eanAliasesText, saleUnits, assets, posologies, ...fields }: ProductForm) {
  return {
    ...fields,
    eans: byKey(splitEans(eanAliasesText), (code) => `EAN ${code}`),
    saleUnits: byKey(saleUnits, ({ id }) => id),
    assets: byKey(assets, ({ id }) => id),
    posologies: byKey(posologies, ({ id }) => id),
  };
}

function byKey<Entry>(entries: readonly Entry[], keyOf: (entry: Entry) => string): Record<string, Entry> {
  return Object.fromEntries(entries.map((entry) => [keyOf(entry), entry]));
}

/** An alias that an invoice taught keeps its packaging. */
function findAlias({ eanAliases, createdAt }: Product, code: string): ProductEanAlias {
  return eanAliases.find((alias) => alias.code === code) ?? { code, source: 'manual', createdAt };
}

/**
 * Until an invoice brings some, the goods cost what is typed here. Kept, a cost that was mistyped or missing at first
 * would stay in the value of the stock and in the profit of all that is sold of it.
 */
function withTypedCost(product: Product, before: Product, saleUnits: readonly SaleUnitForm[]): Product {
  const outdated = before.realCost || before.baseCost;
  // Typed as the entry's cost, it is corrected there too.
  const isEntryCost = product.realCost === before.realCost && outdated === before.baseCost;
  const unitCost = (!isEntryCost && product.realCost) || product.baseCost;
  const isCostTyped = unitCost !== outdated;
  if (isBought(product)) {
    // By today's cost, another price would change what was earned on such goods months ago.
    const costOf = ({ createdAt }: ProductBatch) =>
      (!isCostTyped && nextLotCostOf(product, createdAt)) || unitCost;
    const batches = product.batches.map((lot) =>
      isCostKnown(lot) ? lot : { ...lot, unitCost: costOf(lot) },
    );
    const isMissingTyped = isCostTyped && !product.batches.every(isCostKnown);
    // Goods without a cost had counted as free in the average.
    const average = (isMissingTyped && computeLotWeightedUnitCost({ batches })) || product.avgCost;
    const known = { ...product, avgCost: average || unitCost, batches };
    // Beside a generic one at a third of their cost, and sold cheaper from now on, syringes still cost what they did.
    const isOtherDelivery = !isCostTyped && batches.some((lot) => lot.unitCost === unitCost);
    return isOtherDelivery ? known : correctMistypedCosts(known, unitCost, saleUnits.map(readSaleUnitPrice));
  }
  if (!unitCost || !isCostTyped) return product;
  return {
    ...product,
    realCost: unitCost,
    avgCost: unitCost,
    lastCost: unitCost,
    batches: product.batches.map((lot) => ({ ...lot, unitCost })),
  };
}

function withDefault(units: Product['saleUnits']): Product['saleUnits'] {
  if (units.some(({ isDefault }) => isDefault)) return units;
  return units.map((unit, place) => (place === 0 ? { ...unit, isDefault: true } : unit));
}
