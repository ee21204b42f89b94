/*
 * Stores charges and finds them by client, status or encounter. Each look-up hands an index and a
 * value, or several values, to the base class, which maps the rows it finds. `getByEncounter`
 * narrows the list of an encounter to one charge with the comparison at the end.
 */
import type { Charge } from '@/finance/model/charge.ts';
import type { ChargeStatus } from '@/finance/model/receivable-labels.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { chargeMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

/** Cancelled charges are listed like any other. */
export class ChargesRepository extends EntityRepository<'charges', Charge> {
  constructor() {
    super('charges', chargeMapper);
  }

  async listByClient(clientId: string): Promise<Charge[]> {
    return this.listWhere('clientId', clientId);
  }

  async listByClients(clientIds: readonly string[]): Promise<Charge[]> {
    return this.listWhereAny('clientId', clientIds);
  }

  async listByStatus(status: ChargeStatus): Promise<Charge[]> {
    return this.listWhere('status', status);
  }

  async listByEncounter(encounterId: string): Promise<Charge[]> {
    return this.listWhere('encounterId', encounterId);
  }

  async listByEncounters(encounterIds: readonly string[]): Promise<Charge[]> {
    return this.listWhereAny('encounterId', encounterIds);
  }

  /** The charge that speaks for the encounter: one in force before a cancelled one, then the last changed. */
  async getByEncounter(encounterId: string): Promise<Charge | undefined> {
    const charges = await this.listByEncounter(encounterId);
    // Sorting in place touches no stored order, as the array is built anew by each look-up.
    // Without charges this gives undefined.
    return charges.sort(inForceThenLastChanged)[0];
  }
}

function inForceThenLastChanged(a: Charge, b: Charge): number {
  // A cancelled charge against one in force gives 1 - 0 = 1 and goes behind it; two of a kind give
  // 0, so that the times decide.
  const cancelledLast = Number(a.status === 'cancelled') - Number(b.status === 'cancelled');
  return cancelledLast || compareCodeUnits(lastChange(b), lastChange(a));
}

function lastChange(charge: Charge): string {
  // A blank `updatedAt` falls back to the creation too.
  return charge.updatedAt || charge.createdAt || '';
}
