import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Stores } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { Animal } from '../model/animal.ts';
import { isOwnedBy, withOwner } from '../model/owner-shares.ts';

interface RecordOfClient {
  id: string;
  clientId: string;
  clientName: string;
  updatedAt: string;
}

interface RecordsOfClients<Entity> {
  listByClient(clientId: string): Promise<Entity[]>;
  saveMany(records: readonly Entity[]): Promise<void>;
}

type MovedStores = Pick<
  Stores,
  'animals' | 'charges' | 'installments' | 'batchCloses' | 'clientCredits' | 'notasFiscais'
>;

export interface ClientLinkMoverDependencies {
  stores: MovedStores;
  /** Which of a client's encounters move is for the caller to say. */
  encounters: RecordsOfClients<Encounter>;
  queue: (change: OutboxEnqueueInput, record: RecordOfClient) => Promise<unknown>;
}

export interface ClientLinkMove {
  sourceId: string;
  target: { readonly id: string; readonly name: string };
  now: string;
  /** All of the clinic's: no index knows who shares an animal. */
  animals: readonly Animal[];
}

export type MovedRecords = Awaited<ReturnType<ClientLinkMover['move']>>;

/** Hands all that belongs to one client to another, in the caller's transaction. */
export class ClientLinkMover {
  private readonly deps: ClientLinkMoverDependencies;

  constructor(deps: ClientLinkMoverDependencies) {
    this.deps = deps;
  }

  /** Gives how many records of each kind were moved. */
  async move(move: ClientLinkMove) {
    const { stores, encounters } = this.deps;
    const pass = <Entity extends RecordOfClient>(name: string, records: RecordsOfClients<Entity>) =>
      this.pass(name, records, move);
    return {
      animals: await this.passAnimals(move),
      encounters: await pass('encounters', encounters),
      charges: await pass('charges', stores.charges),
      installments: await pass('installments', stores.installments),
      batchCloses: await pass('batchCloses', stores.batchCloses),
      clientCredits: await pass('clientCredits', stores.clientCredits),
      notasFiscais: await pass('notasFiscais', stores.notasFiscais),
    };
  }

  private async pass<Entity extends RecordOfClient>(
    name: string,
    records: RecordsOfClients<Entity>,
    { sourceId, target, now }: ClientLinkMove,
  ): Promise<number> {
    const moved = (await records.listByClient(sourceId)).map((record) => ({
      ...record,
      clientId: target.id,
      clientName: target.name,
      updatedAt: timeOfEdit(record, now),
    }));
    await records.saveMany(moved);
    await this.queueAll(name, moved);
    return moved.length;
  }

  private async passAnimals({ sourceId, target, now, animals }: ClientLinkMove): Promise<number> {
    const { stores } = this.deps;
    const moved: Animal[] = [];
    for (const { id } of animals.filter((animal) => isOwnedBy(animal, sourceId))) {
      // An earlier move may have changed another of its owners since the list was read.
      const animal = await stores.animals.getById(id);
      if (!animal) continue;
      moved.push({ ...withOwner(animal, sourceId, target), updatedAt: timeOfEdit(animal, now) });
    }
    await stores.animals.saveMany(moved);
    await this.queueAll('animals', moved);
    return moved.length;
  }

  private async queueAll(name: string, records: readonly RecordOfClient[]): Promise<void> {
    for (const record of records) await this.deps.queue(buildRecordUpsert(name, record), record);
  }
}
