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

  async listAvailableByClient(clientId: string): Promise<ClientCredit[]> {
    const credits = await this.listByClient(clientId);
    return credits.filter((credit) => credit.status === 'available' && credit.availableAmount > 0);
  }
}
