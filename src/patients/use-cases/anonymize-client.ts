import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, TransactionRunner } from '@/store/types.ts';
import { anonymizeClientRecord } from '../model/anonymized-client.ts';
import type { Client } from '../model/client.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import type { ErasedNames } from './erased-names.ts';
import type { RefreshClientNamesUseCase } from './refresh-client-names.ts';
import type { WaitingCopies } from './waiting-copies.ts';

export interface AnonymizeClientDependencies {
  records: Pick<RecordWriters, 'clients'>;
  waitingCopies: WaitingCopies;
  erasedNames: ErasedNames;
  /** For bills and appointments. */
  names: RefreshClientNamesUseCase;
  /** Over all that is read and written here: half an erasure is none. */
  transaction: TransactionRunner;
}

export interface AnonymizeClientInput {
  clientId: string;
  userPermissions: UserPermissions;
}

/** Erases a client's personal data for good, here and, with the next sync, everywhere else. */
export class AnonymizeClientUseCase {
  private readonly deps: AnonymizeClientDependencies;

  constructor(deps: AnonymizeClientDependencies) {
    this.deps = deps;
  }

  execute({ clientId, userPermissions }: AnonymizeClientInput) {
    return answer(async () => {
      if (!canEditClients(userPermissions)) refuse('Permissão insuficiente para anonimizar cliente.');
      const { transaction, names, waitingCopies } = this.deps;
      const client = await transaction.run(() => this.anonymize(clientId));
      await names.execute(clientId);
      // Bills and appointments remember the name until they are sent.
      await transaction.run(() => waitingCopies.forget(clientId));
      return { client };
    });
  }

  private async anonymize(clientId: string): Promise<Client> {
    const { records, waitingCopies, erasedNames } = this.deps;
    const client = await records.clients.change(clientId, (stored = refuse('Cliente não encontrado.')) =>
      anonymizeClientRecord(stored),
    );
    await erasedNames.erase(clientId);
    // Last: each of these changes remembers what it replaced.
    await waitingCopies.forget(clientId);
    return client;
  }
}
