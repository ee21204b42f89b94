import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import { type Client, clientDisplayName } from '../model/client.ts';
import { readRevisions } from './read-revisions.ts';

export interface RefreshEncounterClientNamesDependencies {
  stores: Pick<Stores, 'encounters' | 'syncRecords' | 'outbox'>;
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
  async execute(client: Client): Promise<number> {
    const { stores, transaction } = this.deps;
    const clientName = clientDisplayName(client);
    const isOutdated = (encounter: Encounter) =>
      encounter.clientName !== clientName && isNonBlankText(encounter.encounterNumber);
    const outdated = (await stores.encounters.listByClient(client.id)).filter(isOutdated);
    if (outdated.length === 0) return 0;
    const revisions = await readRevisions(stores.syncRecords, 'encounters', outdated);
    return transaction.run(async () => {
      let renamed = 0;
      for (const encounter of await stores.encounters.listByClient(client.id)) {
        const isKnown = revisions.has(encounter.id) && isOutdated(encounter);
        if (!isKnown || (await this.isHeld(encounter))) continue;
        const changed = { ...encounter, clientName, updatedAt: timeOfEdit(encounter) };
        await stores.encounters.upsert(changed);
        await this.deps.outbox.enqueue(buildRecordUpsert('encounters', changed, revisions.get(encounter.id)));
        renamed += 1;
      }
      return renamed;
    });
  }

  /** While the user has to choose between two versions of it, a new one would choose for them. */
  private async isHeld({ id }: Encounter): Promise<boolean> {
    const items = await this.deps.stores.outbox.listByAggregateId(id);
    return items.some(({ status }) => status === 'conflict');
  }
}
