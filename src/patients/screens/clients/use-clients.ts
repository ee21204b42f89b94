/*
 * Combines the client list with the record hook and adds deletion on top. The confirmation is
 * created here and shared, so that leaving a form and deleting a client ask through the same
 * dialog.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { changeWithUndo } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/index.ts';
import type { Client } from '@/patients/model/client.ts';
import { CLIENT_CONFIRM_DIALOGS } from './client-questions.ts';
import { useClientList } from './use-client-list.ts';
import { useClientRecord } from './use-client-record.ts';

/** Data, search and actions of the clients screen. */
export function useClients() {
  const { user } = useCurrentUser();
  const list = useClientList();
  const confirmation = useConfirmation();
  const record = useClientRecord(list, confirmation);

  async function deleteClient({ id: clientId }: Client) {
    const { clientDeletion } = clientsUseCases;
    // A user without a permission snapshot is treated as having no permissions.
    const input = { clientId, userPermissions: user?.permissionSnapshot ?? [] };
    const isDeleted = await changeWithUndo({
      change: () => clientDeletion.softDeleteClient(input),
      failed: 'Não foi possível excluir o cliente.',
      done: 'Cliente excluído.',
      undo: () => clientDeletion.undoClientDeletion(input),
      undoFailed: 'Não foi possível restaurar o cliente.',
    });
    // Closes directly, without the question about unsaved changes, since the client they belong to
    // has just been deleted. An undo does not open the record again.
    if (isDeleted) record.closeRecord();
  }

  return {
    ...list,
    ...record,
    confirmation,
    handleDelete() {
      // Taken when the question is asked, so a later change of record does not redirect the
      // deletion.
      const { selectedClient } = record;
      if (selectedClient) {
        confirmation.ask(CLIENT_CONFIRM_DIALOGS.delete_client, () => deleteClient(selectedClient));
      }
    },
  };
}

export type ClientsScreenState = ReturnType<typeof useClients>;
