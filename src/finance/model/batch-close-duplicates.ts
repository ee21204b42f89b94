import { groupBy } from '@/lib/group-by.ts';
import { toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { textOr } from '@/lib/stored-values.ts';
import { parseLocaleDecimal, type Stored } from '@/lib/values.ts';
import { appendNoteLine, type BatchClose, normalizeBatchClose } from './batch-close.ts';
import { batchCloseSignature } from './batch-close-identity.ts';
import { type Charge, normalizeCharge } from './charge.ts';
import type { Installment } from './receivables.ts';
import { isInForce } from './supersession.ts';

type StoredBatchClose = Stored<BatchClose>;
type StoredCharge = Stored<Charge>;
type StoredInstallment = Stored<Installment>;

export const DUPLICATE_BATCH_CLOSE_REASON =
  'Duplicidade financeira reconciliada por correção de idempotência';

interface BatchCloseRecords {
  readonly batchCloses: readonly StoredBatchClose[];
  readonly charges: readonly StoredCharge[];
  readonly installments: readonly StoredInstallment[];
  /** The ids of those that close none of their visits any more. */
  readonly emptied?: readonly string[];
  readonly now: string;
}

/** Several closings of the same work, as they are to be stored. */
export interface BatchCloseDuplicateGroup {
  readonly canonicalBatchClose: StoredBatchClose;
  readonly canonicalChargeId: string | null;
  readonly supersededBatchCloses: readonly StoredBatchClose[];
  readonly supersededCharges: readonly StoredCharge[];
  readonly supersededInstallments: readonly StoredInstallment[];
}

interface BilledBatchClose {
  readonly batchClose: StoredBatchClose;
  readonly charge: StoredCharge | undefined;
}

/** Finds work that was closed and billed more than once, and takes all but one of its closings out of use. */
export function planBatchCloseDuplicateReconciliation(
  records: BatchCloseRecords,
): BatchCloseDuplicateGroup[] {
  return planGroups(records, (closings) => {
    const groups = groupBy(closings, ({ batchClose }) =>
      batchCloseSignature(normalizeBatchClose(batchClose)),
    );
    return [...groups.values()].map((group) => group.sort(byPrecedence));
  });
}

/**
 * The same for work closed at different amounts or with other visits, as when only one of two devices gave a discount:
 * the last closing counts, and it is the one that corrected the others if they were made one after another. One that was
 * reopened gives way to any that still closes visits.
 */
export function planCompetingBatchCloseReconciliation(
  records: BatchCloseRecords,
): BatchCloseDuplicateGroup[] {
  const { emptied = [] } = records;
  const rankOfEmptied = ({ batchClose }: BilledBatchClose) => Number(emptied.includes(textOr(batchClose.id)));
  return planGroups(records, (closings) => {
    const groups: BilledBatchClose[][] = [];
    const latestFirst = closings.toSorted((a, b) => rankOfEmptied(a) - rankOfEmptied(b) || compareAge(b, a));
    for (const closing of latestFirst) {
      const group = groups.find(([standing]) => standing && sharesVisits(standing, closing));
      if (group) group.push(closing);
      else groups.push([closing]);
    }
    return groups;
  });
}

function sharesVisits(...closings: readonly BilledBatchClose[]): boolean {
  const [one, other] = closings.map(({ batchClose }) => normalizeBatchClose(batchClose));
  if (!one || !other || one.clientId !== other.clientId) return false;
  return one.encounterIds.some((id) => other.encounterIds.includes(id));
}

function planGroups(
  { batchCloses, charges, installments, now }: BatchCloseRecords,
  /** Of each group the first stands. */
  findGroups: (closings: readonly BilledBatchClose[]) => BilledBatchClose[][],
): BatchCloseDuplicateGroup[] {
  const chargeByBatchClose = new Map(charges.map((charge) => [textOr(charge.batchCloseId), charge]));
  const installmentsByCharge = groupBy(installments, ({ chargeId }) => textOr(chargeId));
  const billed = batchCloses.map((batchClose) => ({
    batchClose,
    charge: chargeByBatchClose.get(textOr(batchClose.id)),
  }));
  return findGroups(billed.filter(isLiveClosing)).flatMap(([canonical, ...others]) => {
    return canonical && others.length > 0 ? planGroup(canonical, others, installmentsByCharge, now) : [];
  });
}

function isLiveClosing({ batchClose, charge }: BilledBatchClose): boolean {
  const batch = normalizeBatchClose(batchClose);
  // Closings that don't say what they close may be about different work.
  if (!isInForce(batch) || batch.encounterIds.every((id) => id.trim() === '')) return false;
  return charge === undefined || isInForce(normalizeCharge(charge));
}

/** The closing that holds the client's money comes first, then one that was billed, then the oldest. */
function byPrecedence(a: BilledBatchClose, b: BilledBatchClose): number {
  return rankOf(a) - rankOf(b) || compareAge(a, b);
}

function compareAge(a: BilledBatchClose, b: BilledBatchClose): number {
  return compareCodeUnits(madeAt(a), madeAt(b));
}

function rankOf({ charge }: BilledBatchClose): number {
  if (charge === undefined) return 2;
  // Early versions kept amounts as typed.
  return toCents(parseLocaleDecimal(charge.paidAmount)) > 0 ? 0 : 1;
}

function madeAt({ batchClose }: BilledBatchClose): string {
  return textOr(batchClose.createdAt) || textOr(batchClose.executedAt);
}

function planGroup(
  canonical: BilledBatchClose,
  others: readonly BilledBatchClose[],
  installmentsByCharge: ReadonlyMap<string, readonly StoredInstallment[]>,
  now: string,
): BatchCloseDuplicateGroup {
  const { id, batchNumber, chargeId } = canonical.batchClose;
  const supersede = <Row extends { readonly notes?: unknown }>(row: Row, note: string) => ({
    ...row,
    status: 'cancelled',
    updatedAt: now,
    cancelledAt: now,
    supersededAt: now,
    supersededByBatchId: id,
    replacedByBatchId: id,
    cancellationReason: DUPLICATE_BATCH_CLOSE_REASON,
    notes: appendNoteLine(textOr(row.notes), `${note}; lote válido: ${textOr(batchNumber)}.`),
  });
  const charges = others.flatMap(({ charge }) => charge ?? []);
  const installments = charges
    .flatMap((charge) => installmentsByCharge.get(textOr(charge.id)) ?? [])
    .filter((installment) => installment.status !== 'cancelled');
  return {
    canonicalBatchClose: canonical.batchClose,
    canonicalChargeId: textOr(canonical.charge?.id ?? chargeId) || null,
    supersededBatchCloses: others.map(({ batchClose }) =>
      supersede(batchClose, `Duplicidade financeira reconciliada em ${now}`),
    ),
    supersededCharges: charges.map((charge) =>
      supersede(charge, 'Cobrança duplicada cancelada por reconciliação'),
    ),
    supersededInstallments: installments.map((installment) =>
      supersede(installment, 'Parcela duplicada cancelada por reconciliação'),
    ),
  };
}
