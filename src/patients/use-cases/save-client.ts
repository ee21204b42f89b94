import type { Client } from '../model/client.ts';
import { type ClientForm, clientFromForm } from '../model/client-form.ts';
import { registerClient } from '../model/client-registration.ts';
import type { UserPermissions } from '../model/edit-permissions.ts';
import type { ClientRenames } from './client-renames.ts';
import type { PersistClientUseCase } from './persist-client.ts';

export interface SaveClientInput {
  /** Already validated. */
  form: ClientForm;
  /** The client that the form was opened for; null registers a new one. */
  edited: Client | null;
  /** Those that the screen shows: a new client may be one of them. */
  clients: readonly Client[];
  userPermissions: UserPermissions;
}

export type SaveClientResult =
  { success: true; client: Client; isNew: boolean } | { success: false; message: string };

/** Saves the form of the clients screen. An edit only ever changes the client that it was opened for. */
export class SaveClientUseCase {
  private readonly persistClient: PersistClientUseCase;
  private readonly renames: ClientRenames;

  constructor(persistClient: PersistClientUseCase, renames: ClientRenames) {
    this.persistClient = persistClient;
    this.renames = renames;
  }

  async execute({ form, edited, clients, userPermissions }: SaveClientInput): Promise<SaveClientResult> {
    const entered = clientFromForm(form, edited);
    const client = edited ? entered : registerClient(entered, clients);
    this.renames.announce(client.id);
    const result = await this.persistClient.execute({ client, userPermissions });
    if (!result.success) {
      const message =
        result.code === 'PERMISSION_DENIED' ? 'Permissão insuficiente para salvar cliente.' : result.error;
      return { success: false, message };
    }
    // Not waited for: the client is saved, and that is what the user has to see.
    this.renames.carryOver(client.id);
    return { success: true, client: result.client, isNew: !edited && client === entered };
  }
}
