import type { RecordWriters, Stores } from '@/store/types.ts';
import {
  ANONYMIZED_CLIENT_NAME,
  anonymizeClientRecord,
  isAnonymizedClient,
  withoutClientName,
} from '../model/anonymized-client.ts';
import { isOwnerMisnamed, withOwner } from '../model/owner-shares.ts';

export interface ErasedNamesDependencies {
  stores: Pick<Stores, 'clients' | 'animals' | 'encounters'>;
  records: Pick<RecordWriters, 'clients' | 'animals' | 'encounters'>;
}

/** Where a client who asked to be forgotten may still be named. */
export class ErasedNames {
  private readonly deps: ErasedNamesDependencies;

  constructor(deps: ErasedNamesDependencies) {
    this.deps = deps;
  }

  /** In the caller's transaction; writes only what still names the client. */
  async erase(clientId: string): Promise<void> {
    const { stores, records } = this.deps;
    const owner = { id: clientId, name: ANONYMIZED_CLIENT_NAME };
    const isNamed = ({ clientName }: { clientName: string }) => clientName !== owner.name;
    for (const twin of await stores.clients.listMergedInto(clientId)) {
      if (isAnonymizedClient(twin)) continue;
      await records.clients.carryOver(twin.id, anonymizeClientRecord);
      // Others may have been merged into this one before.
      await this.erase(twin.id);
    }
    for (const animal of await stores.animals.listOwnedBy(clientId)) {
      if (isOwnerMisnamed(animal, owner))
        await records.animals.carryOver(animal.id, (latest) => withOwner(latest, clientId, owner));
    }
    for (const visit of await stores.encounters.listAllByClient(clientId))
      if (isNamed(visit) || (visit.financialSnapshot && isNamed(visit.financialSnapshot)))
        await records.encounters.carryOver(visit.id, withoutClientName);
  }
}
