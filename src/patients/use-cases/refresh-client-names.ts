import { isNonBlankText } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { clientDisplayName } from '../model/client.ts';

type NamingKind = 'encounters' | 'charges' | 'installments' | 'clientCredits' | 'batchCloses';

export interface RefreshClientNamesDependencies {
  stores: Pick<Stores, 'clients' | NamingKind>;
  records: Pick<RecordWriters, NamingKind>;
  transaction: TransactionRunner;
}

interface NamesClient {
  id: string;
  clientName: string;
}

/** Encounters and bills carry a copy of their client's name. Drafts without a number get it when they are saved. */
export class RefreshClientNamesUseCase {
  private readonly deps: RefreshClientNamesDependencies;

  constructor(deps: RefreshClientNamesDependencies) {
    this.deps = deps;
  }

  async execute(clientId: string): Promise<void> {
    const { stores, records, transaction } = this.deps;
    await transaction.run(async () => {
      const client = await stores.clients.getById(clientId);
      if (!client) return;
      const encounters = await stores.encounters.listByClient(clientId);
      const numbered = encounters.filter(({ encounterNumber }) => isNonBlankText(encounterNumber));
      await rename(numbered, records.encounters, clientDisplayName(client));
      // A reminder would greet the client by the name that was typed wrong.
      await rename(await stores.charges.listByClient(clientId), records.charges, client.name);
      await rename(await stores.installments.listByClient(clientId), records.installments, client.name);
      await rename(await stores.clientCredits.listByClient(clientId), records.clientCredits, client.name);
      await rename(await stores.batchCloses.listByClient(clientId), records.batchCloses, client.name);
    });
  }
}

async function rename<Kind extends NamesClient>(
  copies: readonly Kind[],
  writer: RecordWriter<Kind>,
  clientName: string,
): Promise<void> {
  for (const copy of copies) {
    if (copy.clientName === clientName) continue;
    await writer.carryOver(copy.id, (stored) => ({ ...stored, clientName }));
  }
}
