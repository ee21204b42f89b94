/*
 * Finds visits billed by more than one charge in force and has the surplus charges settled away.
 * It walks all charges to collect such visits, then counts the redundant charges of each before
 * and after calling `settleVisits`. It writes no charge itself; what it reports is the drop
 * between the two counts.
 */
import type { Stores } from '@/store/types.ts';
import { balanceOfCharge } from '../model/charge-balance.ts';
import { findRedundantEncounterCharges } from '../model/receivable-rules.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { FinanceTrail } from './finance-trail.ts';

interface DuplicateChargesDependencies {
  charges: Pick<Stores['charges'], 'pages' | 'listByEncounter'>;
  ledger: ChargeLedger;
  trail: FinanceTrail;
  /** Decides which of their bills stands, as after a pull. */
  settleVisits(ids: readonly string[]): Promise<void>;
}

/** Two devices that finalise one visit bill it twice; only one of the charges may ask for money. */
export class ReconcileDuplicateEncounterChargesUseCase {
  private readonly deps: DuplicateChargesDependencies;

  constructor(deps: DuplicateChargesDependencies) {
    this.deps = deps;
  }

  async execute({ now = () => new Date().toISOString() } = {}) {
    // The first charge of a visit enters `billed`, a further one moves the visit to `billedTwice`;
    // as a set, that holds a visit with three charges once.
    const [billed, billedTwice] = [new Set<string>(), new Set<string>()];
    let chargesEvaluated = 0;
    for await (const charges of this.deps.charges.pages()) {
      chargesEvaluated += charges.length;
      for (const charge of charges) {
        const { encounterId } = charge;
        // Charges in an owner split group may share a visit without being duplicates, and those no
        // longer in force ask for nothing.
        if (!encounterId || charge.ownerSplitGroupId || !isInForce(charge)) continue;
        if (billed.has(encounterId)) billedTwice.add(encounterId);
        billed.add(encounterId);
      }
    }
    const affectedEncounterIds: string[] = [];
    let redundantChargesCancelled = 0;
    for (const id of billedTwice) {
      const redundant = await this.countRedundant(id);
      if (redundant > 0) await this.deps.settleVisits([id]);
      // Two redundant before and none after gives 2. A visit where the count did not drop is not
      // reported as affected.
      const cancelled = redundant > 0 ? redundant - (await this.countRedundant(id)) : 0;
      if (cancelled > 0) affectedEncounterIds.push(id);
      redundantChargesCancelled += cancelled;
    }
    // A run that cancelled nothing leaves no entry in the trail.
    if (affectedEncounterIds.length > 0) {
      await this.deps.trail.recordRun({
        entityId: 'system-duplicate-charge-reconcile',
        eventType: 'financeiro.charge.duplicate_reconciled',
        login: 'system-charge-reconcile',
        occurredAt: now(),
        payload: { affectedEncounterIds, redundantChargesCancelled },
        counts: { redundantChargesCancelled },
      });
    }
    return { chargesEvaluated, redundantChargesCancelled, affectedEncounterIds };
  }

  /** By what was really received: the stored amount may be that of a device that knew of no payment. */
  private async countRedundant(encounterId: string): Promise<number> {
    const { charges, ledger } = this.deps;
    const billed = await ledger.completeMany(await charges.listByEncounter(encounterId));
    return findRedundantEncounterCharges(billed.map((records) => balanceOfCharge(records).charge)).length;
  }
}
