/*
 * Merges a charge without an encounter into the single charge of the same client and total that
 * has one, so that one debt no longer stands there twice. Charges and payments are read up front,
 * and the merges share the map of payments by charge, which is why they run one after the other. A
 * merge first moves payments, then settles the remaining charge from the joined ledger, then
 * cancels the orphan and last writes an audit event. Amounts are compared and summed in cents.
 */
import { appendNoteLine } from '@/finance/model/batch-close.ts';
import { groupBy } from '@/lib/group-by.ts';
import type { PlainObject } from '@/lib/values.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { allocatePaidToInstallments } from './allocate-paid-to-installments.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { ORPHAN_RECEIVABLE_RECONCILIATION_MARKER, repairOnce } from './markers.ts';
import { chargeStatusFromAmounts, fromCentsRounded, toCentsLoose } from './money.ts';
import { listPaymentsToMove } from './orphan-payments.ts';
import { readPaid } from './payments.ts';
import { saveRepairedRecord } from './repaired-record.ts';

type StoredCharge = StoredRow<'charges'>;
type StoredPayment = StoredRow<'payments'>;

/** Charges that an import left without their encounter, beside the charge that the encounter got later. */
export async function reconcileOrphanReceivables(transaction: UpgradeTransaction): Promise<void> {
  await repairOnce(transaction, ORPHAN_RECEIVABLE_RECONCILIATION_MARKER, async (now) => {
    // Cancelled charges and those in a batch closing drop out here, both as orphans and as
    // possible matches.
    const charges = (await transaction.table('charges').toArray()).filter(isLiveEncounterCharge);
    const chargesByClient = groupBy(charges.filter(hasEncounter), (charge) => textOr(charge.clientId));
    const ledgers = groupBy(await transaction.table('payments').toArray(), (payment) =>
      textOr(payment.chargeId),
    );
    const repaired: PlainObject[] = [];
    for (const orphan of charges.filter(isOrphan)) {
      const orphanId = textOr(orphan.id);
      // An orphan without payments stays as it is. Payments that name no charge are grouped under
      // the empty id, so a charge without an id must not reach that group.
      if (orphanId === '' || !ledgers.has(orphanId)) continue;
      const candidates = chargesByClient.get(textOr(orphan.clientId)) ?? [];
      const canonical = await findCanonicalCharge(transaction, orphan, candidates);
      if (canonical) repaired.push(await mergeOrphan(transaction, orphan, canonical, ledgers, now));
    }
    return {
      repaired,
      reason: 'Reconcile legacy orphan receivables duplicated after encounter refinalization.',
    };
  });
}

function isLiveEncounterCharge(charge: StoredCharge): boolean {
  // A charge stored without a source counts as one from an encounter.
  const isOfEncounter = (charge.source ?? 'encounter_finalize') === 'encounter_finalize';
  return isOfEncounter && charge.status !== 'cancelled' && isBlank(charge.batchCloseId);
}

function hasEncounter(charge: StoredCharge): boolean {
  return !isBlank(charge.encounterId);
}

function isOrphan(charge: StoredCharge): boolean {
  // A charge of zero is left out: its total would match just as well with any other zero charge of
  // the client.
  return !hasEncounter(charge) && isBlank(charge.idempotencyKey) && toCentsLoose(charge.totalAmount) > 0;
}

function isBlank(value: unknown): boolean {
  return textOr(value).trim() === '';
}

/** Only a single match is safe: with two, nobody can tell which one the orphan repeats. */
async function findCanonicalCharge(
  transaction: UpgradeTransaction,
  orphan: StoredCharge,
  candidates: readonly StoredCharge[],
): Promise<StoredCharge | undefined> {
  // Two charges without a client have nothing in common.
  if (isBlank(orphan.clientId)) return undefined;
  const matches: StoredCharge[] = [];
  for (const charge of candidates) {
    if (toCentsLoose(charge.totalAmount) !== toCentsLoose(orphan.totalAmount)) continue;
    const encounter = await transaction.table('encounters').get(textOr(charge.encounterId));
    // The encounter itself must exist and name the same client; the client written on the charge
    // is not enough.
    if (encounter && textOr(encounter.clientId) === textOr(orphan.clientId)) matches.push(charge);
  }
  return matches.length === 1 ? matches[0] : undefined;
}

async function mergeOrphan(
  transaction: UpgradeTransaction,
  orphan: StoredCharge,
  canonical: StoredCharge,
  ledgers: Map<string, StoredPayment[]>,
  now: string,
): Promise<PlainObject> {
  const orphanChargeId = textOr(orphan.id);
  const canonicalChargeId = textOr(canonical.id);
  const orphanLedger = ledgers.get(orphanChargeId) ?? [];
  const canonicalLedger = ledgers.get(canonicalChargeId) ?? [];
  // Entries of the orphan that listPaymentsToMove leaves out stay on the orphan. A moved entry
  // that is no reversal becomes a payment, also where its type was missing.
  const moved = listPaymentsToMove(orphanLedger, canonicalLedger).map((payment) => ({
    ...payment,
    chargeId: canonicalChargeId,
    entryType: payment.entryType === 'reversal' ? 'reversal' : 'payment',
    updatedAt: now,
  }));
  for (const payment of moved) await saveRepairedRecord(transaction, 'payments', payment, now);
  const mergedLedger = [...canonicalLedger, ...moved];
  // A second orphan with the same payment must find it here, or it would count twice.
  ledgers.set(canonicalChargeId, mergedLedger);
  await settleCanonicalCharge(transaction, canonical, mergedLedger, now);
  await cancelOrphan(transaction, orphan, canonical, now);

  // The orphan's payments that did not move are named in the event too, so both lists together
  // cover its whole ledger.
  const movedPaymentIds = moved.map((payment) => textOr(payment.id));
  await ensureRepairAuditEvent(transaction, {
    id: `repair-orphan-receivable-${orphanChargeId}`,
    entityName: 'charge',
    entityId: canonicalChargeId,
    eventType: 'financeiro_orphan_charge_reconciled',
    payload: {
      orphanChargeId,
      canonicalChargeId,
      movedPaymentIds,
      duplicatePaymentIdsPreserved: orphanLedger
        .map((payment) => textOr(payment.id))
        .filter((id) => !movedPaymentIds.includes(id)),
      reason: 'Legacy receivable without encounterId/idempotency duplicated the same encounter charge.',
    },
    occurredAt: now,
  });
  return { orphanChargeId, canonicalChargeId, movedPaymentIds };
}

async function settleCanonicalCharge(
  transaction: UpgradeTransaction,
  charge: StoredCharge,
  ledger: readonly StoredPayment[],
  now: string,
): Promise<void> {
  const totalCents = toCentsLoose(charge.totalAmount);
  const { ledgerCents, paidAt } = readPaid(charge, ledger, now);
  // With a total of 100.00 and a ledger of 130.00, the charge and its installments get 100.00,
  // while the status is judged by the full 130.00.
  const cappedCents = Math.min(ledgerCents, totalCents);
  const settled = {
    ...charge,
    paidAmount: fromCentsRounded(cappedCents),
    status: chargeStatusFromAmounts(totalCents, ledgerCents),
    updatedAt: now,
  };
  await saveRepairedRecord(transaction, 'charges', settled, now);
  await allocatePaidToInstallments(transaction, textOr(charge.id), cappedCents, paidAt, now);
}

async function cancelOrphan(
  transaction: UpgradeTransaction,
  orphan: StoredCharge,
  canonical: StoredCharge,
  now: string,
): Promise<void> {
  const note = `Reparo automático: cobrança órfã duplicada reconciliada com ${textOr(canonical.id)}.`;
  // The cancelled charge takes over the encounter, so hasEncounter holds for it and isOrphan no
  // longer does. What was paid counts on the canonical charge from now on, hence the zero.
  const cancelled = {
    ...orphan,
    encounterId: canonical.encounterId,
    status: 'cancelled',
    paidAmount: 0,
    notes: appendNoteLine(textOr(orphan.notes), note),
    updatedAt: now,
  };
  await saveRepairedRecord(transaction, 'charges', cancelled, now);
}
