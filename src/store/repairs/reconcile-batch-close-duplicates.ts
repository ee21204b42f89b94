/*
 * Finds batch closings that bill the same work twice, keeps one of each group and takes the others
 * out of use along with their charges and installments. The plan is made from three whole tables
 * before anything is written; then the superseded records are saved group by group, each with an
 * audit event, and the encounters are led to the closing that stands. All of it runs in the
 * upgrade's transaction, under a marker that keeps it from running twice.
 */
import type { AuditEvent } from '@/audit/model/event.ts';
import {
  type BatchCloseDuplicateGroup,
  DUPLICATE_BATCH_CLOSE_REASON,
  planBatchCloseDuplicateReconciliation,
} from '@/finance/model/batch-close-duplicates.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { BATCH_CLOSE_DUPLICATE_RECONCILIATION_MARKER, repairOnce } from './markers.ts';
import { relinkEncounters } from './relink-encounters.ts';
import { saveRepairedRecord } from './repaired-record.ts';

/** Work that was closed in a batch twice, and so asked of the client twice. */
export async function reconcileBatchCloseDuplicates(transaction: UpgradeTransaction): Promise<void> {
  // The marker is stored after this callback has finished, so a failure halfway doesn't record the
  // repair as done. A database without duplicates gets the marker too, with empty lists in its
  // report.
  await repairOnce(transaction, BATCH_CLOSE_DUPLICATE_RECONCILIATION_MARKER, async (now) => {
    const groups = planBatchCloseDuplicateReconciliation({
      batchCloses: await transaction.table('batchCloses').toArray(),
      charges: await transaction.table('charges').toArray(),
      installments: await transaction.table('installments').toArray(),
      now,
    });
    for (const group of groups) await supersedeDuplicates(transaction, group, now);
    if (groups.length > 0) await relinkEncounters(transaction, groups, now);
    // The lists are flat across groups, so the report doesn't tell which closing replaced which.
    // The audit events do: each names the closing that stands.
    return {
      repaired: {
        canonicalBatchCloseIds: groups.map((group) => textOr(group.canonicalBatchClose.id)),
        supersededBatchCloseIds: groups.flatMap((group) => idsOf(group.supersededBatchCloses)),
        supersededChargeIds: groups.flatMap((group) => idsOf(group.supersededCharges)),
        supersededInstallmentIds: groups.flatMap((group) => idsOf(group.supersededInstallments)),
      },
      reason: 'Reconciliacao auditavel de duplicidade financeira em fechamento em lote.',
    };
  });
}

function idsOf(records: readonly { readonly id?: unknown }[]): string[] {
  return records.map((record) => textOr(record.id));
}

async function supersedeDuplicates(
  transaction: UpgradeTransaction,
  group: BatchCloseDuplicateGroup,
  now: string,
): Promise<void> {
  const { canonicalChargeId, supersededBatchCloses, supersededCharges, supersededInstallments } = group;
  const canonicalBatchCloseId = textOr(group.canonicalBatchClose.id);
  const canonicalBatchNumber = textOr(group.canonicalBatchClose.batchNumber);
  const reason = DUPLICATE_BATCH_CLOSE_REASON;
  // Charges and installments name the charge that stands as well as the closing; the closing's own
  // event gives the batch number instead.
  const billing = { canonicalBatchCloseId, canonicalChargeId, reason };
  await supersede(transaction, 'batchCloses', supersededBatchCloses, now, {
    entityName: 'batch_close',
    eventType: 'batch_close_duplicate_reconciled',
    payload: { canonicalBatchCloseId, canonicalBatchNumber, reason },
  });
  await supersede(transaction, 'charges', supersededCharges, now, {
    entityName: 'charges',
    eventType: 'financeiro.charge.duplicate_reconciled',
    payload: billing,
  });
  await supersede(transaction, 'installments', supersededInstallments, now, {
    entityName: 'installments',
    eventType: 'financeiro.installment.duplicate_reconciled',
    payload: billing,
  });
}

async function supersede<Name extends 'batchCloses' | 'charges' | 'installments'>(
  transaction: UpgradeTransaction,
  table: Name,
  records: readonly (StoredRow<Name> & { readonly id?: unknown })[],
  now: string,
  event: Pick<AuditEvent, 'entityName' | 'eventType' | 'payload'>,
): Promise<void> {
  // Each record is saved as the plan hands it over. No field is set here, so the cancelled state
  // has to be on it already.
  for (const record of records) {
    const entityId = textOr(record.id);
    await saveRepairedRecord(transaction, table, record, now);
    await ensureRepairAuditEvent(transaction, {
      ...event,
      id: `audit-reconcile-${entityId}`,
      entityId,
      occurredAt: now,
    });
  }
}
