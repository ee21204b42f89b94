import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { attempt, changeWithUndo } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/index.ts';
import type { Client } from '@/patients/model/client.ts';
import { requestSync } from '@/platform/window-events.ts';
import { showToast } from '@/ui/index.ts';
import { CLIENT_CONFIRM_DIALOGS, describeAnonymization } from './client-questions.ts';
import { useClientList } from './use-client-list.ts';
import { useClientRecord } from './use-client-record.ts';
import { useClientUpkeep } from './use-client-upkeep.ts';

/** Data, search and actions of the clients screen. */
export function useClientsState() {
  const { user } = useCurrentUser();
  const list = useClientList();
  const confirmation = useConfirmation();
  const record = useClientRecord(list, confirmation);
  const [merging, setMerging] = useState<Client | null>(null);
  const userPermissions = user?.permissionSnapshot ?? [];
  useClientUpkeep(list.clients, record.mode === 'list');

  async function deleteClient({ id: clientId }: Client): Promise<void> {
    const { clientDeletion } = clientsUseCases;
    const input = { clientId, userPermissions };
    const isDeleted = await changeWithUndo({
      change: () => clientDeletion.softDeleteClient(input),
      failed: 'Não foi possível excluir o cliente.',
      done: 'Cliente excluído.',
      undo: async () => {
        const restored = await clientDeletion.undoClientDeletion(input);
        requestSync({ reason: 'client-save' });
        return restored;
      },
      undoFailed: 'Não foi possível restaurar o cliente.',
    });
    if (!isDeleted) return;
    requestSync({ reason: 'client-delete' });
    record.closeRecord();
  }

  /** Tells whether it was done. */
  async function anonymizeClient({ id: clientId }: Client): Promise<boolean> {
    const anonymized = await attempt(
      () => clientsUseCases.anonymizeClient.execute({ clientId, userPermissions }),
      'Não foi possível anonimizar os dados do titular.',
    );
    if (!anonymized) return false;
    requestSync({ reason: 'client-anonymize' });
    showToast('Dados pessoais do titular anonimizados (LGPD).', 'success');
    return true;
  }

  return {
    ...list,
    ...record,
    confirmation,
    handleDelete: (client: Client) =>
      confirmation.ask(CLIENT_CONFIRM_DIALOGS.delete_client, () => deleteClient(client)),
    handleAnonymize: (client: Client) =>
      confirmation.ask(describeAnonymization(client), () => anonymizeClient(client)),
    /** The client of which another entry is looked for; kept when its record closes, so that a merge can end. */
    merging,
    openMerge: setMerging,
    closeMerge: () => setMerging(null),
  };
}

export type ClientsScreenState = ReturnType<typeof useClientsState>;
