/*
 * Registers a vaccination or edits one, in a dialog of two steps. Both steps write into the one
 * form held by the dialog, so switching between them loses nothing, and the save sends the whole
 * form along with its changes. Only after a successful save does the caller get the stored record.
 * The lists of animals and vaccine names are read live in the first step.
 */
import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveRecords } from '@/app/live-records.ts';
import { type RecordForm, textsIn, useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import {
  createEmptyVaccineForm,
  isGivenInVisit,
  SUGGESTED_VACCINE_NAMES,
  VACCINE_ROUTES,
  type VaccineForm,
  vaccineFormFromRecord,
} from '@/clinical/model/vaccine.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { VACCINATION_PARTS } from '@/clinical/model/vaccine-record.ts';
import { VACCINES } from '@/clinical/widgets/live-vaccines.ts';
import { vacinasUseCases } from '@/container/clinical.ts';
import { veterinarianName } from '@/identity/model/veterinarian.ts';
import { AnimalSelect } from '@/patients/widgets/animal-select.tsx';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import { DateField, FormGrid, Select, showToast } from '@/ui/index.ts';
import { useEncounterNumber } from './use-vaccines-state.ts';

type Step = 'application' | 'details';

const STEPS: readonly FormStep<Step, keyof VaccineForm>[] = [
  { value: 'application', label: '1. Aplicação' },
  { value: 'details', label: '2. Complementos', fields: ['notes'] },
];

interface VaccineDialogProps {
  /** The record to edit, as it stands when the form opens. */
  record?: VaccineRecord | undefined;
  /**
   * Text left from an earlier, unfinished form, which is passed on to the form as it is created.
   */
  typed?: unknown;
  /**
   * Gets the record that the save returned, not the form's values.
   */
  onSaved: (record: VaccineRecord) => void;
  onClose: () => void;
}

export function VaccineDialog({ record, typed, onSaved, onClose }: VaccineDialogProps) {
  const { user } = useCurrentUser();
  const [step, setStep] = useState<Step>('application');
  // The name must stay the one under which useVaccinesState looks for a form left behind, or
  // half-typed text would not find its way back. Without a record the id is undefined, here and in
  // the save, which stands for a new one.
  const form = useRecordForm({
    name: 'vaccine',
    id: record?.id,
    shared: textsIn(VACCINES, record?.id, vaccineFormFromRecord, VACCINATION_PARTS),
    // A new form starts with the signed-in user's name as the responsible one; an edited record
    // keeps the name it has.
    createForm: () =>
      record
        ? vaccineFormFromRecord(record)
        : { ...createEmptyVaccineForm(), responsibleName: veterinarianName(user) },
    typed,
  });

  async function save() {
    // The whole form and the changes both go to the use case, so it can tell what was edited from
    // what was merely loaded.
    const saved = await form.save(
      (changes) =>
        vacinasUseCases.saveVaccineRecord.execute({
          id: record?.id,
          form: form.form,
          changes,
          currentUser: user,
        }),
      'Erro ao salvar. Tente novamente.',
    );
    // A save that did not succeed ends here: without the success message and without onSaved, the
    // dialog is left as it stands, with what was typed.
    if (!saved) return;
    showToast(record ? 'Registro atualizado.' : 'Vacina registrada com sucesso.', 'success');
    onSaved(saved.record);
  }

  return (
    <StepDialog
      size="lg"
      title={record ? 'Editar registro vacinal' : 'Registrar vacina'}
      description={
        record
          ? 'Atualize os dados do registro vacinal selecionado.'
          : 'Cadastre uma aplicação avulsa ou vinculada a atendimento.'
      }
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel={record ? 'Salvar alterações' : 'Registrar vacina'}
      savingLabel="Salvando..."
      onSave={save}
      onClose={onClose}
    >
      {step === 'application' ? <ApplicationStep form={form} /> : <DetailsStep form={form} />}
    </StepDialog>
  );
}

/**
 * Choosing an animal writes its id and its name together, so the two stay in step; if the id is
 * not among the active ones, the name becomes empty. Suggested vaccine names come first, then
 * those already given. The set drops only exact repeats: "Abc" and "abc" would both be offered.
 */
function ApplicationStep({ form }: { form: RecordForm<VaccineForm> }) {
  const { records: animals } = useLiveRecords(ANIMALS);
  const { records: given } = useLiveRecords(VACCINES);
  // Under the name of the dose before, a booster is known as given.
  const names = useMemo(
    () => [...new Set([...SUGGESTED_VACCINE_NAMES, ...(given ?? []).map(({ vaccineName }) => vaccineName)])],
    [given],
  );
  // Only active animals can be chosen. A record may belong to one that is no longer active and so
  // is not in this list, and its name is passed separately as chosenName. Until the animals are
  // read this is undefined, not an empty list.
  const active = useMemo(() => animals?.filter(({ status }) => status === 'ativo'), [animals]);
  // The select has no read-only state and reports an event instead of a value. These two are
  // therefore taken out of the field's props and translated: readOnly becomes disabled, and
  // onChange gets the target's value.
  const { readOnly, onChange, ...route } = form.field('route');
  return (
    <FormGrid>
      <AnimalSelect
        {...form.field('animalId')}
        label="Animal"
        required
        placeholder="Selecione"
        animals={active}
        chosenName={form.form.animalName}
        onChange={(animalId) =>
          form.update({ animalId, animalName: active?.find(({ id }) => id === animalId)?.name ?? '' })
        }
      />
      <SuggestingInput
        {...form.field('vaccineName')}
        label="Vacina"
        required
        placeholder="Nome da vacina"
        suggestions={names}
      />
      <DateField {...form.field('appliedAt')} className="c6" label="Data de aplicação" required />
      <DateField {...form.field('nextBoosterAt')} className="c6" label="Próximo reforço" />
      <TextField
        {...form.field('doseMl')}
        className="c6"
        label="Dose (mL)"
        placeholder="Ex.: 2"
        inputMode="decimal"
      />
      <Select
        {...route}
        className="c6"
        label="Via de administração"
        placeholder="Selecione"
        disabled={readOnly}
        options={VACCINE_ROUTES.map((value) => ({ value, label: value }))}
        onChange={({ target }) => onChange(target.value)}
      />
    </FormGrid>
  );
}

/**
 * For a vaccine given in a visit, the visit's number and readOnly are spread after the field's own
 * props and so override them. Only the display changes: the form still holds the visit's id, and
 * that is what a save sends.
 */
function DetailsStep({ form }: { form: RecordForm<VaccineForm> }) {
  const { id, encounterId } = form.form;
  // Called for a standalone record too, although its field shows the typed text: a hook may not
  // depend on a condition. An empty id causes no read.
  const encounterNumber = useEncounterNumber(encounterId);
  return (
    <FormGrid>
      <TextField
        {...form.field('encounterId')}
        // Typed over, its visit would no longer know it: the next save would write it anew, without its lot.
        {...(isGivenInVisit(id) && { value: encounterNumber, readOnly: true })}
        className="c6"
        label="Atendimento de origem"
        placeholder="Opcional — referência do atendimento"
      />
      <TextField
        {...form.field('manufacturer')}
        className="c6"
        label="Fabricante"
        placeholder="Laboratório / fabricante"
      />
      <TextField
        {...form.field('batchNumber')}
        // Beside the mistyped one, the certificate would name a lot that no maker ever had.
        isReplaced
        className="c6"
        label="Lote"
        placeholder="Número do lote"
        autoCapitalize="characters"
      />
      <TextField
        {...form.proposed('responsibleName')}
        className="c6"
        label="Responsável técnico"
        placeholder="Veterinário responsável"
      />
      <TextField
        {...form.field('notes')}
        label="Observações"
        rows={4}
        placeholder="Observações clínicas relevantes"
      />
    </FormGrid>
  );
}
