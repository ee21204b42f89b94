/*
 * Keeps a payment form as typed text and turns it into amounts, error messages and a preview.
 * Validation and preview both read amounts through parseAmountInput, so they agree on what a text
 * is worth. Nothing here stores a payment or changes the form it is given.
 */
import { todayLocalDate } from '@/lib/dates.ts';
import { fromCents, roundMoney, toCents } from '@/lib/money.ts';
import { formatMoneyInput, isNumberText, parseFormNumber } from '@/lib/money-input.ts';
import { isOfWrongYear } from './payment-year.ts';
import type { MoneyPaymentMethod } from './receivable-labels.ts';

export interface PaymentFormState {
  amount: string;
  discountAmount: string;
  method: MoneyPaymentMethod;
  /** A calendar date. */
  receivedAt: string;
  notes: string;
}

/** What becomes of money above the balance: the client's credit, or interest on the charge. */
export type OverpaymentAction = 'create_credit' | 'apply_as_interest';

export type PaymentFormErrors = Partial<Record<keyof PaymentFormState, string>>;

export function createPaymentForm(amount: number): PaymentFormState {
  // A balance of zero cents or less leaves the field empty, so that validation asks for an amount.
  return {
    amount: toCents(amount) > 0 ? formatMoneyInput(amount) : '',
    discountAmount: '',
    method: 'pix',
    receivedAt: todayLocalDate(),
    notes: '',
  };
}

/** An amount of money received: "1.234,56", "1.500"; 0 for "12,3,4", which must not be booked as something else. */
export function parseAmountInput(typed: string): number {
  return isNumberText(typed, { mayBeNegative: true, isAmount: true })
    ? roundMoney(parseFormNumber(typed, 0))
    : 0;
}

export function validatePaymentForm(form: PaymentFormState, visitedAt: string): PaymentFormErrors {
  // A condition that fails spreads nothing, so a valid form gives an empty object. The check for a
  // missing date stands after the year check because the later receivedAt wins.
  return {
    ...(parseAmountInput(form.amount) <= 0 && { amount: 'Informe um valor recebido maior que zero.' }),
    ...(isOfWrongYear(form.receivedAt, visitedAt) && { receivedAt: 'Confira o ano do recebimento.' }),
    ...(!form.receivedAt && { receivedAt: 'Informe a data do recebimento.' }),
    ...(parseAmountInput(form.discountAmount) < 0 && { discountAmount: 'O desconto não pode ser negativo.' }),
  };
}

/** What a payment would leave, while it is typed. */
export function previewPayment(form: Pick<PaymentFormState, 'amount' | 'discountAmount'>, balance: number) {
  const amountCents = toCents(parseAmountInput(form.amount));
  const discountCents = Math.max(0, toCents(parseAmountInput(form.discountAmount)));
  // In whole cents, with a balance of 100, a discount of "10" and "120" received, 90 is due and 30
  // is excess. A discount above the balance leaves 0 due, never less.
  const dueCents = Math.max(0, toCents(balance) - discountCents);
  return {
    discount: fromCents(discountCents),
    isDiscountTooLarge: discountCents > toCents(balance),
    dueAfterDiscount: fromCents(dueCents),
    shortfall: fromCents(Math.max(0, dueCents - amountCents)),
    excess: fromCents(Math.max(0, amountCents - dueCents)),
  };
}
