import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import type { Client } from '../model/client.ts';
import { describeClientLinks } from '../model/client-links.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import { buildRecordChange } from '../model/record-change.ts';
import type { CountClientLinksUseCase } from './count-client-links.ts';

export interface ClientDeletionDependencies {
  stores: Pick<Stores, 'clients' | 'syncRecords'>;
  countLinks: CountClientLinksUseCase;
  outbox: OutboxWriter;
  transaction: TransactionRunner;
}

interface DeletionInput {
  clientId: string;
  userPermissions: UserPermissions;
}

/** `message` says why nothing was done. */
export type ClientDeletionResult = { success: true } | { success: false; message: string };

const GONE: ClientDeletionResult = { success: false, message: 'Cliente não encontrado.' };

/** Deleted clients stay stored, so that the other devices learn of it and the deletion can be undone. */
export class ClientDeletion {
  private readonly deps: ClientDeletionDependencies;

  constructor(deps: ClientDeletionDependencies) {
    this.deps = deps;
  }

  async softDeleteClient({ clientId, userPermissions }: DeletionInput): Promise<ClientDeletionResult> {
    if (!canEditClients(userPermissions)) return refuse('Permissão insuficiente para excluir cliente.');
    const links = describeClientLinks(await this.deps.countLinks.execute(clientId));
    if (links !== '') {
      return refuse(
        `Exclusão não permitida: cliente vinculado a ${links}. Use Inativar para preservar o histórico.`,
      );
    }
    const revision = (await this.deps.stores.syncRecords.getByEntity('clients', clientId))?.remoteRevision;
    return this.mark(clientId, 'delete', revision);
  }

  async undoClientDeletion({ clientId, userPermissions }: DeletionInput): Promise<ClientDeletionResult> {
    if (!canEditClients(userPermissions)) return refuse('Permissão insuficiente para restaurar cliente.');
    return this.mark(clientId, 'upsert');
  }

  private async mark(
    clientId: string,
    operation: 'delete' | 'upsert',
    revision?: string,
  ): Promise<ClientDeletionResult> {
    const { stores, outbox, transaction } = this.deps;
    return transaction.run(async () => {
      const stored = await stores.clients.getById(clientId);
      if (!stored) return GONE;
      const now = timeOfEdit(stored);
      const client: Client = { ...stored, deletedAt: operation === 'delete' ? now : null, updatedAt: now };
      await stores.clients.upsert(client);
      await outbox.enqueue(buildRecordChange('clients', operation, client, revision));
      return { success: true };
    });
  }
}

function refuse(message: string): ClientDeletionResult {
  return { success: false, message };
}
