/*
 * Writes the paying client and the chosen animals into the visit's form. At most one of three
 * dialogs is open: picking animals, registering an animal or registering a client. Choosing
 * another client empties the animals, after a question if signs were recorded, and can lead
 * straight on to the picker. Registering an animal starts from the picker and returns to it with
 * the ticks kept.
 */
import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { showRefusal } from '@/app/outcomes.ts';
import {
  activeAnimalsOfClient,
  buildAnimalSelection,
  hasRecordedSigns,
} from '@/encounters/workspace/model/animal-selection.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { buildAnimalIdentities } from '@/patients/model/animal-identity.ts';
import { type Client, clientDisplayName, sortClientsForSelection } from '@/patients/model/client.ts';
import { findAnimalRefusal, findClientRefusal } from '@/patients/model/edit-permissions.ts';
import { AnimalFormDialog } from '@/patients/widgets/animal-form/animal-form-dialog.tsx';
import { AnimalIdentityChip } from '@/patients/widgets/animal-identity/animal-identity-chip.tsx';
import { ClientCreateDialog } from '@/patients/widgets/client-create/client-create-dialog.tsx';
import { ClientSelect } from '@/patients/widgets/client-select.tsx';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import { Button, ConfirmDialog, joinClassNames, runAfterTwoFrames, Section, showToast } from '@/ui/index.ts';
import type { OpenEncounter } from './open-encounter.ts';
import { scrollToSection } from './sections.ts';
import { SelectAnimalsDialog } from './select-animals-dialog.tsx';

/**
 * One shared array, so that a list not yet loaded keeps the same reference from render to render.
 */
const NONE: readonly never[] = [];

/** Who pays, and which of their animals are seen. Both can be registered on the way. */
export function ClientSection({ open }: { open: OpenEncounter }) {
  const { form, isClosed } = open;
  const { clientId, clientName, animalIds, animalNames } = form.form;
  const { records } = useLiveRecords(CLIENTS);
  const clients = records ?? NONE;
  // Stays undefined until the records arrive, whereas `clients` is already an empty list by then.
  const offered = useMemo(() => records && sortClientsForSelection(records), [records]);
  const allAnimals = useLiveRecords(ANIMALS).records ?? NONE;
  const { permissions } = useCurrentUser();
  const confirmation = useConfirmation();
  const [dialog, setDialog] = useState<'animals' | 'new-animal' | 'new-client' | null>(null);
  // Ticks not yet confirmed: to register one more animal on the way must not undo them.
  const [ticked, setTicked] = useState<readonly string[] | null>(null);
  // Ids registered since the picker was opened, handed to `buildAnimalSelection` with the
  // selection; closing empties them.
  const [registered, setRegistered] = useState<readonly string[]>([]);
  const close = () => {
    setDialog(null);
    setTicked(null);
    setRegistered([]);
  };
  const active = activeAnimalsOfClient(allAnimals, clientId);
  // One that died or was sold since it was chosen could not be taken out again.
  const others = open.animals.filter((animal) => !active.includes(animal));

  function choose(client: Client, chosen: () => void) {
    // Choosing the same client again must not empty the animals.
    if (client.id === clientId) return;
    const change = () => {
      // The animals belong to the former client, so their ids and names go in the same update that
      // brings the new one.
      form.update({
        clientId: client.id,
        clientName: clientDisplayName(client),
        animalIds: [],
        animalNames: [],
      });
      // Runs only once the change is made; while the question is open, or if it is declined,
      // nothing follows.
      chosen();
    };
    if (hasRecordedSigns(form.form)) confirmation.ask(CHANGE_CLIENT, change);
    else change();
  }

  function chooseById(id: string) {
    const client = clients.find((known) => known.id === id);
    // Looked up by the new id, since `active` still holds the former client's animals in this
    // render.
    const hasAnimals = activeAnimalsOfClient(allAnimals, id).length > 0;
    if (client) choose(client, () => hasAnimals && setDialog('animals'));
  }

  // The list of animals can be passed in because one just saved may not be among the live records
  // yet.
  function select(ids: readonly string[], animals = allAnimals) {
    form.update((current) => buildAnimalSelection(current, animals, ids, registered));
  }

  function register(next: 'new-animal' | 'new-client') {
    const refusal = next === 'new-client' ? findClientRefusal(permissions) : findAnimalRefusal(permissions);
    // A refusal leaves the dialog as it is, so somebody who may not register animals stays in the
    // picker with the ticks intact.
    if (refusal) showRefusal(refusal);
    else setDialog(next);
  }

  function handleAnimalSaved(animal: Animal) {
    // An animal saved as inactive or for another client is not selected; the picker just opens
    // again.
    if (animal.status === 'ativo' && animal.clientId === clientId) {
      // Goes into the form at once, so the new animal stays selected even if the picker is then
      // closed without confirming.
      if (!animalIds.includes(animal.id)) select([...animalIds, animal.id], [...allAnimals, animal]);
      // With a in the form and a, b ticked, saving c gives a, c in the form and a, b, c ticked; b
      // still waits for confirmation. Without pending ticks null is kept, and the picker reads the
      // form's ids.
      setTicked((ids) => ids && [...ids, animal.id]);
      setRegistered((ids) => [...ids, animal.id]);
      showToast('Animal cadastrado e selecionado no atendimento.', 'success');
    }
    setDialog('animals');
  }

  return (
    <Section title="Cliente / Proprietário">
      <div className={joinClassNames('encounter-client', clientId && 'has-client')}>
        <div className="erp-beside">
          <ClientSelect
            aria-label="Cliente / Proprietário"
            required
            readOnly={isClosed}
            // A new visit begins with it.
            autoFocus={!clientName && !isClosed}
            placeholder="Pesquisar cliente pelo nome, documento ou cidade"
            clients={offered}
            value={clientId}
            chosenName={clientName}
            onChange={chooseById}
          />
          {!isClosed && (
            <Button tone="ghost" onClick={() => register('new-client')}>
              Novo cliente
            </Button>
          )}
        </div>
        {clientId && (
          <div className="encounter-tags">
            {!isClosed && (
              <Button onClick={() => setDialog('animals')}>
                {animalIds.length > 0 ? 'Editar animais' : 'Adicionar animais'}
              </Button>
            )}
            {buildAnimalIdentities({ animalIds, animalNames, animals: open.animals, clientName }).map(
              (animal) => (
                <AnimalIdentityChip key={animal.animalId} animal={animal} />
              ),
            )}
          </div>
        )}
      </div>
      {dialog === 'animals' && (
        <SelectAnimalsDialog
          clientName={clientName}
          animals={[...active, ...others]}
          selectedIds={ticked ?? animalIds}
          onConfirm={(ids) => {
            select(ids);
            close();
            // Waits two frames so that the closed dialog and the new selection can be drawn before
            // the page scrolls.
            runAfterTwoFrames(() => scrollToSection('enc-sinais-vitais'));
          }}
          onRegister={(ids) => {
            // The picker is unmounted when the next dialog replaces it, so its ticks have to be
            // stored here first.
            setTicked(ids);
            register('new-animal');
          }}
          onClose={close}
        />
      )}
      {dialog === 'new-animal' && (
        <AnimalFormDialog
          title="Cadastrar novo animal"
          prefill={{ clientId }}
          animals={allAnimals}
          clients={clients}
          onSaved={handleAnimalSaved}
          onClose={() => setDialog('animals')}
        />
      )}
      {dialog === 'new-client' && (
        <ClientCreateDialog
          clients={clients}
          onSaved={(client) => {
            close();
            // Passes the saved client itself, since `chooseById` would find it only once the live
            // records hold it.
            choose(client, () => showToast('Cliente cadastrado e selecionado.', 'success'));
          }}
          onClose={close}
        />
      )}
      <ConfirmDialog {...confirmation.dialog} />
    </Section>
  );
}

/**
 * Asked only if signs were recorded; otherwise the client changes without a question.
 */
const CHANGE_CLIENT = {
  title: 'Trocar o cliente?',
  description: 'Os animais deste atendimento saem dele, e com eles os sinais vitais já registrados.',
  confirmLabel: 'Trocar cliente',
  cancelLabel: 'Voltar',
};
