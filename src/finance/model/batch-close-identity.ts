import { toCents } from '@/lib/money.ts';
import { compareInRootCollation } from '@/lib/sorting.ts';
import type { BatchClose } from './batch-close.ts';
import type { Charge, PlannedInstallment } from './charge.ts';
import { isInForce } from './supersession.ts';

/** Keys are compared with those of stored batches and of other devices: whoever changes how one is made changes this. */
export const BATCH_CLOSE_IDEMPOTENCY_RULE = 'batch-close-idempotency-v1';

interface BatchCloseKeyInput {
  tenantId?: string | undefined;
  clientId: string;
  encounterIds: readonly string[];
  netAmount: number;
  installments: readonly Pick<PlannedInstallment, 'amount' | 'dueAt' | 'feeAmount'>[];
}

/** The same closing asked for again gives the same key, in whatever order its encounters and installments come. */
export function buildBatchCloseIdempotencyKey(input: BatchCloseKeyInput): string {
  const identity = {
    ruleVersion: BATCH_CLOSE_IDEMPOTENCY_RULE,
    tenantId: input.tenantId?.trim() || 'local',
    clientId: input.clientId,
    encounterIds: sortedUniqueIds(input.encounterIds),
    netAmountCents: toCents(input.netAmount),
    installments: input.installments
      .map(({ amount, dueAt, feeAmount }) => ({
        amountCents: toCents(amount),
        dueAt,
        feeAmountCents: toCents(feeAmount),
      }))
      .sort((a, b) => compareInRootCollation(installmentText(a), installmentText(b))),
  };
  return `batch-close:${fnv1aBase36(JSON.stringify(identity))}`;
}

function installmentText(installment: {
  dueAt: string;
  amountCents: number;
  feeAmountCents: number;
}): string {
  return `${installment.dueAt}:${installment.amountCents}:${installment.feeAmountCents}`;
}

/** 32-bit FNV-1a over the text's UTF-16 code units, as seven base-36 digits. */
export function fnv1aBase36(text: string): string {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return (hash >>> 0).toString(36).padStart(7, '0');
}

/** Sorted by code units, not by a language's rules: the result is part of stored keys. */
export function sortedUniqueIds(ids: readonly unknown[]): string[] {
  const texts = ids.map((id) => String(id ?? '').trim()).filter((id) => id !== '');
  return [...new Set(texts)].sort();
}

type BatchCloseContent = Pick<BatchClose, 'clientId' | 'encounterIds' | 'netAmount' | 'totalAmount'>;

/** Equal for two batches that bill a client the same amount for the same encounters, whatever the installments. */
export function batchCloseSignature(batch: BatchCloseContent): string {
  const encounterIds = sortedUniqueIds(batch.encounterIds).join(',');
  return [batch.clientId, encounterIds, toCents(batch.netAmount ?? batch.totalAmount)].join('|');
}

export interface ReusableBatchCloseMatch {
  batchClose: BatchClose;
  charge: Charge | null;
}

interface ReusableBatchCloseSearch {
  batchCloses: readonly BatchClose[];
  charges: readonly Charge[];
  clientId: string;
  encounterIds: string[];
  netAmount: number;
  idempotencyKey: string;
}

/** The oldest batch that already closes this work, so that asking twice doesn't bill the client twice. */
export function findReusableBatchClose(search: ReusableBatchCloseSearch): ReusableBatchCloseMatch | null {
  const { clientId, encounterIds, netAmount, idempotencyKey } = search;
  const chargeByBatch = new Map(search.charges.map((charge) => [charge.batchCloseId, charge]));
  const signature = batchCloseSignature({ clientId, encounterIds, totalAmount: netAmount });
  return search.batchCloses
    .filter(
      (batch) =>
        batch.clientId === clientId &&
        isInForce(batch) &&
        ((batch.idempotencyKey ?? '') === idempotencyKey || batchCloseSignature(batch) === signature),
    )
    .map((batchClose) => ({ batchClose, charge: chargeByBatch.get(batchClose.id) ?? null }))
    .filter(({ charge }) => charge === null || isInForce(charge))
    .reduce<ReusableBatchCloseMatch | null>(
      (oldest, match) => (oldest === null || madeAt(match) < madeAt(oldest) ? match : oldest),
      null,
    );
}

function madeAt({ batchClose }: ReusableBatchCloseMatch): string {
  return batchClose.createdAt || batchClose.executedAt;
}
