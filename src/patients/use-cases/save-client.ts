import { logger } from '@/platform/log.ts';
import type { Client } from '../model/client.ts';
import { type ClientForm, clientFromForm } from '../model/client-form.ts';
import { registerClient } from '../model/client-registration.ts';
import type { UserPermissions } from '../model/edit-permissions.ts';
import type { PersistClientUseCase } from './persist-client.ts';
import type { RefreshEncounterClientNamesUseCase } from './refresh-encounter-client-names.ts';

const log = logger.module('clients');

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
  private readonly refreshNames: RefreshEncounterClientNamesUseCase;

  constructor(persistClient: PersistClientUseCase, refreshNames: RefreshEncounterClientNamesUseCase) {
    this.persistClient = persistClient;
    this.refreshNames = refreshNames;
  }

  async execute({ form, edited, clients, userPermissions }: SaveClientInput): Promise<SaveClientResult> {
    const entered = clientFromForm(form, edited);
    const client = edited ? entered : registerClient(entered, clients);
    const result = await this.persistClient.execute({ client, userPermissions });
    if (!result.success) {
      const message =
        result.code === 'PERMISSION_DENIED' ? 'Permissão insuficiente para salvar cliente.' : result.error;
      return { success: false, message };
    }
    await this.renameCopies(result.client);
    return { success: true, client: result.client, isNew: !edited && client === entered };
  }

  /** The client is saved by now: a failure must not read as if it weren't, and the next save makes up for it. */
  private async renameCopies(client: Client): Promise<void> {
    try {
      await this.refreshNames.execute(client);
    } catch (error) {
      log.warn('Falha ao atualizar o nome do cliente nos atendimentos.', {
        clientId: client.id,
        error: String(error),
      });
    }
  }
}
