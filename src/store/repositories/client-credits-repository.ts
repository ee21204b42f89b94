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

  async listOfOriginCharges(chargeIds: readonly string[]): Promise<ClientCredit[]> {
    return this.listWhereAny('originChargeId', chargeIds);
  }

  /** Those that come from any charge from one id to another. */
  async listByOriginCharges(firstId: string, lastId: string): Promise<ClientCredit[]> {
    return this.listBetween('originChargeId', firstId, lastId);
  }

  async listAvailableByClient(clientId: string): Promise<ClientCredit[]> {
    const credits = await this.listByClient(clientId);
    return credits.filter((credit) => credit.status === 'available' && credit.availableAmount > 0);
  }
}
