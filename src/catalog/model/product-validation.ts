import { presentFields } from '@/lib/stored-values.ts';
import type { ProductForm } from './product-form.ts';
import type { Product } from './product-record.ts';

/** Empty for a valid form; otherwise in the order in which the errors are to be mended. */
export function validateProductForm(
  form: ProductForm,
  products: readonly Pick<Product, 'id' | 'ean'>[],
): Partial<Record<keyof ProductForm, string>> {
  const ean = form.ean.trim();
  const isTaken = ean !== '' && products.some((other) => other.ean.trim() === ean && other.id !== form.id);
  return presentFields({
    name: form.name.trim() ? null : 'Informe o nome do produto.',
    category: form.category.trim() ? null : 'Informe a categoria.',
    ean: isTaken ? 'Já existe um produto com este EAN.' : null,
  });
}
