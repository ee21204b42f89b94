import { balanceOfCharge } from '../model/charge-balance.ts';
import { dropRepeatedNumbers, hasRepeatedNumbers } from '../model/installment-numbers.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface DuplicateInstallmentsResult {
  chargesEvaluated: number;
  duplicateInstallmentsCancelled: number;
  installmentsRenumbered: number;
  chargesAdjusted: number;
  affectedChargeIds: string[];
}

/** One installment for each number of a charge, counted from 1. */
export class ReconcileDuplicateInstallmentsUseCase {
  private readonly ledger: ChargeLedger;
  private readonly trail: FinanceTrail;

  constructor(ledger: ChargeLedger, trail: FinanceTrail) {
    this.ledger = ledger;
    this.trail = trail;
  }

  async execute({ now = () => new Date().toISOString() } = {}): Promise<DuplicateInstallmentsResult> {
    const time = now();
    const affectedChargeIds: string[] = [];
    let chargesEvaluated = 0;
    for await (const page of this.ledger.pages()) {
      chargesEvaluated += page.length;
      for (const { charge, installments } of page) {
        if (charge.status !== 'cancelled' && hasRepeatedNumbers(installments))
          affectedChargeIds.push(charge.id);
      }
    }
    const result = { duplicateInstallmentsCancelled: 0, installmentsRenumbered: 0, chargesAdjusted: 0 };
    for (const chargeId of affectedChargeIds) {
      const changed = await this.reconcile(chargeId, time);
      result.duplicateInstallmentsCancelled += changed.cancelled;
      result.installmentsRenumbered += changed.renumbered;
      result.chargesAdjusted += changed.charges;
    }
    if (affectedChargeIds.length > 0) {
      await this.trail.recordRun({
        entityId: 'system-duplicate-installment-reconcile',
        eventType: 'financeiro.installment.duplicate_reconciled',
        login: 'system-installment-reconcile',
        occurredAt: time,
        payload: { affectedChargeIds, ...result },
        counts: { duplicateInstallmentsCancelled: result.duplicateInstallmentsCancelled },
      });
    }
    return { chargesEvaluated, ...result, affectedChargeIds };
  }

  private reconcile(chargeId: string, now: string) {
    return this.ledger.run(async () => {
      const records = await this.ledger.read(chargeId);
      if (!records || !hasRepeatedNumbers(records.installments))
        return { cancelled: 0, renumbered: 0, charges: 0 };
      const numbered = dropRepeatedNumbers(records.installments, now);
      const balance = balanceOfCharge({ ...records, installments: numbered }, now);
      const cancelled = numbered.filter(
        (each) => each.status === 'cancelled' && !records.installments.includes(each),
      );
      const renumbered = balance.installments.filter((each) => !records.installments.includes(each));
      const installmentCount = balance.installments.length;
      const charge = {
        ...balance.charge,
        installmentCount,
        billingType: installmentCount > 1 ? 'installment' : 'single',
        updatedAt: now,
      } as const;
      await this.ledger.write({ charge, installments: [...cancelled, ...renumbered] });
      return { cancelled: cancelled.length, renumbered: renumbered.length, charges: 1 };
    });
  }
}
