/*
 * Checks an expense typed by hand and turns it into an unpaid payable title with a single
 * installment. Validation and building are separate steps: the builder trims and rounds but
 * rejects nothing, so the errors have to be looked at first.
 */
import { createId } from '@/lib/ids.ts';
import { roundMoney, toCents } from '@/lib/money.ts';
import { type PayableTitle, unpaidTitle } from './payable-title.ts';

/** An expense without an invoice, such as rent or power. */
export interface ManualPayableInput {
  supplierId?: string;
  supplierName: string;
  description: string;
  /** A calendar date; empty means the due date. */
  issuedAt: string;
  dueAt: string;
  /** Not a number when what was typed is none. */
  amount: number;
  notes: string;
}

export type ManualPayableErrors = Partial<Record<keyof ManualPayableInput, string>>;

/**
 * Reports all problems at once, keyed by field; an empty object means none were found. Spreading
 * false adds no key.
 */
export function validateManualPayable(payable: ManualPayableInput): ManualPayableErrors {
  return {
    ...(!payable.supplierName.trim() && { supplierName: 'Informe o fornecedor ou favorecido.' }),
    ...(!payable.description.trim() && { description: 'Informe a descrição ou número do documento.' }),
    ...(!payable.dueAt.trim() && { dueAt: 'Informe a data de vencimento.' }),
    ...(toCents(payable.amount) <= 0 && { amount: 'Informe um valor maior que zero.' }),
  };
}

/**
 * The id also forms the source and idempotency keys. Without one, each call makes a new title with
 * new keys, so a repeat meant as the same expense has to pass the same id.
 */
export function buildManualPayableTitle(
  payable: ManualPayableInput,
  now: string,
  id = createId('payable'),
): PayableTitle {
  const amount = roundMoney(payable.amount);
  const dueAt = payable.dueAt.trim();
  return {
    ...unpaidTitle(dueAt, amount, now),
    id,
    supplierId: payable.supplierId?.trim() ?? '',
    supplierName: payable.supplierName.trim(),
    sourceType: 'manual',
    sourceKey: `manual:${id}`,
    aggregateId: id,
    correlationId: id,
    idempotencyKey: `manual-payable:${id}`,
    invoiceNumber: payable.description.trim(),
    installmentLabel: '1/1',
    issuedAt: payable.issuedAt.trim() || dueAt,
    notes: payable.notes.trim(),
  };
}
