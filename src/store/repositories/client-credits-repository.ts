import { type ClientCredit, normalizeClientCredit } from '@/finance/model/receivables.ts';
import { storedAsIs } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class ClientCreditsRepository extends EntityRepository<'clientCredits', ClientCredit> {
  constructor() {
    super('clientCredits', storedAsIs(normalizeClientCredit));
  }

  async listByClient(clientId: string): Promise<ClientCredit[]> {
    return this.listWhere('clientId', clientId);
  }

  /** Those that an overpayment of the charge made. */
  async listByOriginCharge(chargeId: string): Promise<ClientCredit[]> {
    return this.listWhere('originChargeId', chargeId);
  }

  /** Few charges leave a credit: reading all of a stretch takes a fraction of a look-up for each charge. */
  async listOfOriginCharges(chargeIds: readonly string[]): Promise<ClientCredit[]> {
    const inOrder = [...chargeIds].sort();
    const [first, last] = [inOrder.at(0), inOrder.at(-1)];
    if (first === undefined || last === undefined) return [];
    const wanted = new Set(chargeIds);
    const credits = await this.listByOriginCharges(first, last);
    return credits.filter(({ originChargeId }) => wanted.has(originChargeId));
  }

  /** Those that come from any charge from one id to another. */
  async listByOriginCharges(firstId: string, lastId: string): Promise<ClientCredit[]> {
    return this.listBetween('originChargeId', firstId, lastId);
  }

  /** Both ends included. */
  async listGrantedBetween(first: string, last: string): Promise<ClientCredit[]> {
    // Whoever used one since changed it later still.
    const changed = await this.listBetween('updatedAt', first, '\uffff');
    return changed.filter(({ createdAt }) => first <= createdAt && createdAt <= last);
  }

  async listAvailableByClient(clientId: string): Promise<ClientCredit[]> {
    const credits = await this.listByClient(clientId);
    return credits.filter((credit) => credit.status === 'available' && credit.availableAmount > 0);
  }
}
