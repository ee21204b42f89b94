/*
 * Collects the charges of a visit with their payments, and picks one charge to stand for them.
 * `execute` reads from the stores alone, while `loadAlreadyPaid` asks the charges service which
 * earlier bill the next one would take up. The two sums can therefore differ for the same visit.
 * Nothing is written.
 */
import type { Payment } from '@/finance/model/receivables.ts';
import { sumMoney } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Charge } from '../model/charge.ts';
import { countAlreadyPaid } from '../model/refinalization.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface EncounterChargeSnapshot {
  canonicalCharge: Charge | null;
  redundantCharges: Charge[];
  /** Reversals among them. */
  payments: Payment[];
  /**
   * Summed over all charges listed, the redundant and cancelled ones too.
   */
  paidAmount: number;
}

/** Reads what a visit was billed with. */
export class LoadEncounterChargeSnapshotUseCase {
  private readonly deps: Pick<EncounterSurroundings, 'stores' | 'charges'>;

  constructor(deps: Pick<EncounterSurroundings, 'stores' | 'charges'>) {
    this.deps = deps;
  }

  async execute(encounterId: string): Promise<EncounterChargeSnapshot> {
    const { charges, payments } = this.deps.stores;
    // Charges that aren't cancelled come first, then the latest change: one updated in March goes
    // before a cancelled one updated in May. A cancelled charge is canonical only when all are
    // cancelled; without charges it is null.
    const [canonicalCharge = null, ...redundantCharges] = (await charges.listByEncounter(encounterId)).sort(
      (a, b) =>
        Number(a.status === 'cancelled') - Number(b.status === 'cancelled') ||
        compareCodeUnits(b.updatedAt || b.createdAt, a.updatedAt || a.createdAt),
    );
    const listed = [...(canonicalCharge ? [canonicalCharge] : []), ...redundantCharges];
    const received = (await Promise.all(listed.map(({ id }) => payments.listByCharge(id)))).flat();
    return {
      canonicalCharge,
      redundantCharges,
      payments: received.sort((a, b) => compareCodeUnits(a.receivedAt, b.receivedAt)),
      paidAmount: sumMoney(received.map(({ amount }) => amount)),
    };
  }

  /** What the visit's next bill, of this total, will count as paid before. */
  async loadAlreadyPaid(encounterId: string, total: number): Promise<number> {
    const encounter = await this.deps.stores.encounters.getById(encounterId);
    // A visit that isn't found and one without a bill to take up both give 0.
    const kept = encounter && (await this.deps.charges.findToTakeUp(encounter, total));
    return kept ? countAlreadyPaid(kept) : 0;
  }
}
