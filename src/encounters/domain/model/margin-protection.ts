/*
 * Compares what the lines of a visit bring in with what their goods cost, and reports the first
 * kind of violation found or `undefined`. Costs and prices are clamped at zero and rounded to
 * cents before they meet, in the check as in the two predicates for single lines. A line counts as
 * protected only if its cost comes out above zero.
 */
import type { DiscountType } from '@/finance/model/charge.ts';
import { roundToTwoDecimals } from './amounts.ts';
import type { EncounterItem } from './item.ts';

/** Less than a cent short is rounding, not a sale below cost. */
const TOLERANCE = 0.009;

type PricedItem = Pick<EncounterItem, 'id' | 'quantity' | 'referenceCost' | 'totalPrice'>;

export interface MarginProtectionInput {
  items: readonly PricedItem[];
  discountAmount: number;
  discountType: DiscountType;
}

export interface MarginProtectionViolation {
  code: 'ITEM_BELOW_REFERENCE_COST' | 'GLOBAL_DISCOUNT_BELOW_PROTECTED_COST';
  message: string;
  protectedSubtotal: number;
  /**
   * For a line below cost this is the subtotal before the discount, as the check ends before it
   * gets that far.
   */
  netSubtotalAfterDiscount: number;
  /**
   * For a discount violation these are all lines with a protected cost, not just the ones that
   * lose money.
   */
  violatingItemIds: string[];
}

/** Refuses to sell below what the goods cost: line by line first, then through the visit's discount. */
export function checkMarginProtection(input: MarginProtectionInput): MarginProtectionViolation | undefined {
  const { items, discountAmount, discountType } = input;
  const eligible = items.filter((item) => protectedCostOf(item) > 0);
  const protectedSubtotal = roundToTwoDecimals(sum(eligible.map(protectedCostOf)));
  // Sums all lines, also those without a known cost, so their price can absorb a discount.
  const subtotal = roundToTwoDecimals(sum(items.map(netPriceOf)));
  const soldBelowCost = eligible.filter(isSoldBelowCost);
  if (soldBelowCost.length > 0) {
    return {
      code: 'ITEM_BELOW_REFERENCE_COST',
      message: 'O preço aplicado em um ou mais itens ficou abaixo do custo protegido.',
      protectedSubtotal,
      netSubtotalAfterDiscount: subtotal,
      violatingItemIds: soldBelowCost.map(({ id }) => id),
    };
  }
  const discount = discountType === 'percent' ? (subtotal * discountAmount) / 100 : discountAmount;
  // A negative discount counts as none, and one above the subtotal leaves zero.
  const net = roundToTwoDecimals(Math.max(0, subtotal - roundToTwoDecimals(Math.max(0, discount))));
  if (eligible.length === 0 || net + TOLERANCE >= protectedSubtotal) return undefined;
  return {
    code: 'GLOBAL_DISCOUNT_BELOW_PROTECTED_COST',
    message: 'O desconto global reduz o atendimento abaixo do custo protegido dos itens elegíveis.',
    protectedSubtotal,
    netSubtotalAfterDiscount: net,
    violatingItemIds: eligible.map(({ id }) => id),
  };
}

export function isSoldBelowCost(item: PricedItem): boolean {
  // At a cost of 20, a price of 19.99 is below: 19.99 + 0.009 is still under 20.
  return netPriceOf(item) + TOLERANCE < protectedCostOf(item);
}

/** Sold below cost, or at cost. */
export function earnsNothing(item: PricedItem): boolean {
  const cost = protectedCostOf(item);
  // Without a known cost nothing can be said, so the answer is false. At a cost of 20, a price of
  // 20 earns nothing and 20.01 does earn.
  return cost > 0 && netPriceOf(item) < cost + TOLERANCE;
}

function protectedCostOf({ referenceCost, quantity }: PricedItem): number {
  // An unknown cost counts as zero, which takes the line out of the protection.
  return roundToTwoDecimals(Math.max(0, referenceCost ?? 0) * Math.max(0, quantity));
}

function netPriceOf({ totalPrice }: PricedItem): number {
  return roundToTwoDecimals(Math.max(0, totalPrice));
}

function sum(amounts: readonly number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0);
}
