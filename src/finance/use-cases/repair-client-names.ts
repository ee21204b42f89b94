/*
 * Reads the id and name of each client into a map, then walks charges, installments and client
 * credits and rewrites the copied name where it differs from the map. The map must be complete
 * before the first comparison, because an id that it lacks counts as a deleted client. The three
 * passes share one set of affected clients. A single trail entry follows them, and only if a
 * record was changed.
 */
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface ClientNameRepairResult {
  clientsEvaluated: number;
  chargesFixed: number;
  installmentsFixed: number;
  clientCreditsFixed: number;
  affectedClientIds: string[];
}

interface NamesClient {
  id: string;
  clientId: string;
  clientName: string;
}

/** Bills keep a copy of their client's name; this brings each copy in line with the client. */
export class RepairDenormalizedClientNamesUseCase {
  private readonly stores: Pick<Stores, 'clients' | 'charges' | 'installments' | 'clientCredits'>;
  private readonly records: RecordWriters;
  private readonly trail: FinanceTrail;

  constructor(stores: Stores, records: RecordWriters, trail: FinanceTrail) {
    this.stores = stores;
    this.records = records;
    this.trail = trail;
  }

  async execute({ now = () => new Date().toISOString() } = {}): Promise<ClientNameRepairResult> {
    const { stores, records } = this;
    const names = new Map<string, string>();
    for await (const clients of stores.clients.pages())
      for (const { id, name } of clients) names.set(id, name);
    const affected = new Set<string>();
    // Closes over the names and the shared set, so a client with a wrong charge and a wrong credit
    // is listed once.
    const align = <Kind extends NamesClient>(pages: AsyncIterable<Kind[]>, writer: RecordWriter<Kind>) =>
      alignNames(pages, writer, names, affected);
    const fixed = {
      chargesFixed: await align(stores.charges.pages(), records.charges),
      installmentsFixed: await align(stores.installments.pages(), records.installments),
      clientCreditsFixed: await align(stores.clientCredits.pages(), records.clientCredits),
    };
    const affectedClientIds = [...affected];
    if (affected.size > 0) {
      await this.trail.recordRun({
        entityId: 'system-client-name-repair',
        eventType: 'financeiro.client_name.repaired',
        login: 'system-client-name-repair',
        occurredAt: now(),
        payload: { affectedClientIds, ...fixed },
        counts: fixed,
      });
    }
    return { clientsEvaluated: names.size, ...fixed, affectedClientIds };
  }
}

/** Gives how many were wrong. Bills of a deleted client keep the name that they have. */
async function alignNames<Kind extends NamesClient>(
  pages: AsyncIterable<Kind[]>,
  writer: RecordWriter<Kind>,
  names: ReadonlyMap<string, string>,
  affected: Set<string>,
): Promise<number> {
  let fixed = 0;
  for await (const page of pages) {
    for (const { id, clientId, clientName } of page) {
      const name = names.get(clientId);
      if (name === undefined || name === clientName) continue;
      // Spreads the record that the writer hands over, not the page's copy, and replaces only the
      // name.
      await writer.carryOver(id, (stored) => ({ ...stored, clientName: name }));
      affected.add(clientId);
      // Counts records, not clients: three wrong charges of one client add 3 here and one id to
      // the set.
      fixed += 1;
    }
  }
  return fixed;
}
