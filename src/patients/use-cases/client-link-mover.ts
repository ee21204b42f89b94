/*
 * Rewrites the owner on animals, encounters and financial records of one client so that they name
 * another, and counts them by kind. Records are found through the stores, the caller's animals and
 * listEncounters, but written through the record writers. Animals take a path of their own because
 * they can have several owners; the other kinds share one helper.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { Animal } from '../model/animal.ts';
import { isOwnedBy, withOwner } from '../model/owner-shares.ts';

interface RecordOfClient {
  id: string;
  clientId: string;
  clientName: string;
}

export interface ClientLinkMoverDependencies {
  stores: Pick<Stores, 'charges' | 'installments' | 'batchCloses' | 'clientCredits' | 'notasFiscais'>;
  records: RecordWriters;
  /** Which of a client's encounters move is for the caller to say. */
  listEncounters: (clientId: string) => Promise<Encounter[]>;
}

export interface ClientLinkMove {
  sourceId: string;
  target: { readonly id: string; readonly name: string };
  /** Those of the source among them. */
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
  async move({ sourceId, target, animals }: ClientLinkMove) {
    const { stores, records, listEncounters } = this.deps;
    // Only the ids of the found records are used: the change is applied to the record that the
    // writer passes in. Id and name of the client are set together, so that they can't disagree.
    const pass = async <Entity extends RecordOfClient>(writer: RecordWriter<Entity>, found: Entity[]) => {
      const owner = { clientId: target.id, clientName: target.name };
      for (const { id } of found) await writer.carryOver(id, (record) => ({ ...record, ...owner }));
      return found.length;
    };
    // An animal may belong to the source only in part, so withOwner is told whom to replace and by
    // whom.
    const shared = animals.filter((animal) => isOwnedBy(animal, sourceId));
    for (const { id } of shared) {
      await records.animals.carryOver(id, (animal) => withOwner(animal, sourceId, target));
    }
    return {
      animals: shared.length,
      encounters: await pass(records.encounters, await listEncounters(sourceId)),
      charges: await pass(records.charges, await stores.charges.listByClient(sourceId)),
      installments: await pass(records.installments, await stores.installments.listByClient(sourceId)),
      batchCloses: await pass(records.batchCloses, await stores.batchCloses.listByClient(sourceId)),
      clientCredits: await pass(records.clientCredits, await stores.clientCredits.listByClient(sourceId)),
      notasFiscais: await pass(records.notasFiscais, await stores.notasFiscais.listByClient(sourceId)),
    };
  }
}
