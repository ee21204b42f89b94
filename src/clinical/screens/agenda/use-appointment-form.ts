/*
 * Holds an appointment while it is being typed, on top of the general `useRecordForm`. It adds the
 * current step, the clients and animals on offer, and the rules that tie animals to a client.
 * Choosing a client replaces name and animals in one update, and saving passes the whole edited
 * form to the use case. A successful save reports and closes; otherwise the dialog stays open.
 */
import { useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { useRecordForm } from '@/app/record-form.ts';
import {
  type AppointmentForm,
  appointmentToForm,
  createEmptyAppointmentForm,
  toggleAnimal,
} from '@/clinical/model/agenda.ts';
import type { AgendaAppointment } from '@/clinical/model/appointment.ts';
import { agendaUseCases } from '@/container/clinical.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { clientDisplayName } from '@/patients/model/client.ts';
import { isOwnedBy } from '@/patients/model/owner-shares.ts';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import { showToast } from '@/ui/index.ts';

export type AppointmentStep = 'agenda' | 'details';

export interface AppointmentFormInput {
  /** The appointment to edit, as it stands when the form opens. */
  appointment?: AgendaAppointment | undefined;
  /**
   * Handed on to `useRecordForm` as it is; nothing here reads it or relies on its shape.
   */
  typed?: unknown;
  onClose: () => void;
}

/**
 * The same empty list on each render while records are loading. A fresh one would count as a
 * change and make the memo for the clients run each time.
 */
const NONE: readonly never[] = [];

/** An appointment that is being typed. */
export function useAppointmentForm({ appointment, typed, onClose }: AppointmentFormInput) {
  const [step, setStep] = useState<AppointmentStep>('agenda');
  const clients = useLiveRecords(CLIENTS).records ?? NONE;
  const animals = useLiveRecords(ANIMALS).records ?? NONE;
  const form = useRecordForm({
    name: 'appointment',
    id: appointment?.id,
    createForm: () => (appointment ? appointmentToForm(appointment) : createEmptyAppointmentForm()),
    typed,
  });
  const { clientId, animalIds } = form.form;
  // Chosen again after a slip, a client still comes with the horses that were ticked for him.
  const [animalsOf] = useState(() => new Map([[form.opened.clientId, pickAnimals(form.opened)]]));
  // Linked animals stay on offer even when they are no longer active or belong to someone else;
  // otherwise they could not be seen or unticked. Others must be active and owned by the chosen
  // client.
  const isLinked = ({ id }: Animal) => animalIds.includes(id);

  return {
    ...form,
    step,
    setStep,
    /** Also the one that is chosen, whatever became of it since. */
    clients: useMemo(
      () => clients.filter(({ id, status }) => status === 'ativo' || id === clientId),
      [clients, clientId],
    ),
    animals: clientId
      ? animals.filter(
          (animal) => isLinked(animal) || (animal.status === 'ativo' && isOwnedBy(animal, clientId)),
        )
      : NONE,
    isLinked,
    selectClient(id: string) {
      const client = clients.find((each) => each.id === id);
      // Must come before the update, which overwrites the animals. Going from client A with two
      // horses to B stores A's two and starts B with none; going back to A stores B's and brings
      // the two back. Choosing the same client again stores and returns the same animals, so
      // nothing is lost.
      animalsOf.set(clientId, pickAnimals(form.form));
      form.update({
        clientId: id,
        clientName: client ? clientDisplayName(client) : '',
        ...(animalsOf.get(id) ?? { animalIds: [], animalNames: [] }),
      });
    },
    // Works on the current form instead of the one from the last render, so ticks in quick
    // succession build on each other. The inner call is the imported function, not this property.
    toggleAnimal: (animal: Animal) => form.update((current) => toggleAnimal(current, animal)),
    async save() {
      // Sends the whole edited form and ignores the list of changes. For a new appointment the id
      // is undefined.
      const saved = await form.save(
        (_changes, edited) => agendaUseCases.saveAppointment.execute({ id: appointment?.id, ...edited }),
        'Não foi possível salvar o agendamento. Tente novamente.',
      );
      // All that can be wrong is typed in the first step.
      if (!saved) return setStep('agenda');
      showToast(appointment ? 'Agendamento atualizado.' : 'Agendamento criado.', 'success');
      onClose();
    },
  };
}

/**
 * Ids and names are taken together because they describe the same animals; restoring one without
 * the other would leave the form naming horses that are not linked.
 */
function pickAnimals({ animalIds, animalNames }: AppointmentForm) {
  return { animalIds, animalNames };
}

export type AppointmentFormState = ReturnType<typeof useAppointmentForm>;
