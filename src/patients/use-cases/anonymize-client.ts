import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, TransactionRunner } from '@/store/types.ts';
import { ANONYMIZED_CLIENT_NAME, anonymizeClientRecord } from '../model/anonymized-client.ts';
import type { AppointmentMover } from '../model/appointment-mover.ts';
import type { Client } from '../model/client.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import type { ErasedNames } from './erased-names.ts';
import type { WaitingCopies } from './waiting-copies.ts';

export interface AnonymizeClientDependencies {
  records: Pick<RecordWriters, 'clients'>;
  waitingCopies: WaitingCopies;
  erasedNames: ErasedNames;
  agenda: AppointmentMover;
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
      const client = await this.deps.transaction.run(() => this.anonymize(clientId));
      await this.deps.agenda.moveAppointments(clientId, { id: clientId, name: ANONYMIZED_CLIENT_NAME });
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
