import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { countPaidBefore, countTowards, NOTHING_PAID, type PaidBefore } from '@/finance/model/paid-before.ts';
import { type AgreedTerms, readAgreedTerms } from '../model/agreed-terms.ts';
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
      kept ?? (await charges.findEarlier(encounter)) ?? (await this.findCancelledBill(encounter));
    const method = readReopenedFinancialContext(encounter)?.previousPaymentMethod;
    return {
      ...countTowards(total, kept ? readPaidBefore(kept) : NOTHING_PAID),
      payer: kept?.charge,
      agreed: earlier ? readAgreedTerms(earlier, method) : {},
    };
  }

  /** A visit reopened after Finance cancelled its bill remembers none, and what was owed would be proposed as received. */
  private async findCancelledBill({ id, clientId }: Encounter): Promise<ChargeRecords | undefined> {
    const { stores, charges } = this.deps;
    const bill = (await stores.charges.listByEncounter(id)).find((each) => each.clientId === clientId);
    return bill && charges.complete(bill);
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

  /** The batch in which these visits were billed before: corrected, they keep the discount that was agreed. */
  async findBatchBefore(encounterIds: readonly string[]): Promise<BatchClose | undefined> {
    const { encounters, batchCloses } = this.deps.stores;
    const visits = await encounters.getMany([...encounterIds]);
    // One that had been forgotten is new among them.
    const [batchId] = [...visits.values()].flatMap(
      (visit) => readReopenedFinancialContext(visit)?.previousBatchCloseId ?? [],
    );
    const batch = batchId ? await batchCloses.getById(batchId) : undefined;
    // Corrected, a visit may be another client's.
    if (!batch || [...visits.values()].some(({ clientId }) => clientId !== batch.clientId)) return undefined;
    if (batch.discountMode === 'percent') return batch;
    // With a part of its visits, an amount would be given once more for the others.
    const others = await encounters.getMany(batch.encounterIds.filter((id) => !encounterIds.includes(id)));
    return [...others.values()].every(({ status }) => status === 'cancelled') ? batch : undefined;
  }
}
