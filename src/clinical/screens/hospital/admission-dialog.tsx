/*
 * Renders the modal in which an animal is admitted: the patient, the encounter the stay is tied
 * to, and the ward, bed and clinical fields. One form state from useAdmissionForm is handed down
 * to the sections, so picking an animal, linking an encounter and choosing a ward write into the
 * same values, which the footer button submits through form.admit. Below the animal stands the
 * linked encounter if there is one, otherwise the encounters that could be linked once an animal
 * is chosen. Animals and users come from live reads, whose result may still be absent while the
 * dialog is already on screen.
 */
import { useMemo } from 'react';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { placeIn } from '@/clinical/model/admission-form.ts';
import { isBedOccupied } from '@/clinical/model/hospitalization.ts';
import { TRIAGE_LEVEL_LABELS } from '@/clinical/model/hospitalization-record.ts';
import { usersRepository } from '@/container/index.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { AnimalSelect } from '@/patients/widgets/animal-select.tsx';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import {
  ActionBar,
  Button,
  ConfirmDialog,
  DateField,
  FormErrorSummary,
  FormGrid,
  InlineEmptyState,
  Modal,
} from '@/ui/index.ts';
import { type AdmissionFormState, useAdmissionForm, useLinkableEncounters } from './use-admission-form.ts';
import type { HospitalState } from './use-hospital-state.ts';

/**
 * The modal has no open flag of its own: it is open as long as the caller mounts it, and both ways
 * of closing go through form.close. A click outside is ignored, so a slip of the mouse can't throw
 * away a half-filled admission.
 */
export function AdmissionDialog({ screen, typed }: { screen: HospitalState; typed?: unknown }) {
  // What was typed earlier is passed on unread, as unknown; only the hook gives it a shape.
  const form = useAdmissionForm(screen, typed);
  return (
    <Modal
      open
      size="lg"
      title="Nova internação"
      description="Admissão que funciona mesmo sem internet, com validação de duplicidade ativa por animal."
      closeOnOutsideClick={false}
      onClose={form.close}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={form.saving} onClick={form.close}>
            Cancelar
          </Button>
          <Button tone="primary" loading={form.saving} disabled={!screen.canEdit} onClick={form.admit}>
            Admitir
          </Button>
        </ActionBar>
      }
    >
      <FormErrorSummary errors={form.errors} />
      <Patient form={form} />
      <AdmissionFields screen={screen} form={form} />
      <ConfirmDialog {...form.confirmation.dialog} />
    </Modal>
  );
}

function Patient({ form }: { form: AdmissionFormState }) {
  const { records: animals } = useLiveRecords(ANIMALS);
  // While the animals are still being read this stays undefined instead of becoming an empty list,
  // so the select can tell the two apart. The memo keeps the same array until the records change.
  const active = useMemo(() => animals?.filter(({ status }) => status === 'ativo'), [animals]);
  // The names are held in the form beside the ids. The chosen animal can therefore be named even
  // when it is missing from the active list, and a linked encounter without a number is shown by
  // its id.
  const { animalId, animalName, encounterId, encounterNumber } = form.form;
  // The onChange after the spread replaces the one from form.field: selectAnimal wants the whole
  // record, not the id. An id that isn't among the active animals, or a cleared choice, gives
  // null.
  return (
    <section className="admission-patient">
      <AnimalSelect
        {...form.field('animalId')}
        label="Animal"
        required
        placeholder="Nome, microchip, espécie ou proprietário"
        animals={active}
        chosenName={animalName}
        onChange={(chosen) => form.selectAnimal(active?.find(({ id }) => id === chosen) ?? null)}
      />
      {encounterId && (
        <p>
          <span>
            Atendimento vinculado: <b>{encounterNumber || encounterId}</b>
          </span>
          <Button size="sm" onClick={() => form.link(null)}>
            Desvincular
          </Button>
        </p>
      )}
      {animalId && !encounterId && <LinkableEncounters form={form} />}
    </section>
  );
}

function LinkableEncounters({ form }: { form: AdmissionFormState }) {
  // Patient mounts this only with an animal chosen and no encounter linked, so linking one makes
  // the list vanish and unlinking brings it back.
  const encounters = useLinkableEncounters(form.form.animalId);
  // No answer yet: showing the empty message now would claim that there is nothing to link before
  // that is known.
  if (!encounters) return null;
  if (encounters.length === 0) {
    return <InlineEmptyState>Nenhum atendimento deste animal disponível para vincular.</InlineEmptyState>;
  }
  // Each visible button says the same word, so its aria-label adds the encounter number to tell
  // them apart.
  return (
    <>
      <span className="erp-field__label">Vincular atendimento (opcional)</span>
      <ul>
        {encounters.map((encounter) => (
          <li key={encounter.id}>
            <b>{encounter.encounterNumber}</b>
            <span>{formatDateTimeBR(encounter.encounterDate)}</span>
            <Button
              size="sm"
              aria-label={`Vincular ${encounter.encounterNumber}`}
              onClick={() => form.link(encounter)}
            >
              Vincular
            </Button>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Kept outside the component so that useLiveQuery gets the same function at each render; an arrow
 * written inline would be a new one every time.
 */
const listUsers = () => usersRepository.list();

function AdmissionFields({ screen, form }: { screen: HospitalState; form: AdmissionFormState }) {
  const { wards, beds } = screen.places;
  // Decides which beds are offered below: only those whose wardId equals it.
  const { wardId } = form.form;
  const users = useLiveQuery(listUsers).result ?? [];
  // The value is the full name, not a user id, so the form stores the vet as text; the crmv is
  // only shown beside it. An inactive user is left out, and so is one whose crmv is blank, such as
  // "  ".
  const vets = users
    .filter(({ isActive, crmv }) => isActive && isNonBlankText(crmv))
    .map(({ fullName, crmv }) => ({ value: fullName, name: fullName, detail: crmv }));
  // A change of ward doesn't go through the field's own handler: placeIn works out the new
  // placement from the places and the current stays, and the result is applied in one update. An
  // occupied bed stays in the list with a mark, so "B2" reads "B2 (ocupada)".
  return (
    <FormGrid>
      <SuggestingInput
        {...form.field('responsibleVet')}
        className="c6"
        label="Veterinário responsável"
        required
        suggestions={vets}
      />
      <CodeSelect
        {...form.field('triageLevel')}
        className="c6"
        label="Prioridade"
        labels={TRIAGE_LEVEL_LABELS}
      />
      <OptionSelect
        {...form.field('wardId')}
        className="c6"
        label="Setor"
        required
        options={wards.map(({ id, name }) => ({ value: id, label: name }))}
        onChange={(chosen) => form.update(placeIn(screen.places, screen.stays, chosen))}
      />
      <OptionSelect
        {...form.field('bedId')}
        className="c6"
        label="Baia/leito"
        required
        placeholder="Selecione"
        options={beds
          .filter((bed) => bed.wardId === wardId)
          .map(({ id, label }) => ({
            value: id,
            label: isBedOccupied(id, screen.stays) ? `${label} (ocupada)` : label,
          }))}
      />
      <DateField {...form.field('admittedAt')} className="c6" label="Admitido em" withTime required />
      <DateField {...form.field('expectedDischargeAt')} className="c6" label="Previsão de alta" withTime />
      <TextField {...form.field('admissionReason')} label="Motivo da internação" required rows={3} />
      <TextField {...form.field('suspectedDiagnosis')} label="Hipótese/diagnóstico inicial" rows={3} />
      <CheckboxField {...form.field('isolationRequired')} className="c12">
        Requer isolamento ou manejo separado
      </CheckboxField>
    </FormGrid>
  );
}
