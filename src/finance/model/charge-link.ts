/*
 * Reads which charge to open from a URL's query string, and strips those two parameters again
 * while keeping the others.
 */
import { isOneOf } from '@/lib/values.ts';

/** What a link from another screen asks the receivables to open. */
export interface ChargeLink {
  chargeId: string;
  intent: 'detail' | 'payment';
}

const CHARGE = 'financeiroChargeId';
const INTENT = 'financeiroIntent';

export function readChargeLink(search: string): ChargeLink | null {
  const query = new URLSearchParams(search);
  const chargeId = query.get(CHARGE);
  const intent = query.get(INTENT);
  // An empty id counts as no link; a missing or unknown intent opens the detail.
  return chargeId ? { chargeId, intent: isOneOf(['payment'], intent) ? intent : 'detail' } : null;
}

export function removeChargeLink(search: string): string {
  const query = new URLSearchParams(search);
  query.delete(CHARGE);
  query.delete(INTENT);
  // Without parameters left, a lone `?` would remain.
  return query.size > 0 ? `?${query}` : '';
}
