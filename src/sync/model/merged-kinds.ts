import { normalizeEntityTypeName } from './conflict.ts';
import type { NamedKind } from './kind-names.ts';

/**
 * What happens when two devices changed one record without knowing of each other: both versions are merged by what was
 * changed in them. These lists name the exceptions.
 */

/** Nobody's version may give way unseen: a refused change is tried again until it is given up. */
const NEVER_REPLACED: readonly NamedKind[] = ['prescriptions', 'legalAcceptances'];

/** The later version stands whole. */
const STANDING_WHOLE: readonly NamedKind[] = [
  ...NEVER_REPLACED,
  // Written once.
  ...(['inventoryMovements', 'payments', 'notasFiscais', 'notasFiscaisItems'] as const),
  // All of one bill are written together.
  'installments',
  // They have ways of their own: sales are counted lot by lot, invoices count their revisions.
  ...(['products', 'xmlImports'] as const),
];

export function isMergedKind(name: string): boolean {
  return !isOneOfKinds(STANDING_WHOLE, name);
}

export function isNeverReplaced(name: string): boolean {
  return isOneOfKinds(NEVER_REPLACED, name);
}

function isOneOfKinds(kinds: readonly NamedKind[], name: string): boolean {
  return kinds.some((kind) => normalizeEntityTypeName(kind) === normalizeEntityTypeName(name));
}
