import { SMALLEST_UNBILLED_AMOUNT } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Charge, EncounterFinancialSnapshot, OwnerSplitEntry } from '@/finance/model/charge.ts';
import type { ChargeBalance } from '@/finance/model/charge-balance.ts';
import type { SettlementTerms } from '@/finance/model/paid-before.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';

/*
 * A visit keeps how it was billed, as of that day. Printed so, a debt that was paid since would be asked for again, and
 * money that was given back would be confirmed: these give the visit with what is owed and held now.
 */

export type Debt = Pick<ChargeBalance, 'openAmount' | 'paidAmount'> & SettlementTerms;

export interface ShareOfBatch extends Debt {
  batchDiscount: number;
}

/** Billed alone. `balances` are those of all charges that count for the visit. */
export function withOwnDebt(
  encounter: Encounter,
  balances: readonly ChargeBalance[],
  { settlementDiscount, settlementInterest }: SettlementTerms,
): Encounter {
  const { financialSnapshot: billed } = encounter;
  if (!billed) return encounter;
  const openAmount = sumMoney(balances.map((balance) => balance.openAmount));
  // What was paid on a charge that gave way to this bill became the client's credit, or counts here by now.
  const active = balances.filter(({ charge }) => isInForce(charge));
  const { ownerSplit, ownerSplitGroupId } = billed;
  const ofOwners = balances.filter(({ charge }) => isOfSplit(charge, ownerSplitGroupId));
  return {
    ...encounter,
    financialSnapshot: {
      ...billed,
      openAmount,
      settlementDiscount,
      settlementInterest,
      ...splitReceived(billed, sumMoney(active.map(({ paidAmount }) => paidAmount))),
      ...(ownerSplit && { ownerSplit: ownerSplit.flatMap((owner) => withShareOf(owner, ofOwners)) }),
    },
  };
}

/** Billed with others: `share` is the visit's part of what the batch still lacks and what was paid on it. */
export function withBatchDebt(encounter: Encounter, share: ShareOfBatch | undefined): Encounter {
  const { financialSnapshot: billed } = encounter;
  if (!billed || !share) return encounter;
  const { paidAmount, ...debt } = share;
  return { ...encounter, financialSnapshot: { ...billed, ...debt, ...splitReceived(billed, paidAmount) } };
}

function splitReceived({ amountReceivedNow }: EncounterFinancialSnapshot, held: number) {
  // The bill of a batch spreads its cents in another way: the odd one would read as a later payment.
  const isAllThen = held - amountReceivedNow < SMALLEST_UNBILLED_AMOUNT;
  const thenCents = toCents(isAllThen ? held : amountReceivedNow);
  return {
    amountReceivedNow: fromCents(thenCents),
    amountReceivedLater: fromCents(toCents(held) - thenCents),
  };
}

function isOfSplit({ ownerSplitGroupId }: Charge, group: string | undefined): boolean {
  return Boolean(ownerSplitGroupId) && (!group || ownerSplitGroupId === group);
}

/** An owner whose charge was cancelled owes nothing, and is no longer named. */
function withShareOf(owner: OwnerSplitEntry, balances: readonly ChargeBalance[]): OwnerSplitEntry[] {
  // Merging clients hands the charge to another one, under the id it was given for this owner: looked for by client
  // alone, a paid share would be asked for again.
  const billed = balances.filter(({ charge }) => charge.id.endsWith(`_${owner.clientId}`));
  const own =
    billed.length > 0 ? billed : balances.filter(({ charge }) => charge.clientId === owner.clientId);
  if (own.length === 0) return [owner];
  const active = own.find(({ charge }) => isInForce(charge));
  if (!active) return [];
  const clientName = active.charge.clientName || owner.clientName;
  const paidCents = toCents(owner.amount) - toCents(active.openAmount);
  return [{ ...owner, clientName, paidAmount: fromCents(Math.max(0, paidCents)) }];
}
