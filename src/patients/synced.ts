import { logger } from '@/platform/log.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { WrittenRows } from '@/store/written-rows.ts';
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
  const clients = new WrittenRows('clients');
  const written = [
    { rows: new WrittenRows('animals'), store: stores.animals },
    { rows: new WrittenRows('encounters'), store: stores.encounters },
    { rows: new WrittenRows('charges'), store: stores.charges },
  ];

  async function findNamed(): Promise<Client[]> {
    const named = new Set(clients.take());
    for (const { rows, store } of written)
      for (const { clientId } of (await store.getMany(rows.take())).values()) named.add(clientId);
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

  return {
    /** Call it once everything that belongs to the clients has arrived. */
    async settleNoticed(): Promise<void> {
      try {
        for (const client of await findNamed()) {
          if (client.deletedAt) await transaction.run(() => bringBack(client));
          if (isAnonymizedClient(client)) await transaction.run(() => erase(client));
        }
      } catch (error) {
        logger.module('clients').error('Falha ao conferir clientes.', { error: String(error) });
      }
    },
  };
}
