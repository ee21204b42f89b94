import { fromCents, toCents } from '@/lib/money.ts';
import type { Charge } from './charge.ts';
import { balanceOfCharge, type ChargeRecords, uncoveredCreditOf } from './charge-balance.ts';
import { changeCreditBy, sumCreditsFromCharge, withdrawClientCredits } from './client-credit-rules.ts';
import { type ClientCredit, createClientCredit } from './receivables.ts';

/*
 * What was paid above a bill is its client's credit. Whoever corrects the bill gives it; where two people did so, or both
 * took money for the bill, what they gave together is set right once all of it is known.
 */

const OF_CORRECTION = 'credit_';
const OF_EXCESS = `${OF_CORRECTION}excess_`;

/** The same on every device, or two people who correct one bill would both give the credit. Each correction may give one. */
export function nameCorrectionCredit(
  corrected: readonly Pick<ChargeRecords, 'charge' | 'credits'>[],
  { isExcess = true } = {},
): string {
  const [first = ''] = corrected.map(({ charge }) => charge.id).sort();
  const place = corrected.flatMap(({ credits }) => credits).length + 1;
  return `${isExcess ? OF_EXCESS : OF_CORRECTION}${first}_${place}`;
}

/** Of money that wasn't to pay its bill again. */
export function isGivenByChoice({ id }: ClientCredit): boolean {
  return id.startsWith(OF_CORRECTION) && !id.startsWith(OF_EXCESS);
}

/**
 * They go to the client of the next bill, where the visit was corrected to be another one's; what one owner paid above their
 * share stays theirs.
 */
export function passCredits(
  { charge, credits }: Pick<ChargeRecords, 'charge' | 'credits'>,
  { clientId, clientName }: Pick<Charge, 'clientId' | 'clientName'>,
): ClientCredit[] {
  const isCorrected = charge.clientId !== clientId && !charge.ownerSplitGroupId;
  const isPassed = ({ usedAmount }: ClientCredit) => isCorrected && usedAmount === 0;
  return credits.map((credit) => (isPassed(credit) ? { ...credit, clientId, clientName } : credit));
}

/** The credits that have to change for all of them to be what exceeds the bill. What is used stays given. */
export function settleExcess(bill: ChargeRecords, now: string): ClientCredit[] {
  const uncovered = bill.payments.length > 0 ? uncoveredCreditOf(bill) : 0;
  // Two people gave money back without knowing of each other, or of what was paid with its credit.
  if (uncovered > 0) return withdrawClientCredits(bill.credits, uncovered, now, { isUsedToo: true });
  const isOfExcess = ({ id }: ClientCredit) => id.startsWith(OF_EXCESS);
  const given = bill.credits.filter(isOfExcess);
  const others = bill.credits.filter((credit) => !isOfExcess(credit));
  const { charge, paidAmount } = balanceOfCharge({ ...bill, credits: others }, now);
  const excess = Math.max(0, toCents(paidAmount) - toCents(charge.totalAmount));
  const missing = excess - toCents(sumCreditsFromCharge(given, charge.id));
  // A cent may be the rounding of a batch.
  if (Math.abs(missing) <= 1 || bill.payments.length === 0) return [];
  if (missing < 0) return withdrawClientCredits(given, fromCents(-missing), now);
  const id = OF_EXCESS + charge.id;
  const { clientId, clientName, encounterId: originEncounterId } = charge;
  const reason = 'Haver gerado por pagamentos registrados em dois aparelhos, acima do valor da cobrança.';
  const known =
    given.find((credit) => credit.id === id) ??
    createClientCredit({
      ...{ id, clientId, clientName, originChargeId: charge.id, originEncounterId, amount: 0, reason, now },
    });
  return [changeCreditBy(known, fromCents(missing), now)];
}
