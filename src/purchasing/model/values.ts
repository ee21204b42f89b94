import { parseMoneyInput } from '@/lib/money-input.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { finiteNumberOr, isFiniteNumber, roundTo } from '@/lib/values.ts';

/**
 * Reads the numbers of an invoice's file. Two separators ("1.234,56") give 0 rather than a guess: what people type
 * is read with `parseMoneyInput`.
 */
export function parseDecimal(value: unknown): number {
  const text = textOf(value)
    .replace(',', '.')
    .replace(/[^\d.-]/g, '');
  return finiteNumberOr(text, 0);
}

export function digitsOnly(value: unknown): string {
  return onlyDigits(textOf(value));
}

export function trimmedOr(value: unknown, fallback: string): string {
  return textOf(value) || fallback;
}

export function isPositiveFinite(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}

export function collapsePurchaseTextWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** The digits that identify a product; a code of zeros identifies none. */
export function normalizeGtin(value: unknown): string {
  const digits = digitsOnly(value);
  return /[^0]/.test(digits) ? digits : '';
}

/** The digits as the invoice has them: suppliers write "SEM GTIN" where there is no code. */
export function normalizeGtinDigits(value: unknown): string {
  return textOf(value).toUpperCase() === 'SEM GTIN' ? '' : digitsOnly(value);
}

/** GS1 modulo 10, over the digits before the check digit. */
export function computeGtinCheckDigit(digits: string): number {
  const sum = [...digits].reverse().reduce((total, digit, index) => {
    return total + Number(digit) * (index % 2 === 0 ? 3 : 1);
  }, 0);
  return (10 - (sum % 10)) % 10;
}

export function isValidGtin(value: unknown): boolean {
  const digits = digitsOnly(value);
  if (![8, 12, 13, 14].includes(digits.length)) return false;
  return Number(digits.at(-1)) === computeGtinCheckDigit(digits.slice(0, -1));
}

export function collectItemGtins(item: {
  readonly ean: string;
  readonly eanTributary: string;
  readonly packagingGtin: string;
}): string[] {
  const codes = [item.ean, item.eanTributary, item.packagingGtin].map(normalizeGtin);
  return [...new Set(codes.filter(Boolean))];
}

/** Accents stay: fingerprints of stored entries were made with them. */
export function normalizeForMatching(value: unknown): string {
  return textOf(value).normalize('NFD').toLowerCase();
}

/** Share of words that both texts have, from 0 to 1, over the longer one. */
export function tokenSimilarity(a: unknown, b: unknown): number {
  const [wordsOfA, wordsOfB] = [wordsOf(a), wordsOf(b)];
  if (wordsOfA.size === 0 || wordsOfB.size === 0) return 0;
  const shared = [...wordsOfA].filter((word) => wordsOfB.has(word));
  return shared.length / Math.max(wordsOfA.size, wordsOfB.size);
}

export function applyMarkup(cost: number | null | undefined, markupPercent: number): number {
  return isPositiveFinite(cost) ? roundTo(cost * (1 + markupPercent / 100), 2) : 0;
}

/** For goods that have no price yet. */
export function proposePrice(cost: number): number {
  return applyMarkup(cost, 30);
}

export function computeMarkupPercent(cost: number | null | undefined, price: number): number {
  return isPositiveFinite(cost) && price > 0 ? roundTo(((price - cost) / cost) * 100, 2) : 0;
}

/** A factor as it counts. Below 1 it was once learned from taxed weights: ten bottles of half a kilo are ten bottles. */
export function countedFactor(factor: number): number {
  return Math.max(factor, 1);
}

export function computeStockQuantity(quantityPurchase: number, factor: number): number {
  return roundTo(Math.max(quantityPurchase, 0) * countedFactor(factor), 4);
}

interface CostedLine {
  readonly grossTotal: number;
  readonly allocatedExtra: number;
  readonly allocatedDiscount: number;
  readonly quantityPurchase: number;
}

/** Cost of one stock unit, with the line's share of freight, charges and discount. */
export function computeRealUnitCost(line: CostedLine, factor: number): number {
  const total = line.grossTotal + line.allocatedExtra - line.allocatedDiscount;
  const quantity = line.quantityPurchase > 0 ? line.quantityPurchase : 1;
  return roundTo(total / quantity / countedFactor(factor), 4);
}

/** What was typed for the factor; a stored line that nobody counts anew keeps its own. */
export function resolveEditedConversionFactor(
  { conversionFactor }: { readonly conversionFactor?: string | number | undefined },
  fallback: number,
): number {
  if (conversionFactor !== undefined) return countedFactor(parseMoneyInput(conversionFactor));
  return isPositiveFinite(fallback) ? fallback : 1;
}

export function describeSmallFactor(typed: string): string | undefined {
  const factor = parseMoneyInput(typed);
  return factor > 0 && factor < 1 ? 'O fator mínimo é 1. Conte o estoque em uma unidade menor.' : undefined;
}

/** Stock units per purchase unit, as the invoice's two quantities of one line tell it. */
export function computeTributaryConversionFactor(commercial: number, tributary: number): number {
  return isPositiveFinite(commercial) && isPositiveFinite(tributary) ? roundTo(tributary / commercial, 6) : 1;
}

/**
 * Names and codes as they are looked up: accents count, capitals don't, nor what nobody sees. Pasted with two blanks, a
 * product was unknown to whoever typed its name on an invoice.
 */
export function foldKey(text: string): string {
  return collapsePurchaseTextWhitespace(text.replace(/\p{Cf}/gu, '')).toLocaleLowerCase('pt-BR');
}

function textOf(value: unknown): string {
  return String(value ?? '').trim();
}

function wordsOf(value: unknown): Set<string> {
  return new Set(normalizeForMatching(value).split(/\s+/).filter(Boolean));
}
