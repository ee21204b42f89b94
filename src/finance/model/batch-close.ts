/*
 * Defines the record of a batch closing and the ways to obtain one: made new, read from storage,
 * or taken from the server. A new batch starts pending and without a charge. Reading accepts a
 * value of unknown shape and puts a default in place of what is missing, so code that compares
 * batches can rely on the field types. The server path goes through the same reading and differs
 * only in the time of execution.
 */
import { codeOr, convertedNumberOr, listOf, numberOr, textOr } from '@/lib/stored-values.ts';
import { isOneOf, optionalString, storedFields } from '@/lib/values.ts';
import type { StampedVersion } from '@/sync/model/version-stamps.ts';
import type { BatchDiscountMode } from './charge.ts';
import type { BatchCloseStatus } from './receivable-labels.ts';
import type { Supersession } from './supersession.ts';

/**
 * Also assumed for stored batches that carry no version of their own.
 */
export const BATCH_CLOSE_SCHEMA_VERSION = 1;

/** Several encounters of one client billed by one charge ("fechamento em lote"). Amounts are reais. */
export interface BatchClose extends Required<Supersession>, StampedVersion {
  id: string;
  schemaVersion: number;
  /** "LOTE-2026-7QX2". It only looks unique: two batches may share it. */
  batchNumber: string;
  clientId: string;
  clientName: string;
  encounterIds: string[];
  encounterCount: number;
  /** Absent, like the net amount, on batches of early versions: `totalAmount` is all they say. */
  grossAmount?: number;
  /**
   * Null when there is no discount, and also when the stored mode is neither 'amount' nor
   * 'percent'.
   */
  discountMode: BatchDiscountMode | null;
  /** As entered: reais or a percentage. */
  discountValue: number;
  discountAmount: number;
  discountReason: string | null;
  /**
   * Preferred to `totalAmount` when the signatures of two batches are compared; `totalAmount`
   * steps in only where this is absent.
   */
  netAmount?: number;
  totalAmount: number;
  /**
   * Null on a new batch. Duplicate reconciliation falls back on it when no charge record points to
   * the batch.
   */
  chargeId: string | null;
  /**
   * A batch without one can still be recognised by its client, encounters and amount.
   */
  idempotencyKey?: string;
  status: BatchCloseStatus;
  cancelledAt: string | null;
  executedByUserId: string;
  /**
   * Empty if a stored batch doesn't say; it stands in for an empty `createdAt` when ages are
   * compared.
   */
  executedAt: string;
  completedAt: string | null;
  errorMessage: string | null;
  notes: string;
  /**
   * Decides which of several matching batches is the oldest. It is compared as text, so the format
   * has to sort by time.
   */
  createdAt: string;
  updatedAt: string;
}

export interface NewBatchClose {
  id: string;
  batchNumber: string;
  clientId: string;
  clientName: string;
  encounterIds: readonly string[];
  totalAmount: number;
  grossAmount?: number | undefined;
  discountMode?: BatchDiscountMode | null | undefined;
  discountValue?: number | undefined;
  discountAmount?: number | undefined;
  discountReason?: string | null | undefined;
  netAmount?: number | undefined;
  idempotencyKey: string;
  executedByUserId: string;
  /**
   * Becomes the time of execution, creation and last update alike.
   */
  now: string;
}

/**
 * Gross and net amounts fall back on the total, so a new batch always has both: a total of 100
 * given alone yields 100 for all three. The encounter ids are copied, so later changes to the
 * caller's list don't reach the batch, and the count is taken from the list as given, repeated ids
 * included.
 */
export function createBatchClose(given: NewBatchClose): BatchClose {
  return {
    id: given.id,
    schemaVersion: BATCH_CLOSE_SCHEMA_VERSION,
    batchNumber: given.batchNumber,
    clientId: given.clientId,
    clientName: given.clientName,
    encounterIds: [...given.encounterIds],
    encounterCount: given.encounterIds.length,
    grossAmount: given.grossAmount ?? given.totalAmount,
    discountMode: given.discountMode ?? null,
    discountValue: given.discountValue ?? 0,
    discountAmount: given.discountAmount ?? 0,
    discountReason: given.discountReason ?? null,
    netAmount: given.netAmount ?? given.totalAmount,
    totalAmount: given.totalAmount,
    chargeId: null,
    idempotencyKey: given.idempotencyKey,
    status: 'pending',
    cancelledAt: null,
    supersededAt: null,
    supersededByBatchId: null,
    replacedByBatchId: null,
    cancellationReason: null,
    executedByUserId: given.executedByUserId,
    executedAt: given.now,
    completedAt: null,
    errorMessage: null,
    notes: '',
    createdAt: given.now,
    updatedAt: given.now,
  };
}

/**
 * An id ending in "7qx2" gives "LOTE-2026-7QX2" during 2026. The year comes from the device's
 * clock and time zone at the moment of the call, not from the batch.
 */
export function buildBatchNumber(batchCloseId: string): string {
  const year = String(new Date().getFullYear()).padStart(4, '0');
  return `LOTE-${year}-${batchCloseId.slice(-4).toUpperCase()}`;
}

/**
 * Optional fields of the wrong type are left out rather than set to a default: a net amount of 0
 * would hide `totalAmount` from the signature, which falls back only on an absent one. The stored
 * encounter count is kept and not recomputed from the ids.
 */
export function normalizeBatchClose(value: unknown): BatchClose {
  const stored = storedFields<BatchClose>(value);
  // Read once, so that a batch lacking both dates gets the same instant as `createdAt` and
  // `updatedAt`. Such a batch then counts as newly made wherever ages are compared.
  const now = new Date().toISOString();
  return {
    id: textOr(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, BATCH_CLOSE_SCHEMA_VERSION),
    batchNumber: textOr(stored.batchNumber),
    clientId: textOr(stored.clientId),
    clientName: textOr(stored.clientName),
    encounterIds: listOf(stored.encounterIds, (id) => textOr(id)),
    encounterCount: convertedNumberOr(stored.encounterCount, 0),
    ...(typeof stored.grossAmount === 'number' && { grossAmount: stored.grossAmount }),
    discountMode: isOneOf(['amount', 'percent'], stored.discountMode) ? stored.discountMode : null,
    discountValue: numberOr(stored.discountValue, 0),
    discountAmount: numberOr(stored.discountAmount, 0),
    discountReason: optionalString(stored.discountReason),
    ...(typeof stored.netAmount === 'number' && { netAmount: stored.netAmount }),
    totalAmount: convertedNumberOr(stored.totalAmount, 0),
    chargeId: optionalString(stored.chargeId),
    ...(typeof stored.idempotencyKey === 'string' && { idempotencyKey: stored.idempotencyKey }),
    status: codeOr(stored.status, 'pending'),
    cancelledAt: optionalString(stored.cancelledAt),
    supersededAt: optionalString(stored.supersededAt),
    supersededByBatchId: optionalString(stored.supersededByBatchId),
    replacedByBatchId: optionalString(stored.replacedByBatchId),
    cancellationReason: optionalString(stored.cancellationReason),
    executedByUserId: textOr(stored.executedByUserId),
    executedAt: textOr(stored.executedAt),
    completedAt: optionalString(stored.completedAt),
    errorMessage: optionalString(stored.errorMessage),
    notes: textOr(stored.notes),
    createdAt: textOr(stored.createdAt, now),
    updatedAt: textOr(stored.updatedAt, now),
  };
}

/** The server's copy without a time of execution counts as executed on arrival: lists sort by it. */
export function batchCloseFromServer(value: unknown): BatchClose {
  const executedAt = textOr(storedFields<BatchClose>(value).executedAt, new Date().toISOString());
  // `executedAt` has to follow the spread, or the empty text from normalizing would overwrite it.
  return { ...normalizeBatchClose(value), executedAt };
}

/**
 * Earlier notes stay as they are, so repeated calls pile up lines; notes of nothing but blanks are
 * dropped, which avoids an empty first line.
 */
export function appendNoteLine(notes: string | null | undefined, line: string): string {
  return notes?.trim() ? `${notes}\n${line}` : line;
}
