import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { countPaidBefore, countTowards, NOTHING_PAID, type PaidBefore } from '@/finance/model/paid-before.ts';
import { type AgreedTerms, readAgreedTerms } from '../model/agreed-terms.ts';
import type { BatchBefore } from '../model/batch-review.ts';
import type { Encounter } from '../model/encounter.ts';
import type { Payer } from '../model/planned-installments.ts';
import { readPaidBefore } from '../model/refinalization.ts';
import { readReopenedFinancialContext } from '../model/reopened-financials.ts';
import type { EncounterSurroundings } from './surroundings.ts';

/** What the next bill of a visit takes over from the one before. */
interface EarlierBill extends PaidBefore {
  /** For whom the visit was billed: corrected, it may be another client's, with all that was paid. */
  payer?: Payer | undefined;
  agreed: Partial<AgreedTerms>;
}

/** Tells what the next bill of visits will count as paid before. */
export class LoadAlreadyPaidUseCase {
  private readonly deps: Pick<EncounterSurroundings, 'stores' | 'charges'>;

  constructor(deps: Pick<EncounterSurroundings, 'stores' | 'charges'>) {
    this.deps = deps;
  }

  /** `total`: of that bill. */
  async execute(encounterId: string, total: number): Promise<EarlierBill> {
    const { stores, charges } = this.deps;
    const encounter = await stores.encounters.getById(encounterId);
    if (!encounter) return { ...NOTHING_PAID, agreed: {} };
    const kept = await charges.findToTakeUp(encounter, total);
    // The bills of several owners aren't taken up, but what was agreed with them holds.
    const earlier =
      kept ?? (await charges.findReopened(encounter)) ?? (await this.findForgottenBill(encounter));
    return {
      ...countTowards(total, kept ? readPaidBefore(kept) : NOTHING_PAID),
      payer: kept?.charge,
      agreed: earlier ? readAgreedTerms(earlier, readReopenedFinancialContext(encounter)) : {},
    };
  }

  /**
   * A visit reopened after Finance cancelled its bill remembers none, and one that was left out when its batch was closed anew
   * has none any more: what was owed would be proposed as received.
   */
  private async findForgottenBill(encounter: Encounter): Promise<ChargeRecords | undefined> {
    const { stores, charges } = this.deps;
    const bills = await stores.charges.listByEncounter(encounter.id);
    // Corrected since, the visit may be another client's.
    const bill = bills.find(({ clientId }) => clientId === encounter.clientId) ?? bills[0];
    return bill ? charges.complete(bill) : this.findBillOf(await charges.findBatchClose(encounter));
  }

  private async findBillOf(batch: BatchClose | undefined): Promise<ChargeRecords | undefined> {
    const { stores, charges } = this.deps;
    const charge = await stores.charges.getById(batch?.chargeId ?? '');
    return charge && charges.complete(charge);
  }

  /** All who were ever billed for the visit. */
  async findBilledClients(encounterId: string): Promise<readonly string[]> {
    const billed = await this.deps.stores.charges.listByEncounter(encounterId);
    return billed.map(({ clientId }) => clientId);
  }

  /**
   * Who pays in a batch for another client's visit: somebody corrected its client while the batch was closed elsewhere. It
   * bills other visits too, and can't follow.
   */
  async findWrongPayer(encounterId: string): Promise<Payer | undefined> {
    const { stores, charges } = this.deps;
    const encounter = await stores.encounters.getById(encounterId);
    if (encounter?.status !== 'batch_finalized') return undefined;
    const charge = await charges.findOfBatch(encounter);
    return charge?.clientId === encounter.clientId ? undefined : charge;
  }

  /** What keeps a visit from being billed alone: the bill of its batch, or those of its animal's owners. */
  async findObstacle(encounterId: string): Promise<'batch' | 'owners' | undefined> {
    const { stores, charges } = this.deps;
    const encounter = await stores.encounters.getById(encounterId);
    if (!encounter) return undefined;
    if (await charges.isBilledInBatch(encounter)) return 'batch';
    return (await charges.isSplitBetweenOwners(encounterId)) ? 'owners' : undefined;
  }

  async ofBatch(encounterIds: readonly string[]): Promise<PaidBefore> {
    const { stores, charges } = this.deps;
    const encounters = await stores.encounters.getMany([...encounterIds]);
    return countPaidBefore(await charges.findAllEarlier([...encounters.values()]));
  }

  /** What was agreed on the batch in which these visits were billed before: corrected, they keep it. */
  async findBatchBefore(encounterIds: readonly string[]): Promise<BatchBefore | undefined> {
    const { stores } = this.deps;
    const visits = [...(await stores.encounters.getMany([...encounterIds])).values()];
    // One that had been forgotten is new among them.
    const reopened = visits
      .map(readReopenedFinancialContext)
      .find((context) => context?.previousBatchCloseId);
    const batch = await stores.batchCloses.getById(reopened?.previousBatchCloseId ?? '');
    // Corrected, a visit may be another client's.
    if (!batch || visits.some(({ clientId }) => clientId !== batch.clientId)) return undefined;
    const bill = await this.findBillOf(batch);
    return {
      agreed: bill ? readAgreedTerms(bill, reopened) : {},
      discount: (await this.isDiscountKept(batch, encounterIds)) ? batch : undefined,
    };
  }

  /** With a part of its visits, an amount would be given once more for the others. */
  private async isDiscountKept(batch: BatchClose, encounterIds: readonly string[]): Promise<boolean> {
    if (batch.discountMode === 'percent') return true;
    const others = batch.encounterIds.filter((id) => !encounterIds.includes(id));
    const left = await this.deps.stores.encounters.getMany(others);
    return [...left.values()].every(({ status }) => status === 'cancelled');
  }
}
