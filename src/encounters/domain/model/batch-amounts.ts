import type { BatchDiscountMode, EncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import { computeEncounterTotals, roundToTwoDecimals, sumLineTotals } from './amounts.ts';
import { isChildEncounter } from './animal-group.ts';
import type { Encounter } from './encounter.ts';
import type { EncounterItem } from './item.ts';
import { isFinalizedEncounterStatus } from './status.ts';

type PricedEncounter = Pick<
  Encounter,
  'id' | 'groupMeta' | 'discountAmount' | 'discountType' | 'kmRidden' | 'kmRateApplied'
>;

export interface BilledEncounter extends PricedEncounter, Pick<Encounter, 'status'> {
  financialSnapshot: Pick<EncounterFinancialSnapshot, 'totalAmount'> | null;
}

/** What an encounter adds to its batch. The way to a shared visit is charged once, on its master. */
export function computeBillableTotal(
  encounter: PricedEncounter,
  items: readonly Pick<EncounterItem, 'totalPrice'>[],
  /** For a visit without a rate of its own. */
  companyKmRate = 0,
): number {
  // Rounded one by one, an eighth of a litre here and there would make another total than the visit shows.
  const subtotal = sumLineTotals(items.map(({ totalPrice }) => totalPrice));
  const { discountAmount, discountType } = encounter;
  const kmRate = encounter.kmRateApplied || companyKmRate;
  const kmRidden = isChildEncounter(encounter) ? 0 : encounter.kmRidden;
  return computeEncounterTotals(subtotal, discountAmount, discountType, kmRidden, kmRate).total;
}

/** An animal's part of a shared visit that has no lines of its own: its master bills it. */
export function isBilledByMaster(
  encounter: Pick<Encounter, 'id' | 'groupMeta'>,
  items: readonly unknown[],
): boolean {
  return items.length === 0 && isChildEncounter(encounter);
}

/** In reais; below it two ways of rounding differ. */
export const SMALLEST_UNBILLED_AMOUNT = 0.1;

/**
 * What a closed visit's lines come to beyond its bill: a device without a network goes on adding lines to a visit that
 * was closed elsewhere, and nobody would ever pay for them. Below 0 where it took lines out.
 */
export function findUnbilledAmount(
  encounter: BilledEncounter,
  items: readonly Pick<EncounterItem, 'totalPrice'>[],
): number {
  const billed = encounter.financialSnapshot?.totalAmount;
  // Bills of early versions don't say what they came to.
  if (!billed || !isFinalizedEncounterStatus(encounter.status)) return 0;
  const unbilled = fromCents(toCents(computeBillableTotal(encounter, items)) - toCents(billed));
  // The bill has the kilometres of a visit without a rate of its own, its lines don't.
  const isRoad = unbilled < 0 && encounter.kmRidden > 0 && !encounter.kmRateApplied;
  return isRoad || Math.abs(unbilled) < SMALLEST_UNBILLED_AMOUNT ? 0 : unbilled;
}

export interface BatchDiscount {
  discountMode?: BatchDiscountMode | undefined;
  /** Reais or a percentage. */
  discountValue?: number | undefined;
  discountReason?: string | undefined;
}

export interface BatchAmounts {
  grossAmount: number;
  discountMode: BatchDiscountMode;
  discountValue: number;
  /** In reais. */
  discountAmount: number;
  discountReason: string;
  netAmount: number;
}

/** The review shows and the closing bills the same amounts. */
export function computeBatchAmounts(total: number, discount: BatchDiscount): BatchAmounts {
  const { discountMode = 'amount', discountReason = '' } = discount;
  const grossAmount = positiveAmount(total);
  const discountValue = isFiniteNumber(discount.discountValue) ? Math.max(0, discount.discountValue) : 0;
  const asked =
    discountMode === 'percent' ? (grossAmount * Math.min(100, discountValue)) / 100 : discountValue;
  const discountAmount = Math.min(grossAmount, roundToTwoDecimals(asked));
  return {
    grossAmount,
    discountMode,
    discountValue,
    discountAmount,
    discountReason: discountReason.trim(),
    netAmount: fromCents(toCents(grossAmount) - toCents(discountAmount)),
  };
}

function positiveAmount(amount: number): number {
  return isFiniteNumber(amount) ? roundToTwoDecimals(Math.max(0, amount)) : 0;
}
