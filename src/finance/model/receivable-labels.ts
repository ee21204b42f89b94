import { isOneOf } from '@/lib/values.ts';

export const CHARGE_STATUS_LABELS = {
  pending: 'Em Aberto',
  partial: 'Parcial',
  paid: 'Quitado',
  cancelled: 'Cancelado',
} as const;
export type ChargeStatus = keyof typeof CHARGE_STATUS_LABELS;

/** On the receivables screen and its receipts; other screens and prints say "Quitado" and "Em Aberto". */
export const RECEIVABLE_STATUS_LABELS = {
  pending: 'Pendente',
  partial: 'Parcial',
  paid: 'Pago',
  cancelled: 'Cancelado',
} as const satisfies Record<ChargeStatus, string>;

export const INSTALLMENT_STATUS_LABELS = {
  open: 'Em Aberto',
  overdue: 'Vencida',
  partial: 'Parcial',
  paid: 'Quitada',
  cancelled: 'Cancelada',
} as const;
export type InstallmentStatus = keyof typeof INSTALLMENT_STATUS_LABELS;

export const BILLING_TYPE_LABELS = {
  single: 'À vista',
  installment: 'Parcelado',
} as const;
export type BillingType = keyof typeof BILLING_TYPE_LABELS;

export const PAYMENT_METHOD_LABELS = {
  pix: 'PIX',
  cash: 'Dinheiro',
  credit_card: 'Cartão de crédito',
  debit_card: 'Cartão de débito',
  bank_transfer: 'Transferência bancária',
  check: 'Cheque',
  client_credit: 'Haver do cliente',
  other: 'Outro',
} as const;
export type PaymentMethod = keyof typeof PAYMENT_METHOD_LABELS;

/** The ways in which money comes in; a client's credit came in earlier. */
export const MONEY_PAYMENT_METHODS = [
  'pix',
  'cash',
  'credit_card',
  'debit_card',
  'bank_transfer',
  'check',
  'other',
] as const satisfies readonly PaymentMethod[];
export type MoneyPaymentMethod = (typeof MONEY_PAYMENT_METHODS)[number];
const { client_credit: _credit, ...moneyLabels } = PAYMENT_METHOD_LABELS;
export const MONEY_PAYMENT_METHOD_LABELS: Readonly<Record<MoneyPaymentMethod, string>> = moneyLabels;

/** Money that is in the clinic's hands at once: such an installment is settled on the day it falls due. */
export const IMMEDIATE_PAYMENT_METHODS = [
  'cash',
  'pix',
  'debit_card',
] as const satisfies readonly PaymentMethod[];

export function isImmediatePaymentMethod(method: string | null | undefined): boolean {
  return isOneOf(IMMEDIATE_PAYMENT_METHODS, method);
}

export type BatchCloseStatus = 'pending' | 'completed' | 'cancelled';

export function isLiveInstallmentStatus(status: InstallmentStatus): boolean {
  return isOneOf(['open', 'overdue', 'partial', 'paid'], status);
}
