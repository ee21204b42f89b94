/*
 * Deletes clients by setting a date on their record and restores them by clearing it; the record
 * itself stays. Both ways check the permission first and meet in mark, which writes. Deleting also
 * needs that no other record is linked to the client, while restoring asks for no such count.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import { describeClientLinks } from '../model/client-links.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import type { CountClientLinksUseCase } from './count-client-links.ts';

interface DeletionInput {
  clientId: string;
  userPermissions: UserPermissions;
}

export class ClientDeletion {
  private readonly records: Pick<RecordWriters, 'clients'>;
  private readonly countLinks: CountClientLinksUseCase;

  constructor(records: Pick<RecordWriters, 'clients'>, countLinks: CountClientLinksUseCase) {
    this.records = records;
    this.countLinks = countLinks;
  }

  softDeleteClient({ clientId, userPermissions }: DeletionInput) {
    return answer(async () => {
      if (!canEditClients(userPermissions)) refuse('Permissão insuficiente para excluir cliente.');
      const links = describeClientLinks(await this.countLinks.execute(clientId));
      // An empty description means that nothing is linked; otherwise it is the list that the
      // message shows, such as '2 animais, 1 atendimento'.
      if (links !== '') {
        refuse(
          `Exclusão não permitida: cliente vinculado a ${links}. Use Inativar para preservar o histórico.`,
        );
      }
      await this.mark(clientId, new Date().toISOString());
      return {};
    });
  }

  undoClientDeletion({ clientId, userPermissions }: DeletionInput) {
    return answer(async () => {
      if (!canEditClients(userPermissions)) refuse('Permissão insuficiente para restaurar cliente.');
      await this.mark(clientId, null);
      return {};
    });
  }

  /**
   * The default value is evaluated only when no record is found, and refuses before anything is
   * written.
   */
  private mark(clientId: string, deletedAt: string | null) {
    return this.records.clients.change(clientId, (stored = refuse('Cliente não encontrado.')) => ({
      ...stored,
      deletedAt,
    }));
  }
}
