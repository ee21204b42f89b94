/*
 * Moves one client between list, view, edit and create, and guards the typed form along the way.
 * Opening fills a draft, leaving asks first if changes would be lost, and saving validates, stores
 * and then shows the result. The shown client is a copy, so the entry with the same id in the live
 * list is preferred wherever there is one.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import type { Confirmation } from '@/app/confirmation.ts';
import { useFormDraft } from '@/app/form-draft.ts';
import { useFormLeftBehind, useKeptForm } from '@/app/kept-form.ts';
import { scrollContentToTop } from '@/app/navigation.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/index.ts';
import { readFields } from '@/lib/stored-values.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { CLIENT_ADDRESS_FIELDS, type Client } from '@/patients/model/client.ts';
import {
  type ClientForm,
  clientToForm,
  createEmptyClientForm,
  validateClientForm,
} from '@/patients/model/client-form.ts';
import { canEditClients } from '@/patients/model/edit-permissions.ts';
import { fillAddress } from '@/patients/model/postal-address.ts';
import { requestSync } from '@/platform/window-events.ts';
import { focusScreenFlowAnchor, showToast } from '@/ui/index.ts';
import { CLIENT_CONFIRM_DIALOGS, type ClientQuestion } from './client-questions.ts';
import { useAddressLookup } from './use-address-lookup.ts';
import type { ClientList } from './use-client-list.ts';

export const CLIENT_ROW_SCOPE = 'clients';

/** The client is a copy from when it was opened. */
type Shown =
  | { readonly mode: 'list' | 'create'; readonly client: null }
  | { readonly mode: 'view' | 'edit'; readonly client: Client };

const LIST: Shown = { mode: 'list', client: null };

/** The client that is open, and the way into and out of its form. */
export function useClientRecord({ records, clients, showSaved }: ClientList, confirmation: Confirmation) {
  const { user } = useCurrentUser();
  const [shown, setShown] = useState(LIST);
  const [lastClientId, setLastClientId] = useState<string>();
  const [saving, setSaving] = useState(false);
  const draft = useFormDraft(createEmptyClientForm);
  const { addressLookup, lookUpAddress, endLookup } = useAddressLookup((address) =>
    draft.update((form) => fillAddress(readFields(form, CLIENT_ADDRESS_FIELDS, String), address)),
  );
  const { mode } = shown;
  const stored = clients.find(({ id }) => id === shown.client?.id);
  // The copy steps in when the entry has gone from the list, so that an edit in progress still has
  // its client.
  const selectedClient = stored ?? shown.client;
  // Deleted, perhaps on another device. One that is being edited stays: nobody loses what they typed.
  if (mode === 'view' && !stored) setShown(LIST);

  // One flag decides both whether the changes are kept for later and whether leaving asks a
  // question. Viewing never counts as typing.
  const isTyping = mode !== 'view' && draft.hasChanges;
  const forgetTyped = useKeptForm(
    'client',
    isTyping ? { id: shown.client?.id, changes: draft.changes } : null,
  );
  useFormLeftBehind('client', mode === 'list' ? records : undefined, (client, typed) =>
    openRecord(client ? { mode: 'edit', client } : { mode: 'create', client: null }, typed),
  );

  // Draft and mode change together, so that what was typed for one client cannot turn up in the
  // form of another. The typed argument carries the changes of a form that was left behind.
  function show(next: Shown, typed?: unknown) {
    endLookup();
    draft.open(next.client ? clientToForm(next.client) : createEmptyClientForm(), typed);
    setShown(next);
  }

  // The way in from outside the record: it also remembers the id and scrolls up. Switching between
  // view and edit of the same client uses show alone and leaves the page where it is.
  function openRecord(next: Shown, typed?: unknown) {
    show(next, typed);
    setLastClientId(next.client?.id);
    scrollContentToTop();
  }

  // Focus returns by the remembered id, which is why closing does not clear it.
  function closeRecord() {
    show(LIST);
    focusScreenFlowAnchor(lastClientId, CLIENT_ROW_SCOPE);
  }

  /** Asks first when something typed would be lost. */
  function leaveForm(question: ClientQuestion, goOn: () => void) {
    // Leaving is ignored during a save; otherwise the end of the save would pull the user back
    // into the record they had just left.
    if (saving) return;
    if (isTyping) confirmation.ask(CLIENT_CONFIRM_DIALOGS[question], goOn);
    else goOn();
  }

  /** Told before anything is typed, not after. */
  function mayEdit(): boolean {
    const isAllowed = canEditClients(user?.permissionSnapshot ?? []);
    if (!isAllowed) showRefusal('Permissão insuficiente para salvar cliente.');
    return isAllowed;
  }

  // Selects the question for a form that is given up. In view mode it is passed along too, but
  // nothing is asked because nothing counts as typed.
  const discard = mode === 'create' ? 'discard_new' : 'cancel_edit';

  // Suppose the user changes the phone while another device changes the city: the stored client
  // supplies the new city, the draft's changes supply the new phone, and both are saved. If the
  // client is no longer in the list, the whole draft is used instead.
  async function handleSave() {
    // Laid over the client as it now stands: another device may have changed other fields meanwhile.
    const form = stored ? { ...clientToForm(stored), ...draft.changes } : draft.form;
    const errors = validateClientForm(form);
    draft.setErrors(errors);
    // The errors were set even if there are none, which clears those of an earlier try.
    if (Object.keys(errors).length > 0) return;
    const userPermissions = user?.permissionSnapshot ?? [];
    setSaving(true);
    const saved = await attempt(
      () => clientsUseCases.saveClient.execute({ form, edited: selectedClient, clients, userPermissions }),
      'Erro ao salvar cliente.',
    );
    setSaving(false);
    // After a failure the form stays open with its changes, ready for another try.
    if (!saved) return;
    // Not before this point: if the save failed, the kept changes would already be gone.
    forgetTyped();
    requestSync({ reason: 'client-save' });
    // Comes before the view opens, because a viewed client that is missing from the list is sent
    // back to the list during rendering. That matters most for one that was just created.
    showSaved(saved.client);
    show({ mode: 'view', client: saved.client });
    setLastClientId(saved.client.id);
    showToast(saved.isNew ? 'Cliente cadastrado.' : 'Cliente atualizado.', 'success');
  }

  return {
    mode,
    selectedClient,
    lastClientId,
    /** A client that is only viewed is shown as it is now stored. */
    form: mode === 'view' && stored ? clientToForm(stored) : draft.form,
    errors: draft.errors,
    saving,
    addressLookup,
    // Permission is checked first, so nobody is asked to give up changes for a form they may not
    // open.
    openCreate: () => mayEdit() && leaveForm(discard, () => openRecord({ mode: 'create', client: null })),
    openView: (client: Client) => leaveForm(discard, () => openRecord({ mode: 'view', client })),
    // Starts from the stored entry, not from the copy, and does nothing if that entry is gone. No
    // question is needed, since a view holds nothing typed.
    startEdit: () => stored && mayEdit() && show({ mode: 'edit', client: stored }),
    // An existing client returns to its view, a new one has none and returns to the list.
    handleCancel: () =>
      leaveForm(discard, () =>
        selectedClient ? show({ mode: 'view', client: selectedClient }) : closeRecord(),
      ),
    handleBackToList: () => leaveForm('unsaved_back', closeRecord),
    closeRecord,
    handleSave,
    updateField<Field extends keyof ClientForm>(field: Field, value: ClientForm[Field]) {
      draft.update({ [field]: value });
      // Only for another code: an address that was corrected by hand must survive everything else.
      if (field === 'zipCode' && onlyDigits(String(value)) !== onlyDigits(draft.form.zipCode)) {
        lookUpAddress(String(value));
      }
    },
  };
}
