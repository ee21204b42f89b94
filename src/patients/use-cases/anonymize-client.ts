import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { ANONYMIZED_CLIENT_NAME, anonymizeClientRecord } from '../model/anonymized-client.ts';
import type { Client } from '../model/client.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import { withOwner } from '../model/owner-shares.ts';
import type { WaitingCopies } from './waiting-copies.ts';

export interface AnonymizeClientDependencies {
  stores: Pick<Stores, 'animals'>;
  records: Pick<RecordWriters, 'clients' | 'animals' | 'encounters'>;
  waitingCopies: WaitingCopies;
  /** Those without a number and deleted ones included. */
  listAllEncounters: (clientId: string) => Promise<Encounter[]>;
  /** Over all that is read and written here: half an erasure is none. */
  transaction: TransactionRunner;
}

export interface AnonymizeClientInput {
  clientId: string;
  userPermissions: UserPermissions;
}

/** Erases a client's personal data for good, here and, with the next sync, everywhere else. */
export class AnonymizeClientUseCase {
  private readonly deps: AnonymizeClientDependencies;

  constructor(deps: AnonymizeClientDependencies) {
    this.deps = deps;
  }

  execute({ clientId, userPermissions }: AnonymizeClientInput) {
    return answer(async () => {
      if (!canEditClients(userPermissions)) refuse('Permissão insuficiente para anonimizar cliente.');
      return { client: await this.deps.transaction.run(() => this.anonymize(clientId)) };
    });
  }

  private async anonymize(clientId: string): Promise<Client> {
    const { stores, records, waitingCopies, listAllEncounters } = this.deps;
    await waitingCopies.forget(clientId);
    const client = await records.clients.change(clientId, (stored = refuse('Cliente não encontrado.')) =>
      anonymizeClientRecord(stored),
    );
    const owner = { id: clientId, name: ANONYMIZED_CLIENT_NAME };
    for (const animal of await stores.animals.listOwnedBy(clientId)) {
      await records.animals.carryOver(animal.id, (latest) => withOwner(latest, clientId, owner));
    }
    for (const encounter of await listAllEncounters(clientId)) {
      await records.encounters.carryOver(encounter.id, (latest) => ({ ...latest, clientName: owner.name }));
    }
    return client;
  }
}
