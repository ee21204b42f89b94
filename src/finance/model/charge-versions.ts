import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { takeFrom } from '@/sync/model/record-parts.ts';
import { hasSeen, hasSeenAllOf } from '@/sync/model/version-stamps.ts';
import type { Charge } from './charge.ts';
import { FIELDS_OF_PAYMENT } from './charge-parts.ts';
import { deriveChargeStatus } from './receivable-rules.ts';

type Versions = Record<'own' | 'servers', Charge>;

/**
 * What is asked for is the decisive version's, as with the installments. But if that is a payment by somebody who
 * didn't know of a correction, its total is the one before it.
 */
export function joinChargeVersions(merged: Charge, versions: Versions): Charge {
  const decisive = pickDecisive(merged, versions);
  // Two devices billed the visit: neither corrected the other.
  const isSameBill = versions.own.createdAt === versions.servers.createdAt;
  const charge = takeFrom(decisive, merged, isSameBill ? FIELDS_OF_PAYMENT : fieldsOf(decisive));
  if (!isSameBill) return charge;
  // Bills of early versions have the total alone.
  const { netAmount = decisive.netAmount ?? decisive.totalAmount } = merged;
  const billedCents = toCents(netAmount) - toCents(decisive.netAmount ?? decisive.totalAmount);
  const correctionCents = billedCents + toCents(sumUnknownDifferences(merged, decisive));
  if (correctionCents === 0) return charge;
  const corrected = { ...charge, totalAmount: fromCents(toCents(decisive.totalAmount) + correctionCents) };
  return { ...corrected, status: deriveChargeStatus(corrected) };
}

/**
 * Two payments crossed, or a payment and a reversal: the decisive version's total lacks what the other one let off, or has
 * its interest still.
 */
function sumUnknownDifferences(merged: Charge, { paymentDifferences: known = {} }: Charge): number {
  const differences = Object.entries(merged.paymentDifferences ?? {});
  return sumMoney(differences.flatMap(([id, difference]) => [difference, -(known[id] ?? 0)]));
}

function fieldsOf(charge: Charge) {
  const { fieldHlc: _stamps, ...fields } = charge;
  return Object.keys(fields) as (keyof typeof fields)[];
}

/**
 * The later one, unless a payment crossed the end of the bill. Cancelled, a bill that was paid meanwhile would hide the
 * money; and one that a batch has replaced must not ask for it beside the batch.
 */
function pickDecisive(merged: Charge, { own, servers }: Versions): Charge {
  // Whoever changed only the client's name says nothing about the money.
  const isFrom = (version: Charge) =>
    FIELDS_OF_PAYMENT.every((name) => (merged[name] ?? null) === (version[name] ?? null));
  const isEither = own.createdAt !== servers.createdAt || isFrom(own) === isFrom(servers);
  const isOwn = isEither ? own.updatedAt > servers.updatedAt : isFrom(own);
  const [later, earlier] = isOwn ? [own, servers] : [servers, own];
  if (hasSeenAllOf(own, servers) || hasSeenAllOf(servers, own)) return later;
  if (Boolean(later.supersededAt) !== Boolean(earlier.supersededAt))
    return later.supersededAt ? later : earlier;
  if ((later.status === 'cancelled') === (earlier.status === 'cancelled')) return later;
  const [ended, live] = later.status === 'cancelled' ? [later, earlier] : [earlier, later];
  // Billed once more, like its visit; or put aside until it is, when the next bill counts what was paid.
  if (!hasSeen(ended.fieldHlc ?? {}, live.fieldHlc?.['cancelledAt'] ?? '')) return live;
  if (ended.cancelledAt) return ended;
  return toCents(live.paidAmount) > toCents(ended.paidAmount) ? live : ended;
}
