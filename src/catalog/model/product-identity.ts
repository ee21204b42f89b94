/*
 * Finds which identity fields an edit would change on a stored product, and words the two
 * Portuguese messages for a product that already has sales: one says the edit is blocked, the
 * other asks for confirmation. Both messages take a list of fields such as the comparison returns.
 */
import type { Product } from './product-record.ts';

/** What a product is known by in the visits that sold it. */
export const PRODUCT_IDENTITY_FIELDS = ['name', 'code', 'ean', 'principioAtivo', 'concentracao'] as const;
type IdentityField = (typeof PRODUCT_IDENTITY_FIELDS)[number];

const FIELD_NAMES: Readonly<Record<IdentityField, string>> = {
  name: 'nome',
  code: 'código',
  ean: 'EAN',
  principioAtivo: 'princípio ativo',
  concentracao: 'concentração',
};

export const IDENTITY_LOCKED = 'PRODUCT_IDENTITY_LOCKED';
export const IDENTITY_NEEDS_CONFIRMATION = 'PRODUCT_IDENTITY_EDIT_REQUIRES_CONFIRMATION';

/**
 * Spaces at either end don't count as a change, but capitals do: "Soro " equals "Soro", "soro"
 * doesn't. Empty when nothing changed.
 */
export function changedIdentityFields(stored: Product, edited: Product): IdentityField[] {
  return PRODUCT_IDENTITY_FIELDS.filter((field) => stored[field].trim() !== edited[field].trim());
}

export function describeLockedIdentity({ name }: Product, fields: readonly IdentityField[]): string {
  return `Produto "${name}" já possui vendas registradas — edição dos campos ${nameFields(fields)} bloqueada. Apenas Administrador ou Master pode alterar, com confirmação.`;
}

export function describeIdentityEdit({ name }: Product, fields: readonly IdentityField[]): string {
  return `Produto "${name}" já possui vendas registradas. Editar ${nameFields(fields)} altera o que aparece nessas vendas. Confirme para prosseguir.`;
}

function nameFields(fields: readonly IdentityField[]): string {
  return fields.map((field) => FIELD_NAMES[field]).join(', ');
}
