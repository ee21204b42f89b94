import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { Animal } from '../model/animal.ts';
import { ANONYMIZED_CLIENT_NAME, anonymizeClientRecord } from '../model/anonymized-client.ts';
import type { Client } from '../model/client.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import { isOwnedBy, withOwner } from '../model/owner-shares.ts';
import { readRevisions } from './read-revisions.ts';
import type { StampedRecords } from './stamped-records.ts';
import type { WaitingCopies } from './waiting-copies.ts';

export interface AnonymizeClientDependencies {
  stores: Pick<Stores, 'clients' | 'animals' | 'encounters' | 'syncRecords'>;
  clients: StampedRecords<Client>;
  waitingCopies: WaitingCopies;
  /** Those without a number and deleted ones included. */
  listAllEncounters: (clientId: string) => Promise<Encounter[]>;
  outbox: OutboxWriter;
  /** Over all that is read and written here: half an erasure is none. */
  transaction: TransactionRunner;
}

export interface AnonymizeClientInput {
  clientId: string;
  userPermissions: UserPermissions;
}

export type AnonymizeClientResult = { success: true; client: Client } | { success: false; message: string };

/** Erases a client's personal data for good, here and, with the next sync, everywhere else. */
export class AnonymizeClientUseCase {
  private readonly deps: AnonymizeClientDependencies;

  constructor(deps: AnonymizeClientDependencies) {
    this.deps = deps;
  }

  async execute({ clientId, userPermissions }: AnonymizeClientInput): Promise<AnonymizeClientResult> {
    if (!canEditClients(userPermissions)) {
      return { success: false, message: 'Permissão insuficiente para anonimizar cliente.' };
    }
    const client = await this.deps.transaction.run(async () => this.anonymize(clientId));
    return client ? { success: true, client } : { success: false, message: 'Cliente não encontrado.' };
  }

  private async anonymize(clientId: string): Promise<Client | null> {
    const { stores, clients, waitingCopies, listAllEncounters } = this.deps;
    const stored = await stores.clients.getById(clientId);
    if (!stored) return null;
    const now = new Date().toISOString();
    const held = await waitingCopies.forget(clientId);
    const client = await clients.change(clientId, () => anonymizeClientRecord(stored, now));
    const owner = { id: clientId, name: ANONYMIZED_CLIENT_NAME };
    const animals = (await stores.animals.list()).filter((animal) => isOwnedBy(animal, clientId));
    const renamedAnimals = animals.map((animal) => ({
      ...withOwner(animal, clientId, owner),
      updatedAt: timeOfEdit(animal, now),
    }));
    const encounters = (await listAllEncounters(clientId)).map((encounter) => ({
      ...encounter,
      clientName: owner.name,
      updatedAt: timeOfEdit(encounter, now),
    }));
    await stores.animals.saveMany(renamedAnimals);
    await this.queue('animals', renamedAnimals, held);
    await stores.encounters.saveMany(encounters);
    await this.queue('encounters', encounters, held);
    return client;
  }

  /** A record of which the user has to choose a version is not sent: this would choose for them. */
  private async queue(
    name: string,
    records: readonly (Animal | Encounter)[],
    held: ReadonlySet<string>,
  ): Promise<void> {
    const revisions = await readRevisions(this.deps.stores.syncRecords, name, records);
    for (const record of records.filter(({ id }) => !held.has(id))) {
      await this.deps.outbox.enqueue(buildRecordUpsert(name, record, revisions.get(record.id)));
    }
  }
}
