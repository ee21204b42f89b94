/*
 * Joins the client list, the open record, the address lookup, the confirmation and the merge into
 * the one object that the screen shares. The list is read first because saving and upkeep work on
 * its clients. One confirmation serves both the open record and the actions here. Deleting and
 * anonymizing take two steps: a handler asks, and the inner function acts once the user has
 * agreed.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useOpenRecord } from '@/app/open-record.ts';
import { attempt, changeWithUndo } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/patients.ts';
import type { Client } from '@/patients/model/client.ts';
import { clientToForm } from '@/patients/model/client-form.ts';
import { findClientRefusal } from '@/patients/model/edit-permissions.ts';
import { CLIENT_PARTS } from '@/patients/model/patient-parts.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';
import { showToast } from '@/ui/index.ts';
import { CLIENT_DELETION, CLIENT_TEXTS, describeAnonymization } from './client-questions.ts';
import { useAddressLookup } from './use-address-lookup.ts';
import { useClientList } from './use-client-list.ts';
import { useClientUpkeep } from './use-client-upkeep.ts';

/** Data, search and actions of the clients screen. */
export function useClientsState() {
  const { permissions: userPermissions } = useCurrentUser();
  const list = useClientList();
  const confirmation = useConfirmation();
  const open = useOpenRecord({
    name: 'clients',
    source: CLIENTS,
    parts: CLIENT_PARTS,
    confirmation,
    toForm: clientToForm,
    findRefusal: () => findClientRefusal(userPermissions),
    save: (edited, changes) =>
      clientsUseCases.saveClient.execute({ edited, changes, clients: list.clients, userPermissions }),
    texts: CLIENT_TEXTS,
  });
  const [merging, setMerging] = useState<Client | null>(null);
  // The mode is one of the triggers, so returning to the list starts the check for duplicates
  // again, even if the clients have not changed meanwhile.
  useClientUpkeep(list.clients, open.mode === 'list');

  async function deleteClient({ id: clientId }: Client): Promise<void> {
    const { clientDeletion } = clientsUseCases;
    // Shared by the change and its undo, so that both concern the same client under the same
    // permissions.
    const input = { clientId, userPermissions };
    const isDeleted = await changeWithUndo({
      change: () => clientDeletion.softDeleteClient(input),
      failed: 'Não foi possível excluir o cliente.',
      done: 'Cliente excluído.',
      undo: () => clientDeletion.undoClientDeletion(input),
      undoFailed: 'Não foi possível restaurar o cliente.',
    });
    // If the deletion did not go through, the record stays open.
    if (!isDeleted) return;
    open.close();
  }

  /** Tells whether it was done. */
  async function anonymizeClient({ id: clientId }: Client): Promise<boolean> {
    const anonymized = await attempt(
      () => clientsUseCases.anonymizeClient.execute({ clientId, userPermissions }),
      'Não foi possível anonimizar os dados do titular.',
    );
    if (!anonymized) return false;
    showToast('Dados pessoais do titular anonimizados (LGPD).', 'success');
    return true;
  }

  return {
    ...list,
    open,
    addressLookup: useAddressLookup(open.form),
    confirmation,
    // The callback holds on to the client it was asked about, so the answer applies to that one
    // whatever is open by then.
    handleDelete: (client: Client) => confirmation.ask(CLIENT_DELETION, () => deleteClient(client)),
    handleAnonymize: (client: Client) =>
      confirmation.ask(describeAnonymization(client), () => anonymizeClient(client)),
    /** The client of which another entry is looked for; kept when its record closes, so that a merge can end. */
    merging,
    openMerge: setMerging,
    // Wrapped so that an argument from the caller, such as a click event, cannot end up as the
    // merging client.
    closeMerge: () => setMerging(null),
  };
}

/**
 * Derived from the hook, so a field added to its result reaches the components without a second
 * declaration.
 */
export type ClientsScreenState = ReturnType<typeof useClientsState>;
