import { findNoNumber } from '@/lib/money-input.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { EditedProduct } from './edited-product.ts';
import type { ProductForm } from './product-form.ts';
import type { Posology, Product } from './product-record.ts';

/** Empty for a valid form; otherwise in the order in which the errors are to be mended. */
export function validateProductForm(
  { opened, typed: form }: EditedProduct,
  products: readonly Pick<Product, 'id' | 'ean'>[],
): Partial<Record<keyof ProductForm, string>> {
  const ean = form.ean.trim();
  // Two that have one already, from two devices or an old import, can still be edited.
  const isNew = ean !== '' && ean !== opened.ean.trim();
  const isTaken = isNew && products.some((other) => other.ean.trim() === ean && other.id !== form.id);
  return presentFields({
    name: form.name.trim() ? null : 'Informe o nome do produto.',
    category: form.category.trim() ? null : 'Informe a categoria.',
    ean: isTaken ? 'Já existe um produto com este EAN.' : null,
    saleUnits: findNoNumber(
      form.saleUnits.map(({ displayName, conversionFactorToBase, price, minMarkupPercent }) => ({
        [`Fator base de ${displayName}`]: conversionFactorToBase,
        [`Preço de ${displayName}`]: price,
        [`Mínimo de ${displayName}`]: minMarkupPercent,
      })),
    ),
    posologies: findWrongDose(form.posologies.filter((each) => !opened.posologies.includes(each))),
  });
}

function findWrongDose(posologies: readonly Posology[]): string | undefined {
  const doses = posologies.map(({ minMgPerKg, maxMgPerKg }) => [minMgPerKg, maxMgPerKg] as const);
  if (doses.flat().some(Number.isNaN)) {
    return 'Posologia: informe só o número da dose, sem ponto de milhar: 22000 ou 1,1.';
  }
  // "11 a 2,2 mg/kg" was to be 1,1: prescriptions would go by it.
  const isReversed = doses.some(([min, max]) => min !== null && max !== null && min > max);
  return isReversed ? 'Posologia: a dose mínima é maior que a máxima. Confira a vírgula.' : undefined;
}
