import type { EncounterItem } from './item.ts';
import { lineTotal } from './visit-totals.ts';

const PRICED = ['quantity', 'unitPrice', 'discountAmount'] as const;

/** What a line comes to follows from figures that may have come from either version. */
export function joinItemVersions(
  merged: EncounterItem,
  { own, servers }: Readonly<Record<'own' | 'servers', EncounterItem>>,
): EncounterItem {
  const known = [servers, own].find((version) => PRICED.every((name) => version[name] === merged[name]));
  return { ...merged, totalPrice: known?.totalPrice ?? lineTotal(merged) };
}
