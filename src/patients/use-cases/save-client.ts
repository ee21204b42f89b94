import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { Client } from '../model/client.ts';
import { applyClientForm, type ClientForm } from '../model/client-form.ts';
import { registerClient } from '../model/client-registration.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import type { ClientRenames } from './client-renames.ts';

export interface SaveClientInput {
  /** The client that the form was opened for; without one, a new client is registered. */
  edited?: Client | undefined;
  /** What was typed. */
  changes: Partial<ClientForm>;
  /** Those that the screen shows: a new client may be one of them. */
  clients: readonly Client[];
  userPermissions: UserPermissions;
}

/** Saves the form of the clients screen. An edit only ever changes the client that it was opened for. */
export class SaveClientUseCase {
  private readonly records: Pick<RecordWriters, 'clients'>;
  private readonly renames: ClientRenames;

  constructor(records: Pick<RecordWriters, 'clients'>, renames: ClientRenames) {
    this.records = records;
    this.renames = renames;
  }

  execute({ edited, changes, clients, userPermissions }: SaveClientInput) {
    return answer(async () => {
      if (!canEditClients(userPermissions)) refuse('Permissão insuficiente para salvar cliente.');
      const entered = edited ?? applyClientForm(undefined, changes);
      const { id } = edited ?? registerClient(entered, clients);
      this.renames.announce(id);
      const client = await this.records.clients.change(id, (stored = edited) =>
        edited ? applyClientForm(stored, changes) : registerClient(entered, stored ? [stored] : []),
      );
      // Not waited for: the client is saved, and that is what the user has to see.
      this.renames.carryOver(id);
      return { record: client, isNew: !edited && id === entered.id };
    });
  }
}
