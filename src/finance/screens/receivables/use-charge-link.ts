import { useEffect, useEffectEvent } from 'react';
import { type ChargeLink, readChargeLink, removeChargeLink } from '@/finance/widgets/charge-link.ts';
import type { Receivables } from './use-receivables.ts';

/** Opens the charge that the page's address names, once it is on the list. */
export function useChargeLink({ rows, isComplete }: Receivables, open: (link: ChargeLink) => void): void {
  const follow = useEffectEvent(() => {
    const { pathname, search, hash } = window.location;
    const link = readChargeLink(search);
    const isListed = rows.some(({ id }) => id === link?.chargeId);
    // Until all are read, the charge may only be further down.
    if (!link || rows.length === 0 || !(isListed || isComplete)) return;
    window.history.replaceState(window.history.state, '', pathname + removeChargeLink(search) + hash);
    if (isListed) open(link);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the list has changed
  useEffect(() => follow(), [rows, isComplete]);
}
