import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { DiscountType } from '@/finance/model/charge.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import type { EncounterForm } from './encounter-form.ts';

/** What the open visit comes to, in reais. */
export interface EditorTotals {
  itemsSubtotal: number;
  discountApplied: number;
  /** The visit's own, else the company's. */
  effectiveKmRate: number;
  kmCharge: number;
  total: number;
}

export interface BilledVisit {
  items: readonly Pick<EncounterItem, 'quantity' | 'unitPrice' | 'discountAmount'>[];
  discountAmount: number;
  discountType: DiscountType;
  kmRidden: number;
  kmRateApplied: number;
  /** Of the company. */
  defaultKmRate: number;
}

export function computeEncounterFormTotals(visit: BilledVisit): EditorTotals {
  const { items, discountAmount, discountType, defaultKmRate } = visit;
  const itemsSubtotal = toCentsExactly(items.reduce((sum, item) => sum + lineTotal(item), 0));
  const discount = discountType === 'percent' ? (itemsSubtotal * discountAmount) / 100 : discountAmount;
  const discountApplied = toCentsExactly(Math.max(0, Math.min(itemsSubtotal, discount)));
  const effectiveKmRate = visit.kmRateApplied || defaultKmRate;
  const kmCharge = toCentsExactly(Math.max(0, Math.max(0, visit.kmRidden) * effectiveKmRate));
  const total = toCentsExactly(Math.max(0, itemsSubtotal - discountApplied + kmCharge));
  return { itemsSubtotal, discountApplied, effectiveKmRate, kmCharge, total };
}

export function computeEditorTotals(
  items: BilledVisit['items'],
  form: Pick<EncounterForm, 'discountAmount' | 'discountType' | 'kmRidden'>,
  rates: Pick<BilledVisit, 'kmRateApplied' | 'defaultKmRate'>,
): EditorTotals {
  return computeEncounterFormTotals({
    items,
    discountAmount: parseMoneyInput(form.discountAmount),
    discountType: form.discountType,
    kmRidden: parseMoneyInput(form.kmRidden),
    ...rates,
  });
}

export function lineTotal({ quantity, unitPrice, discountAmount }: BilledVisit['items'][number]): number {
  return Math.max(0, quantity * unitPrice - discountAmount);
}

/** By the number's exact value: 1.115 lies just below and is 1.11, unlike in the worklist, whose totals are stored. */
function toCentsExactly(amount: number): number {
  return Number(amount.toFixed(2));
}
