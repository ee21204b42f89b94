import { isFiniteNumber, roundTo } from '@/lib/values.ts';

/** Quantities are held to 4 decimals: a difference of one in the last place is rounding, not stock. */
export const STOCK_QUANTITY_EPSILON = 0.0001;

/**
 * Of seven doses from a vial each takes 0,1429: the last one finds 0,0003 too little. What lists would show as 0 is
 * nothing to warn of.
 */
export const SHOWN_STOCK_QUANTITY = 0.005;

export function roundQuantity(quantity: number): number {
  // Adding 0 turns a rounded -0.00001 into 0; screens would write the other zero as "-0".
  return roundTo(quantity, 4) + 0;
}

const quantityFormat = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 2 });

/** "1.234,57" */
export function formatQuantityPtBr(quantity: number): string {
  return quantityFormat.format(Math.abs(quantity) < SHOWN_STOCK_QUANTITY ? 0 : quantity);
}

export function sumQuantities(quantities: readonly number[]): number {
  return roundQuantity(quantities.reduce((total, quantity) => total + quantity, 0));
}

export function positiveOrZero(value: unknown): number {
  return isFiniteNumber(value) && value > 0 ? value : 0;
}

export function nonNegativeIntOr(value: unknown, fallback: number): number {
  return isFiniteNumber(value) && value >= 0 ? Math.trunc(value) : fallback;
}

export function positiveIntOrUndefined(value: unknown): number | undefined {
  return isFiniteNumber(value) && value > 0 ? Math.trunc(value) : undefined;
}

/** A negative number reads 0 here, and is no value at all for `nonNegativeDecimal4OrUndefined`. */
export function nonNegativeDecimal4Or(value: unknown, fallback = 0): number {
  return isFiniteNumber(value) ? roundQuantity(Math.max(0, value)) : fallback;
}

export function nonNegativeDecimal4OrUndefined(value: unknown): number | undefined {
  return isFiniteNumber(value) && value >= 0 ? roundQuantity(value) : undefined;
}

export function positiveDecimal6Or(value: unknown, fallback = 1): number {
  return isFiniteNumber(value) && value > 0 ? roundTo(value, 6) : fallback;
}
