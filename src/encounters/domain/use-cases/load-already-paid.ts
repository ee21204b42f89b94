import { countAlreadyPaid } from '../model/refinalization.ts';
import type { EncounterSurroundings } from './surroundings.ts';

/** Tells what a visit's next bill will count as paid before. */
export class LoadAlreadyPaidUseCase {
  private readonly deps: Pick<EncounterSurroundings, 'stores' | 'charges'>;

  constructor(deps: Pick<EncounterSurroundings, 'stores' | 'charges'>) {
    this.deps = deps;
  }

  /** `total`: of that bill. */
  async execute(encounterId: string, total: number): Promise<number> {
    const encounter = await this.deps.stores.encounters.getById(encounterId);
    const kept = encounter && (await this.deps.charges.findToTakeUp(encounter, total));
    return kept ? countAlreadyPaid(kept) : 0;
  }
}
