/*
 * Renames the numbered encounters of a single client, with the reading and all writes in one
 * transaction, so that a failure half-way leaves no mixture of names.
 */
import { isNonBlankText } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { clientDisplayName } from '../model/client.ts';

export interface RefreshEncounterClientNamesDependencies {
  stores: Pick<Stores, 'clients' | 'encounters'>;
  records: Pick<RecordWriters, 'encounters'>;
  transaction: TransactionRunner;
}

/** Encounters carry a copy of their client's name. Drafts without a number get it when they are saved. */
export class RefreshEncounterClientNamesUseCase {
  private readonly deps: RefreshEncounterClientNamesDependencies;

  constructor(deps: RefreshEncounterClientNamesDependencies) {
    this.deps = deps;
  }

  /** Gives how many encounters were renamed. */
  async execute(clientId: string): Promise<number> {
    const { stores, records, transaction } = this.deps;
    return transaction.run(async () => {
      const client = await stores.clients.getById(clientId);
      // An unknown client gives 0, just like one whose encounters are all up to date; a caller
      // can't tell the two apart.
      if (!client) return 0;
      const clientName = clientDisplayName(client);
      const outdated = (await stores.encounters.listByClient(clientId)).filter(
        (encounter) => encounter.clientName !== clientName && isNonBlankText(encounter.encounterNumber),
      );
      for (const { id } of outdated) {
        // Built on the encounter that the writer passes in; from the listed one only the id is
        // used.
        await records.encounters.carryOver(id, (encounter) => ({ ...encounter, clientName }));
      }
      return outdated.length;
    });
  }
}
