import { writingTo } from '@/store/transactions.ts';
import type { Foundation, PulledRows } from '@/store/types.ts';
import { isAnonymizedClient } from './model/anonymized-client.ts';
import type { Client } from './model/client.ts';
import { sumClientLinks } from './model/client-links.ts';
import { withOwner } from './model/owner-shares.ts';
import { CountClientLinksUseCase } from './use-cases/count-client-links.ts';

/** What somebody did for a client without knowing that the client had been deleted, merged or erased elsewhere. */
export function buildClientSettlement({ stores, createRecordWriters }: Foundation) {
  const records = createRecordWriters();
  const transaction = writingTo('clients', 'animals', 'encounters', 'charges');
  const links = new CountClientLinksUseCase(stores);

  async function findNamed(pulled: PulledRows): Promise<Client[]> {
    const named = new Set(pulled('clients'));
    for (const table of ['animals', 'encounters', 'charges'] as const)
      for (const { clientId } of (await stores[table].getMany(pulled(table))).values()) named.add(clientId);
    return [...(await stores.clients.getMany([...named])).values()];
  }

  /** Nobody deletes a client who has animals, visits or bills. */
  async function bringBack({ id }: Client): Promise<void> {
    if (sumClientLinks(await links.execute(id)) === 0) return;
    await records.clients.carryOver(id, (stored) => ({ ...stored, status: 'ativo', deletedAt: null }));
  }

  async function erase({ id, name }: Client): Promise<void> {
    for (const animal of await stores.animals.listOwnedBy(id)) {
      const owners = [animal, ...(animal.ownerShares ?? [])].filter(({ clientId }) => clientId === id);
      if (owners.some(({ clientName }) => clientName !== name))
        await records.animals.carryOver(animal.id, (latest) => withOwner(latest, id, { id, name }));
    }
    for (const visit of await stores.encounters.listByClient(id))
      if (visit.clientName !== name)
        await records.encounters.carryOver(visit.id, (latest) => ({ ...latest, clientName: name }));
  }

  return async (pulled: PulledRows): Promise<void> => {
    for (const client of await findNamed(pulled)) {
      if (client.deletedAt) await transaction.run(() => bringBack(client));
      if (isAnonymizedClient(client)) await transaction.run(() => erase(client));
    }
  };
}
