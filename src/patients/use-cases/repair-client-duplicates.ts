/*
 * Joins clients that are the same, and gives an id to those without one. The loaded list only
 * yields suspects; within one transaction they are read and grouped again, a survivor is completed
 * and stored, and the links of the others are moved to it before those are ended. The appointments
 * follow after the transaction, by the pairs of removed id and survivor that it returns.
 */
import { createId } from '@/lib/ids.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { Animal } from '../model/animal.ts';
import type { AppointmentMover } from '../model/appointment-mover.ts';
import { type Client, clientDisplayName, isNonEmptyId } from '../model/client.ts';
import { groupSameClients } from '../model/client-duplicates.ts';
import { sumClientLinks } from '../model/client-links.ts';
import { backfillClient, endMerged } from '../model/client-merge.ts';
import { pickCanonicalClient } from '../model/client-survivor.ts';
import { ClientLinkMover } from './client-link-mover.ts';
import type { CountClientLinksUseCase } from './count-client-links.ts';

export interface RepairClientDuplicatesDependencies {
  stores: Stores;
  countLinks: CountClientLinksUseCase;
  records: RecordWriters;
  transaction: TransactionRunner;
  agenda: AppointmentMover;
  /** With half of the links present, the wrong client would seem the one without any. */
  isPullRunning: () => boolean;
}

interface RemovedClient {
  id: string;
  survivor: Client;
}

/** Leaves one of several entries of the same client, and gives an identity to clients stored without one. */
export class RepairClientDuplicatesUseCase {
  private readonly deps: RepairClientDuplicatesDependencies;
  private readonly links: ClientLinkMover;

  constructor(deps: RepairClientDuplicatesDependencies) {
    this.deps = deps;
    const { stores, records } = deps;
    // One left behind would bring the removed client back.
    const listEncounters = (clientId: string) => stores.encounters.listAllByClient(clientId);
    this.links = new ClientLinkMover({ stores, records, listEncounters });
  }

  /** Takes the clients as just loaded, so that nothing is read while there is nothing to repair. */
  async execute(loaded: readonly Client[]): Promise<void> {
    // Takes every member of a group, since the survivor is chosen afresh from what is stored.
    const suspects = new Set(findGroupsToRepair(loaded).flatMap((group) => group.map(({ id }) => id)));
    if (suspects.size === 0) return;
    const removed = await this.deps.transaction.run(async () => this.repair([...suspects]));
    for (const { id, survivor } of removed) {
      await this.deps.agenda.moveAppointments(id, asOwner(survivor));
    }
  }

  private async repair(suspects: readonly string[]): Promise<RemovedClient[]> {
    // The empty result leaves the appointments alone too; the doubles remain until a later call
    // finds no pull running.
    if (this.deps.isPullRunning()) return [];
    const { clients, animals } = this.deps.stores;
    const stored: Client[] = [];
    for (const id of suspects) {
      const client = await clients.getById(id);
      // One that was deleted meanwhile drops out. If that leaves a single client with an id, its
      // group no longer needs repair.
      if (client && !client.deletedAt) stored.push(client);
    }
    const groups = findGroupsToRepair(stored);
    const ids = groups.flat().map(({ id }) => id);
    const allAnimals = ids.length > 0 ? await animals.listOwnedBy(...ids) : [];
    const removed: RemovedClient[] = [];
    for (const group of groups) removed.push(...(await this.join(group, allAnimals)));
    return removed;
  }

  private async join(
    group: readonly [Client, ...Client[]],
    animals: readonly Animal[],
  ): Promise<RemovedClient[]> {
    const canonical = pickCanonicalClient(group, await this.countLinks(group, animals));
    // Compared as objects, so `pickCanonicalClient` has to give back a member of `group` itself; a
    // copy would leave the canonical client among the others.
    const others = group.filter((client) => client !== canonical);
    // Each entry is held against what the earlier ones have already filled in, so the order of the
    // group counts.
    const completed = others.reduce((client, other) => backfillClient(client, other).client, canonical);
    const identified = isNonEmptyId(canonical.id) ? completed : { ...completed, id: createId('client') };
    // Stored first, because the links need its final id and name as their target.
    const survivor = await this.deps.records.clients.put(identified);
    // Goes by id instead of reusing `others`: a canonical client that had no id has just received
    // one, and its old entry must go. For a lone client with the id '', `others` is empty but this
    // list holds it.
    const removed = group.filter(({ id }) => id !== survivor.id);
    for (const client of removed) await this.remove(client, survivor, animals);
    // Appointments with an empty client id belong to nobody, so they are not handed to the
    // survivor.
    return removed.filter(({ id }) => isNonEmptyId(id)).map(({ id }) => ({ id, survivor }));
  }

  private async countLinks(group: readonly Client[], animals: readonly Animal[]) {
    const counts = new Map<string, number>();
    for (const { id } of group) {
      counts.set(id, sumClientLinks(await this.deps.countLinks.execute(id, animals)));
    }
    return counts;
  }

  private async remove(client: Client, survivor: Client, animals: readonly Animal[]): Promise<void> {
    const { stores, records } = this.deps;
    // No links are moved for an empty id, as records without an owner would then all fall to the
    // survivor.
    if (!isNonEmptyId(client.id)) {
      await stores.clients.remove(client.id);
      // Sent after all, they would bring the client back.
      const items = await stores.outbox.listByAggregateId(client.id);
      // Records of other kinds may be queued under the same empty id; theirs stay.
      const ownItems = items.filter(({ aggregateType }) => aggregateType === 'clients');
      return stores.outbox.deleteMany(ownItems.map((item) => item.id));
    }
    await this.links.move({ sourceId: client.id, target: asOwner(survivor), animals });
    // Were the entry just gone here, what somebody does for it elsewhere meanwhile would belong to nobody.
    await records.clients.put(endMerged(client, survivor.id));
  }
}

/**
 * Keeps the groups with several members or with a lone one that lacks an id: a single client 'a'
 * is dropped, while a single client '' and the pair 'a', 'b' are kept. The check for undefined
 * also assures the type that a group has a first member.
 */
function findGroupsToRepair(clients: readonly Client[]): (readonly [Client, ...Client[]])[] {
  return groupSameClients(clients).flatMap(([first, ...others]) => {
    const isSound = first === undefined || (others.length === 0 && isNonEmptyId(first.id));
    return isSound ? [] : [[first, ...others]];
  });
}

function asOwner(client: Client) {
  return { id: client.id, name: clientDisplayName(client) };
}
