import { createId } from '@/lib/ids.ts';
import { codeOr, convertedNumberOr, textFields, textOr } from '@/lib/stored-values.ts';
import { isPlainObject, optionalString, type PlainObject, storedFields } from '@/lib/values.ts';
import type { InstallmentStatus, PaymentMethod } from './receivable-labels.ts';
import type { Supersession } from './supersession.ts';

export const INSTALLMENT_SCHEMA_VERSION = 1;
export const PAYMENT_SCHEMA_VERSION = 2;
export const CLIENT_CREDIT_SCHEMA_VERSION = 1;

/** One part of a charge with its own due date. Amounts are reais. */
export interface Installment extends Supersession {
  id: string;
  schemaVersion: number;
  chargeId: string;
  clientId: string;
  clientName: string;
  /** Position from 1. */
  installmentNumber: number;
  totalInstallments: number;
  amount: number;
  feeAmount: number;
  discountAmount?: number;
  /** The amount with its fee, less the discount. */
  totalDue: number;
  paidAmount: number;
  /** A calendar date or an ISO time; only its first ten characters count. */
  dueAt: string;
  paidAt: string | null;
  status: InstallmentStatus;
  cancelledAt?: string | null;
  notes: string;
  createdAt: string;
  updatedAt: string;
}

/** Money received for a charge. It is never edited: a reversal, with the amount negated, undoes it. */
export interface Payment {
  id: string;
  schemaVersion: number;
  chargeId: string;
  amount: number;
  method: PaymentMethod;
  receivedAt: string;
  notes: string;
  actorId: string;
  actorLogin: string;
  /** Absent on payments that earlier versions made while billing a visit: they are ordinary payments. */
  entryType?: 'payment' | 'reversal';
  reversalOfPaymentId?: string | null;
  reversedAt?: string | null;
  /** On a bill that took the place of another: the payment there that was entered, however often it moved since. */
  enteredAs?: string;
  /** Nothing here deletes a payment, but other programs of the clinic may have. */
  deletedAt?: string | null;
  createdAt: string;
  updatedAt: string;
}

/** What the clinic owes a client ("haver"), mostly from a payment above what was due. */
export interface ClientCredit {
  id: string;
  schemaVersion: number;
  clientId: string;
  clientName: string;
  originChargeId: string;
  originEncounterId: string | null;
  amount: number;
  usedAmount: number;
  availableAmount: number;
  /** By payment, what it took, and by reversal, what it gave back, less than 0. Earlier programs noted none. */
  uses?: Record<string, number>;
  status: 'available' | 'applied' | 'cancelled';
  reason: string;
  /** The charge that used up the last of it. */
  appliedToChargeId: string | null;
  appliedAt: string | null;
  createdAt: string;
  updatedAt: string;
}

type NewInstallment = Pick<
  Installment,
  | 'id'
  | 'chargeId'
  | 'clientId'
  | 'clientName'
  | 'installmentNumber'
  | 'totalInstallments'
  | 'amount'
  | 'dueAt'
> & { now: string };

export function createInstallment({ now, ...given }: NewInstallment): Installment {
  return {
    ...given,
    schemaVersion: INSTALLMENT_SCHEMA_VERSION,
    feeAmount: 0,
    totalDue: given.amount,
    paidAmount: 0,
    paidAt: null,
    status: 'open',
    notes: '',
    createdAt: now,
    updatedAt: now,
  };
}

type NewPayment = Pick<Payment, 'chargeId' | 'amount' | 'method' | 'notes' | 'actorId' | 'actorLogin'> &
  Partial<Pick<Payment, 'id' | 'receivedAt' | 'reversalOfPaymentId' | 'enteredAs'>> & { now: string };

/** With the payment that it takes back, it is a reversal. */
export function createPayment({ now, reversalOfPaymentId = null, ...given }: NewPayment): Payment {
  return {
    id: createId('payment'),
    schemaVersion: PAYMENT_SCHEMA_VERSION,
    receivedAt: now,
    ...given,
    entryType: reversalOfPaymentId ? 'reversal' : 'payment',
    reversalOfPaymentId,
    reversedAt: reversalOfPaymentId ? now : null,
    createdAt: now,
    updatedAt: now,
  };
}

type NewClientCredit = Pick<
  ClientCredit,
  'id' | 'clientId' | 'clientName' | 'originChargeId' | 'originEncounterId' | 'amount' | 'reason'
> & { now: string };

export function createClientCredit({ now, ...given }: NewClientCredit): ClientCredit {
  return {
    ...given,
    schemaVersion: CLIENT_CREDIT_SCHEMA_VERSION,
    usedAmount: 0,
    availableAmount: given.amount,
    status: 'available',
    appliedToChargeId: null,
    appliedAt: null,
    createdAt: now,
    updatedAt: now,
  };
}

export function normalizeInstallment(value: unknown): Installment {
  const stored = storedFields<Installment>(value);
  const now = new Date().toISOString();
  return {
    id: textOr(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, INSTALLMENT_SCHEMA_VERSION),
    chargeId: textOr(stored.chargeId),
    clientId: textOr(stored.clientId),
    clientName: textOr(stored.clientName),
    installmentNumber: convertedNumberOr(stored.installmentNumber, 1),
    totalInstallments: convertedNumberOr(stored.totalInstallments, 1),
    amount: convertedNumberOr(stored.amount, 0),
    feeAmount: convertedNumberOr(stored.feeAmount, 0),
    discountAmount: convertedNumberOr(stored.discountAmount, 0),
    totalDue: convertedNumberOr(stored.totalDue ?? stored.amount, 0),
    paidAmount: convertedNumberOr(stored.paidAmount, 0),
    dueAt: textOr(stored.dueAt),
    paidAt: optionalString(stored.paidAt),
    status: codeOr(stored.status, 'open'),
    cancelledAt: optionalString(stored.cancelledAt),
    supersededAt: optionalString(stored.supersededAt),
    supersededByBatchId: optionalString(stored.supersededByBatchId),
    replacedByBatchId: optionalString(stored.replacedByBatchId),
    cancellationReason: optionalString(stored.cancellationReason),
    notes: textOr(stored.notes),
    createdAt: textOr(stored.createdAt, now),
    updatedAt: textOr(stored.updatedAt, now),
  };
}

/** The server's copy owes only what it says: it never takes its total from the principal. */
export function installmentFromServer(value: unknown): Installment {
  return {
    ...normalizeInstallment(value),
    totalDue: convertedNumberOr(storedFields<Installment>(value).totalDue, 0),
  };
}

/**
 * Payments are the clinic's evidence of money received: they are handed out as they were written. Only an amount that was
 * written as text becomes a number, or it would count as nothing, and one without its charge or date would keep
 * all others from being counted.
 */
export function normalizePayment(value: unknown): Payment {
  const payment = storedFields<Payment>(value) as Payment;
  return {
    ...payment,
    ...textFields(payment, ['chargeId', 'receivedAt', 'notes', 'actorLogin']),
    amount: convertedNumberOr(payment.amount, 0),
  };
}

export function normalizeClientCredit(value: unknown): ClientCredit {
  const stored = storedFields<ClientCredit>(value);
  const now = new Date().toISOString();
  return {
    id: textOr(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, CLIENT_CREDIT_SCHEMA_VERSION),
    clientId: textOr(stored.clientId),
    clientName: textOr(stored.clientName),
    originChargeId: textOr(stored.originChargeId),
    originEncounterId: optionalString(stored.originEncounterId),
    amount: convertedNumberOr(stored.amount, 0),
    usedAmount: convertedNumberOr(stored.usedAmount, 0),
    availableAmount: convertedNumberOr(stored.availableAmount, 0),
    ...(isPlainObject(stored.uses) && { uses: readUses(stored.uses) }),
    status: codeOr(stored.status, 'available'),
    reason: textOr(stored.reason),
    appliedToChargeId: optionalString(stored.appliedToChargeId),
    appliedAt: optionalString(stored.appliedAt),
    createdAt: textOr(stored.createdAt, now),
    updatedAt: textOr(stored.updatedAt, now),
  };
}

function readUses(uses: PlainObject): Record<string, number> {
  return Object.fromEntries(Object.entries(uses).map(([id, amount]) => [id, convertedNumberOr(amount, 0)]));
}
