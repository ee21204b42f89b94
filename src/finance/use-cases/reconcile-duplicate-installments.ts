/*
 * Repairs charges in which two payable installments carry the same number. A scan over all
 * installments collects the charges concerned; each is then read again in its own ledger run,
 * where repeated numbers are dropped, the balance is recomputed over what is left, and the changes
 * are written together. The counts of each charge are summed into the result and the trail entry.
 */
import type { Stores } from '@/store/types.ts';
import { balanceOfCharge } from '../model/charge-balance.ts';
import { dropRepeatedNumbers, hasRepeatedNumbers } from '../model/installment-numbers.ts';
import { isInstallmentPayable } from '../model/receivable-rules.ts';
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
  private readonly stores: Pick<Stores, 'charges' | 'installments'>;
  private readonly ledger: ChargeLedger;
  private readonly trail: FinanceTrail;

  constructor(stores: Pick<Stores, 'charges' | 'installments'>, ledger: ChargeLedger, trail: FinanceTrail) {
    this.stores = stores;
    this.ledger = ledger;
    this.trail = trail;
  }

  async execute({ now = () => new Date().toISOString() } = {}): Promise<DuplicateInstallmentsResult> {
    const time = now();
    // These are the charges found by the scan. `chargesAdjusted` counts the ones really rewritten
    // and can be lower, as `reconcile` checks each again.
    const affectedChargeIds = await this.findRepeatedNumbers();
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
    // The number of charges stored, not of those opened for repair.
    return { chargesEvaluated: await this.stores.charges.count(), ...result, affectedChargeIds };
  }

  private async findRepeatedNumbers(): Promise<string[]> {
    const seen = new Set<string>();
    const chargeIds = new Set<string>();
    for await (const installments of this.stores.installments.pages()) {
      for (const { chargeId, installmentNumber } of installments.filter(isInstallmentPayable)) {
        // Charge and number together make the key: a second payable installment at 'ch1 2' marks
        // 'ch1', while 'ch2 2' does not clash with it.
        const place = `${chargeId} ${installmentNumber}`;
        if (seen.has(place)) chargeIds.add(chargeId);
        seen.add(place);
      }
    }
    const charges = await this.stores.charges.getMany([...chargeIds]);
    // A charge that cannot be found is treated like a cancelled one and left out.
    return [...chargeIds].filter((id) => (charges.get(id)?.status ?? 'cancelled') !== 'cancelled');
  }

  private reconcile(chargeId: string, now: string) {
    return this.ledger.run(async () => {
      const records = await this.ledger.read(chargeId);
      if (!records || !hasRepeatedNumbers(records.installments))
        return { cancelled: 0, renumbered: 0, charges: 0 };
      // Repeats go first, so the balance below spreads the payments over the installments that
      // stay.
      const numbered = dropRepeatedNumbers(records, now);
      const balance = balanceOfCharge({ ...records, installments: numbered }, now);
      // Installments cancelled earlier are still the same objects as in `records`, so only those
      // cancelled just now are counted and written.
      const cancelled = numbered.filter(
        (each) => each.status === 'cancelled' && !records.installments.includes(each),
      );
      // Takes in each installment that either step replaced with a new object, whichever field
      // changed.
      const renumbered = balance.installments.filter((each) => !records.installments.includes(each));
      // The charge has to agree with what is left: from two installments down to one, it turns
      // from 'installment' into 'single'.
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
