/*
 * Shows the form that books or edits an appointment, in two steps. `useAppointmentForm` holds the
 * values, the current step and the saving; the components here only lay out fields, which get
 * their wiring from `form.field(name)`. Both steps work on that one form object, so going back and
 * forth loses nothing although the step that is left gets unmounted. A save that does not succeed
 * leads back to the first step.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { TimeField } from '@/app/fields/time-field.tsx';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import { titleFromTypeAndAnimals } from '@/clinical/model/agenda.ts';
import { AGENDA_DURATION_LABELS } from '@/clinical/model/agenda-view.ts';
import { AGENDA_STATUS_LABELS, AGENDA_TYPE_LABELS } from '@/clinical/model/appointment.ts';
import { ClientSelect } from '@/patients/widgets/client-select.tsx';
import { CheckboxCard, DateField, FormGrid, InlineEmptyState } from '@/ui/index.ts';
import {
  type AppointmentFormInput,
  type AppointmentFormState,
  type AppointmentStep,
  useAppointmentForm,
} from './use-appointment-form.ts';

/**
 * The values are what `form.step` holds and what decides below which step is drawn. A further step
 * needs an entry in `AppointmentStep` and a branch in the dialog as well.
 */
const STEPS: readonly FormStep<AppointmentStep>[] = [
  { value: 'agenda', label: '1. Agenda' },
  { value: 'details', label: '2. Detalhes' },
];

/**
 * Whether an `appointment` came in decides between editing and booking, here for the wording and
 * in the hook for what is loaded and saved. `input` goes to the hook whole, so text typed earlier
 * reaches the form without being handled here.
 */
export function AppointmentDialog(input: AppointmentFormInput) {
  const form = useAppointmentForm(input);
  return (
    <StepDialog
      size="lg"
      title={input.appointment ? 'Editar agendamento' : 'Novo agendamento'}
      description="Cadastro rápido, sem regra de negócio na interface."
      steps={STEPS}
      step={form.step}
      onStep={form.setStep}
      form={form}
      saveLabel={input.appointment ? 'Salvar alterações' : 'Salvar agendamento'}
      savingLabel="Salvando..."
      onSave={form.save}
      onClose={input.onClose}
    >
      {form.step === 'agenda' ? <AgendaStep form={form} /> : <DetailsStep form={form} />}
    </StepDialog>
  );
}

/**
 * The client's `onChange` stands after the spread of `field('clientId')` so that `selectClient` is
 * the one used: a change of client must also change the stored name and the linked animals. Put
 * before the spread, it could be overwritten by the plain handler.
 */
function AgendaStep({ form }: { form: AppointmentFormState }) {
  // Added to the offered durations, so that an appointment with an unusual length keeps it when
  // edited: 50 gives a choice '50 min' even if the standard list has none. If the list does have
  // that length, its own label wins, because it is spread last.
  const { durationMinutes } = form.form;
  return (
    <FormGrid>
      <TextField
        {...form.field('title')}
        // Made of type and animals, nobody has written it.
        isReplaced={form.form.title === titleFromTypeAndAnimals(form.opened)}
        className="c6"
        label="Título"
        placeholder="Ex.: Retorno clínico no haras"
      />
      <CodeSelect {...form.field('type')} className="c6" label="Tipo" labels={AGENDA_TYPE_LABELS} />
      <CodeSelect {...form.field('status')} className="c6" label="Status" labels={AGENDA_STATUS_LABELS} />
      <ClientSelect
        {...form.field('clientId')}
        className="c6"
        label="Cliente"
        required
        placeholder="Selecione"
        clients={form.clients}
        onChange={form.selectClient}
      />
      <DateField {...form.field('startDate')} className="c4" label="Data" required />
      <TimeField {...form.field('startTime')} className="c4" label="Horário" required />
      <CodeSelect
        {...form.field('durationMinutes')}
        className="c4"
        label="Duração"
        labels={{ [durationMinutes]: `${durationMinutes} min`, ...AGENDA_DURATION_LABELS }}
      />
    </FormGrid>
  );
}

/**
 * The animals on offer depend on the client chosen in the first step, and the empty message says
 * which is the case: no client yet, or a client with no animals to offer. The boxes are locked
 * while saving, so the links cannot change under a save that is already running.
 */
function DetailsStep({ form }: { form: AppointmentFormState }) {
  return (
    <FormGrid>
      <TextField
        {...form.field('location')}
        className="c6"
        label="Local"
        placeholder="Clínica, haras ou local livre"
      />
      <TextField
        {...form.field('responsibleName')}
        className="c6"
        label="Responsável"
        placeholder="Veterinário responsável"
      />
      <fieldset className="agenda-animals">
        <legend className="erp-field__label">Animais vinculados</legend>
        {form.animals.map((animal) => (
          <CheckboxCard
            key={animal.id}
            checked={form.isLinked(animal)}
            disabled={form.saving}
            onChange={() => form.toggleAnimal(animal)}
          >
            {animal.name}
          </CheckboxCard>
        ))}
        {form.animals.length === 0 && (
          <InlineEmptyState>
            {form.form.clientId
              ? 'Nenhum animal ativo encontrado para o cliente selecionado.'
              : 'Selecione o cliente para listar os animais ativos.'}
          </InlineEmptyState>
        )}
      </fieldset>
      <TextField
        {...form.field('notes')}
        label="Observações"
        rows={5}
        placeholder="Observações logísticas ou clínicas do compromisso"
      />
    </FormGrid>
  );
}
