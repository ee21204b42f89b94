import type { Client } from '@/patients/model/client.ts';
import { clientMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class ClientsRepository extends EntityRepository<'clients', Client> {
  constructor() {
    super('clients', clientMapper);
  }

  protected override isListed(client: Client): boolean {
    return isNotDeleted(client);
  }

  /** Entries of the same person; no index knows them, and hardly anybody asks. */
  async listMergedInto(id: string): Promise<Client[]> {
    return this.toEntities(await this.table.filter(({ mergedIntoId }) => mergedIntoId === id).toArray());
  }
}
