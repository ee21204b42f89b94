/*
 * Wires up the parts that settle clients after a pull and returns the one function that runs them.
 * The parts work over the same stores and share one set of record writers, while conflicts get a
 * transaction of their own.
 */
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation, Settlement } from '@/store/types.ts';
import { SyncConflictStore } from '@/sync/use-cases/outbox/conflict-store.ts';
import { ClientLinkMover } from './use-cases/client-link-mover.ts';
import { CountClientLinksUseCase } from './use-cases/count-client-links.ts';
import { ErasedNames } from './use-cases/erased-names.ts';
import { RefreshClientNamesUseCase } from './use-cases/refresh-client-names.ts';
import { type Appointments, ClientSettlement } from './use-cases/settle-clients.ts';
import { WaitingCopies } from './use-cases/waiting-copies.ts';

/** What somebody did for a client without knowing that the client had been deleted, merged or erased elsewhere. */
export function buildClientSettlement(
  { stores, createRecordWriters }: Foundation,
  agenda: Appointments,
): Settlement {
  const records = createRecordWriters();
  const listEncounters = (clientId: string) => stores.encounters.listAllByClient(clientId);
  const transaction = transactionOver('appState');
  const conflicts = new SyncConflictStore({ values: stores.appStateKV, transaction });
  // The list of stores is declared further down as a const, so this builder must not be called
  // while the module is still loading. The settlement and the renaming receive this same
  // transaction; a store they come to write to has to be added to that list.
  const merging = writingTo(...RECORDS_OF_CLIENTS);
  const settlement = new ClientSettlement({
    stores,
    records,
    agenda,
    names: new RefreshClientNamesUseCase({ stores, records, agenda, transaction: merging }),
    links: new ClientLinkMover({ stores, records, listEncounters }),
    countLinks: new CountClientLinksUseCase(stores),
    erasedNames: new ErasedNames({ stores, records }),
    waitingCopies: new WaitingCopies(stores.outbox, conflicts),
    transaction: merging,
  });
  // The parts are built once and reused by each call.
  return (pulled) => settlement.settle(pulled);
}

/** All that is written when a client is merged. */
export const RECORDS_OF_CLIENTS = [
  ...(['clients', 'animals', 'encounters', 'charges', 'installments'] as const),
  ...(['batchCloses', 'clientCredits', 'notasFiscais'] as const),
] as const;
