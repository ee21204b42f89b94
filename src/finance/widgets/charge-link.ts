import { buildModuleUrl } from '@/app/module-urls.ts';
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
  return chargeId ? { chargeId, intent: isOneOf(['payment'], intent) ? intent : 'detail' } : null;
}

/** The address that opens the charge in the receivables; what else the present one asks for stays in it. */
export function buildChargeLink(
  { chargeId, intent }: ChargeLink,
  location: Pick<Location, 'search'>,
): string {
  const query = new URLSearchParams(location.search);
  query.set(CHARGE, chargeId);
  query.set(INTENT, intent);
  return buildModuleUrl('financeiro', { search: `?${query}` });
}

export function removeChargeLink(search: string): string {
  const query = new URLSearchParams(search);
  query.delete(CHARGE);
  query.delete(INTENT);
  return query.size > 0 ? `?${query}` : '';
}
