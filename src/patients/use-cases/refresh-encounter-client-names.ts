import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import { clientDisplayName } from '../model/client.ts';
import { readRevisions } from './read-revisions.ts';

export interface RefreshEncounterClientNamesDependencies {
  stores: Pick<Stores, 'clients' | 'encounters' | 'syncRecords' | 'outbox'>;
  outbox: OutboxWriter;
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
    const { stores, transaction } = this.deps;
    const outdated = await this.listOutdated(clientId);
    if (outdated.length === 0) return 0;
    const revisions = await readRevisions(stores.syncRecords, 'encounters', outdated);
    return transaction.run(async () => {
      let renamed = 0;
      // Read anew: meanwhile the client may have got yet another name.
      for (const encounter of await this.listOutdated(clientId)) {
        if (!revisions.has(encounter.id) || (await this.isHeld(encounter))) continue;
        const changed = { ...encounter, updatedAt: timeOfEdit(encounter) };
        await stores.encounters.upsert(changed);
        await this.deps.outbox.enqueue(buildRecordUpsert('encounters', changed, revisions.get(encounter.id)));
        renamed += 1;
      }
      return renamed;
    });
  }

  /** Those that carry another name, already with the present one. */
  private async listOutdated(clientId: string): Promise<Encounter[]> {
    const { clients, encounters } = this.deps.stores;
    const client = await clients.getById(clientId);
    if (!client) return [];
    const clientName = clientDisplayName(client);
    return (await encounters.listByClient(clientId))
      .filter((encounter) => encounter.clientName !== clientName && isNonBlankText(encounter.encounterNumber))
      .map((encounter) => ({ ...encounter, clientName }));
  }

  /** While the user has to choose between two versions of it, a new one would choose for them. */
  private async isHeld({ id }: Encounter): Promise<boolean> {
    const items = await this.deps.stores.outbox.listByAggregateId(id);
    return items.some(({ status }) => status === 'conflict');
  }
}
