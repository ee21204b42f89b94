/*
 * Recomputes what stored charges should say from their payments and rewrites those that differ. A
 * first pass walks the ledger page by page and only notes ids; a second reads each noted charge
 * again in a ledger run of its own and writes the new balance. Both passes ask `isOutdated`, so a
 * second execution finds nothing unless records changed. The run is entered in the trail only when
 * something was corrected.
 */
import { toCents } from '@/lib/money.ts';
import { balanceOfCharge, type ChargeRecords, withdrawUncovered } from '../model/charge-balance.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface ChargeStatusResult {
  chargesEvaluated: number;
  statusesCorrected: number;
  affectedChargeIds: string[];
}

/** Stores what charges and installments say once the payments of all devices are known. */
export class ReconcileChargeStatusUseCase {
  private readonly ledger: ChargeLedger;
  private readonly trail: FinanceTrail;

  constructor(ledger: ChargeLedger, trail: FinanceTrail) {
    this.ledger = ledger;
    this.trail = trail;
  }

  async execute({ now = () => new Date().toISOString() } = {}): Promise<ChargeStatusResult> {
    const time = now();
    // Ids are gathered first and corrected afterwards, so no charge is written while the pages are
    // still being walked.
    const outdatedIds: string[] = [];
    let chargesEvaluated = 0;
    for await (const page of this.ledger.pages()) {
      chargesEvaluated += page.length;
      outdatedIds.push(...page.filter((records) => isOutdated(records, time)).map(({ charge }) => charge.id));
    }
    const affectedChargeIds: string[] = [];
    for (const chargeId of outdatedIds) {
      if (await this.correct(chargeId, time)) affectedChargeIds.push(chargeId);
    }
    const statusesCorrected = affectedChargeIds.length;
    if (statusesCorrected > 0) {
      await this.trail.recordRun({
        entityId: 'system-charge-status-reconcile',
        eventType: 'financeiro.charge.status_reconciled',
        login: 'system-charge-status-reconcile',
        occurredAt: time,
        payload: { affectedChargeIds, statusesCorrected },
        counts: { statusesCorrected },
      });
    }
    return { chargesEvaluated, statusesCorrected, affectedChargeIds };
  }

  private correct(chargeId: string, now: string): Promise<boolean> {
    return this.ledger.run(async () => {
      // Read afresh, since the charge may have changed or gone after its page was seen. Returning
      // false keeps it out of the result.
      const records = await this.ledger.read(chargeId);
      if (!records || !isOutdated(records, now)) return false;
      const { charge, installments } = balanceOfCharge(records, now);
      await this.ledger.write({
        charge: { ...charge, updatedAt: now },
        installments: installments.filter((installment) => !records.installments.includes(installment)),
        credits: withdrawUncovered(records, now),
      });
      return true;
    });
  }
}

/** Whether the bill says something else than its payments. */
export function isOutdated(records: ChargeRecords, now: string): boolean {
  const { charge } = records;
  // A cancelled charge keeps its figures whatever payments say.
  if (charge.status === 'cancelled') return false;
  const balance = balanceOfCharge(records, now);
  // Amounts are compared in cents, so 0.1 + 0.2 against 0.3 is no difference. Installments are
  // compared by identity, which relies on `balanceOfCharge` handing back the same object where
  // nothing changed.
  return (
    balance.charge.status !== charge.status ||
    toCents(balance.paidAmount) !== toCents(charge.paidAmount) ||
    toCents(balance.charge.totalAmount) !== toCents(charge.totalAmount) ||
    balance.installments.some((installment) => !records.installments.includes(installment)) ||
    withdrawUncovered(records, now).length > 0
  );
}
