import { isOneOf } from '@/lib/values.ts';
import { normalizeEntityTypeName } from './conflict.ts';

/**
 * What happens when two devices changed one record without knowing of each other: both versions are merged by what was
 * changed in them. These lists name the exceptions.
 */

/** Nobody's version may give way unseen: a refused change is tried again until it is given up. */
const NEVER_REPLACED = ['prescriptions', 'legalacceptances'];

/** The later version stands whole. */
const STANDING_WHOLE = [
  ...NEVER_REPLACED,
  // Written once.
  ...['inventorymovements', 'payments', 'notasfiscais', 'notasfiscaisitems'],
  // All of one bill are written together.
  'installments',
  // They have ways of their own: sales are counted lot by lot, invoices count their revisions.
  ...['products', 'xmlimports'],
];

export function isMergedKind(name: string): boolean {
  return !isOneOf(STANDING_WHOLE, normalizeEntityTypeName(name));
}

export function isNeverReplaced(name: string): boolean {
  return isOneOf(NEVER_REPLACED, normalizeEntityTypeName(name));
}
