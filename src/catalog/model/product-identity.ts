import type { Product } from './types.ts';

/** What a product is known by in the visits that sold it. */
export const PRODUCT_IDENTITY_FIELDS = ['name', 'code', 'ean', 'principioAtivo', 'concentracao'] as const;
type IdentityField = (typeof PRODUCT_IDENTITY_FIELDS)[number];

export const IDENTITY_LOCKED = 'PRODUCT_IDENTITY_LOCKED';
export const IDENTITY_NEEDS_CONFIRMATION = 'PRODUCT_IDENTITY_EDIT_REQUIRES_CONFIRMATION';

export function changedIdentityFields(stored: Product, edited: Product): IdentityField[] {
  return PRODUCT_IDENTITY_FIELDS.filter((field) => stored[field].trim() !== edited[field].trim());
}

export function describeLockedIdentity({ name }: Product, fields: readonly IdentityField[]): string {
  return `Produto "${name}" já possui vendas registradas — edição dos campos ${fields.join(', ')} bloqueada. Apenas Administrador ou Master pode alterar, com confirmação.`;
}

export function describeIdentityEdit({ name }: Product, fields: readonly IdentityField[]): string {
  return `Produto "${name}" já possui vendas registradas. Editar ${fields.join(', ')} altera o que aparece nessas vendas. Confirme para prosseguir.`;
}
