/*
 * Supplies product tests with a user who holds five product permissions, the same user with some
 * taken away, and a product form as edited.
 */
import type { EditedProduct } from '@/catalog/model/edited-product.ts';
import { type ProductForm, productToForm } from '@/catalog/model/product-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { changeProductFields } from '@/catalog/model/shared-sale-unit.ts';
import type { ActingUser } from '@/identity/model/user.ts';

/** May do everything with products. */
export const CATALOG_MASTER = {
  id: 'user_master',
  login: 'helena',
  role: 'master',
  permissionSnapshot: [
    'catalogo.produto.price.edit',
    'catalogo.produto.stock.adjust',
    'catalogo.produto.identity.edit',
    'catalogo.produto.correct-history',
    'catalogo.produto.delete',
  ],
} satisfies ActingUser;

/**
 * Without the delete permission, for example, four remain. The role stays master, and a name that
 * isn't in the list removes nothing.
 */
export function without(...permissions: string[]): ActingUser {
  const { permissionSnapshot } = CATALOG_MASTER;
  return {
    ...CATALOG_MASTER,
    permissionSnapshot: permissionSnapshot.filter((each) => !permissions.includes(each)),
  };
}

/** What somebody typed into the form of a product, as it stood when the form was opened. */
export function typeInto(product: Product | undefined, changes: Partial<ProductForm>): EditedProduct {
  const opened = productToForm(product);
  // The changes pass through `changeProductFields`, and its result, not the raw changes, is laid
  // over the opened form.
  return { opened, typed: { ...opened, ...changeProductFields({ opened, typed: opened }, changes) } };
}
