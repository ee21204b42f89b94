import { sumMoney } from '@/lib/money.ts';
import {
  computeEncounterTotals,
  type EncounterTotals,
  roundToTwoDecimals,
  sumLineTotals,
} from './amounts.ts';
import { type BilledEncounter, findUnbilledAmount, SMALLEST_UNBILLED_AMOUNT } from './batch-amounts.ts';
import type { EncounterItem } from './item.ts';
import { isOpenEncounterStatus } from './status.ts';

type PricedLine = Pick<EncounterItem, 'quantity' | 'unitPrice' | 'discountAmount' | 'totalPrice'>;

/** What a visit comes to, in reais. The discount is at most the subtotal, as its charge stores it. */
export interface VisitTotals extends EncounterTotals {
  itemsSubtotal: number;
  /** The visit's own, else the company's; of a closed visit the one it was billed at. */
  effectiveKmRate: number;
}

/** The one figure of a visit: its editor, the lists, the reports and the bill itself take it from here. */
export function computeVisitTotals(
  visit: BilledEncounter,
  items: readonly PricedLine[],
  companyKmRate: number,
): VisitTotals {
  const { status, financialSnapshot, discountAmount, discountType, kmRidden, kmRateApplied } = visit;
  // Bills of early versions don't say what they came to.
  const billed = isOpenEncounterStatus(status) ? 0 : (financialSnapshot?.totalAmount ?? 0);
  const subtotal = sumLineTotals(items.map(lineTotal));
  // A rate that the company set since would make every closed visit dearer than its bill.
  const effectiveKmRate = kmRateApplied || (billed ? 0 : companyKmRate);
  const asked = computeEncounterTotals(subtotal, discountAmount, discountType, kmRidden, effectiveKmRate);
  const itemsSubtotal = roundToTwoDecimals(subtotal);
  const discountApplied = Math.min(itemsSubtotal, asked.discountApplied);
  const totals = { ...asked, itemsSubtotal, discountApplied, effectiveKmRate };
  return billed
    ? withBilledTotal(totals, visit, sumMoney([billed, findUnbilledAmount(visit, items)]))
    : totals;
}

export function lineTotal(item: Pick<PricedLine, 'quantity' | 'unitPrice' | 'discountAmount'>): number {
  return Math.max(0, item.quantity * item.unitPrice - item.discountAmount);
}

/** Whatever the goods don't explain was the road; a cent of it is only another way of rounding the discount. */
function withBilledTotal(totals: VisitTotals, visit: BilledEncounter, total: number): VisitTotals {
  const { discountApplied, kmCharge } = totals;
  const unexplained = sumMoney([total, -totals.itemsSubtotal, discountApplied, -kmCharge]);
  if (Math.abs(unexplained) < SMALLEST_UNBILLED_AMOUNT) {
    return {
      ...totals,
      total,
      discountApplied: discountApplied && sumMoney([discountApplied, -unexplained]),
    };
  }
  if (unexplained < 0 || visit.kmRateApplied || visit.kmRidden <= 0) return { ...totals, total };
  return { ...totals, total, kmCharge: unexplained, effectiveKmRate: unexplained / visit.kmRidden };
}
