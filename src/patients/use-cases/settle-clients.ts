import { compareCodeUnits } from '@/lib/sorting.ts';
import type { PulledRows, RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { hasSeenAny } from '@/sync/model/version-stamps.ts';
import type { Animal } from '../model/animal.ts';
import { anonymizeClientRecord, isAnonymizedClient } from '../model/anonymized-client.ts';
import type { AppointmentMover } from '../model/appointment-mover.ts';
import { type Client, clientDisplayName } from '../model/client.ts';
import { sumClientLinks } from '../model/client-links.ts';
import { takeLaterEdits } from '../model/client-merge.ts';
import type { ClientLinkMover } from './client-link-mover.ts';
import type { CountClientLinksUseCase } from './count-client-links.ts';
import type { ErasedNames } from './erased-names.ts';
import type { RefreshClientNamesUseCase } from './refresh-client-names.ts';
import type { WaitingCopies } from './waiting-copies.ts';

type Booked = Record<'id' | 'clientId' | 'clientName' | 'createdAt', string>;

export interface Appointments extends AppointmentMover {
  loadAgendaAppointments(): Promise<readonly Booked[]>;
}

/** What names clients and has no index of them. */
interface FoundLinks {
  animals: readonly Animal[];
  booked: readonly Booked[];
}

interface ClientSettlementDependencies {
  stores: Stores;
  records: Pick<RecordWriters, 'clients'>;
  links: ClientLinkMover;
  countLinks: CountClientLinksUseCase;
  names: RefreshClientNamesUseCase;
  erasedNames: ErasedNames;
  waitingCopies: WaitingCopies;
  agenda: Appointments;
  transaction: TransactionRunner;
}

/**
 * Somebody worked for a client who had been merged, deleted or erased elsewhere, or two people merged two clients, each
 * into the other. Nothing may belong to nobody, and nothing may name whoever asked to be forgotten.
 */
export class ClientSettlement {
  private readonly deps: ClientSettlementDependencies;

  constructor(deps: ClientSettlementDependencies) {
    this.deps = deps;
  }

  async *settle(pulled: PulledRows) {
    const { stores, agenda, names } = this.deps;
    const named = await stores.clients.getMany([...(await this.listNamed(pulled))]);
    // What earlier programs left behind stays as it is.
    const known = [...named.values()].filter(hasSeenAny);
    const ended = known.filter((client) => client.deletedAt || isAnonymizedClient(client));
    const ids = ended.map(({ id }) => id);
    const edited = pulled('clients').filter((id) => named.has(id) && !ids.includes(id));
    if (ids.length + edited.length === 0) return;
    // No index knows who shares an animal: all of them are read, once.
    const animals = await stores.animals.listOwnedBy(...ids, ...edited);
    const appointments = await agenda.loadAgendaAppointments();
    const linksOf = (id: string) => ({
      animals,
      booked: appointments.filter(({ clientId }) => clientId === id),
    });
    // A visit opened meanwhile has the name of before, and one that was discarded would stay on papers.
    for (const id of edited) yield () => names.execute(id, linksOf(id));
    for (const id of ids) yield () => this.settleEnded(id, linksOf(id));
    // Last: each change remembers what it replaced.
    for (const { id } of ended.filter(isAnonymizedClient))
      yield async () => void (await this.deps.waitingCopies.forget(id));
  }

  private async listNamed(pulled: PulledRows): Promise<Set<string>> {
    const { stores, agenda } = this.deps;
    const named = new Set(pulled('clients'));
    for (const { clientId, ownerShares = [] } of (await stores.animals.getMany(pulled('animals'))).values())
      for (const owner of [clientId, ...ownerShares.map((share) => share.clientId)]) named.add(owner);
    for (const table of ['encounters', 'charges', 'batchCloses', 'clientCredits'] as const)
      for (const { clientId } of (await stores[table].getMany(pulled(table))).values()) named.add(clientId);
    const values = new Set(pulled('appState'));
    const appointments = values.size > 0 ? await agenda.loadAgendaAppointments() : [];
    for (const { id, clientId } of appointments) if (values.has(id)) named.add(clientId);
    return named;
  }

  private async settleEnded(id: string, links: FoundLinks): Promise<void> {
    const { stores, agenda, transaction, erasedNames } = this.deps;
    const heir = await transaction.run(async () => {
      const client = await stores.clients.getById(id);
      const found = client && (await this.findHeir(client));
      if (!client || !found) return undefined;
      const standing = found.id === id ? found : await this.handOver(client, found, links.animals);
      if (isAnonymizedClient(standing)) await erasedNames.erase(standing.id);
      // What was just handed over isn't among what was found before.
      return this.keepAlive(standing, found.id === id ? links : { booked: [] });
    });
    if (heir && (heir.id !== id || isAnonymizedClient(heir)))
      await agenda.moveAppointments(id, { id: heir.id, name: clientDisplayName(heir) });
  }

  /** Who has all of the client's; none while that client is still on the way here. */
  private async findHeir(client: Client): Promise<Client | undefined> {
    const met = [client];
    for (let last = client; last.deletedAt && last.mergedIntoId; ) {
      const next = await this.deps.stores.clients.getById(last.mergedIntoId);
      if (!next) return undefined;
      const place = met.findIndex(({ id }) => id === next.id);
      // Each was merged into the other: as if both had been in one room, the later merge holds.
      if (place >= 0) return met.slice(place).toSorted(byEnd)[0];
      met.push(next);
      last = next;
    }
    return met.at(-1);
  }

  private async handOver(client: Client, heir: Client, animals: readonly Animal[]): Promise<Client> {
    const { records, links } = this.deps;
    // One person: erased under one entry, they are erased under both.
    const isErased = isAnonymizedClient(client) && !isAnonymizedClient(heir);
    const completed = isErased ? anonymizeClientRecord(heir) : takeLaterEdits(heir, client);
    const standing = completed === heir ? heir : await records.clients.put(completed);
    const target = { id: standing.id, name: clientDisplayName(standing) };
    await links.move({ sourceId: client.id, target, animals });
    return standing;
  }

  /** Nobody deletes a client who has animals, visits or bills, or books anything for a deleted one. */
  private async keepAlive(client: Client, { animals, booked }: Partial<FoundLinks>): Promise<Client> {
    const { deletedAt } = client;
    if (!deletedAt) return client;
    const { records, countLinks } = this.deps;
    const isMerged = Boolean(client.mergedIntoId);
    const isNeeded = isMerged || booked?.some(({ createdAt }) => createdAt > deletedAt);
    if (!isNeeded && sumClientLinks(await countLinks.execute(client.id, animals)) === 0) return client;
    const alive = { deletedAt: null, ...(isMerged && ({ mergedIntoId: null, status: 'ativo' } as const)) };
    await records.clients.carryOver(client.id, (latest) => ({ ...latest, ...alive }));
    return { ...client, ...alive };
  }
}

function byEnd(a: Client, b: Client): number {
  return compareCodeUnits(a.deletedAt ?? '', b.deletedAt ?? '') || compareCodeUnits(a.id, b.id);
}
