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
}
