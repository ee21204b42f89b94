/*
 * Stores one client for a user who may edit clients. A missing permission and a failed write both
 * come back as results, so a caller looks at `success` and `code` instead of catching.
 */
import { failureMessage } from '@/lib/failures.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { Client } from '../model/client.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';

export interface PersistClientInput {
  client: Client;
  userPermissions: UserPermissions;
}

export type PersistClientResult =
  | { success: true; client: Client }
  | { success: false; code: 'PERMISSION_DENIED' }
  | { success: false; code: 'PERSIST_ERROR'; error: string };

export class PersistClientUseCase {
  private readonly records: Pick<RecordWriters, 'clients'>;

  constructor(records: Pick<RecordWriters, 'clients'>) {
    this.records = records;
  }

  async execute({ client, userPermissions }: PersistClientInput): Promise<PersistClientResult> {
    if (!canEditClients(userPermissions)) return { success: false, code: 'PERMISSION_DENIED' };
    try {
      // Awaited inside the try, so that a rejected write reaches the catch below.
      return { success: true, client: await this.records.clients.put(client) };
    } catch (error) {
      const message = failureMessage(error);
      // An empty message gives way to the fixed text as well, which `??` would not do.
      return { success: false, code: 'PERSIST_ERROR', error: message || 'Falha ao salvar o cliente.' };
    }
  }
}
