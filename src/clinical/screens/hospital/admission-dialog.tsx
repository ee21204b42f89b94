import { useState } from 'react';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { placeIn } from '@/clinical/model/admission-form.ts';
import { TRIAGE_LEVEL_LABELS } from '@/clinical/model/hospitalization-record.ts';
import { usersRepository } from '@/container/index.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { findsWords } from '@/lib/search-text.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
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

export function AdmissionDialog({ screen, typed }: { screen: HospitalState; typed?: unknown }) {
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
      {form.form.animalId ? <ChosenPatient form={form} /> : <PatientSearch form={form} />}
      <AdmissionFields screen={screen} form={form} />
      <ConfirmDialog {...form.confirmation.dialog} />
    </Modal>
  );
}

function ChosenPatient({ form }: { form: AdmissionFormState }) {
  const { animalName, clientName, encounterId, encounterNumber } = form.form;
  return (
    <section className="admission-patient">
      <p>
        <b>{animalName}</b>
        <span>{clientName || 'Não informado'}</span>
        <Button size="sm" onClick={() => form.selectAnimal(null)}>
          Trocar animal
        </Button>
      </p>
      {encounterId ? (
        <p>
          <span>
            Atendimento vinculado: <b>{encounterNumber || encounterId}</b>
          </span>
          <Button size="sm" onClick={() => form.link(null)}>
            Desvincular
          </Button>
        </p>
      ) : (
        <LinkableEncounters form={form} />
      )}
    </section>
  );
}

function LinkableEncounters({ form }: { form: AdmissionFormState }) {
  const encounters = useLinkableEncounters(form.form.animalId);
  if (!encounters) return null;
  if (encounters.length === 0) {
    return <InlineEmptyState>Nenhum atendimento deste animal disponível para vincular.</InlineEmptyState>;
  }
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

const MAX_RESULTS = 8;

function PatientSearch({ form }: { form: AdmissionFormState }) {
  const { records: animals } = useLiveRecords(ANIMALS);
  const [search, setSearch] = useState('');
  const isBlank = search.trim() === '';
  const found = isBlank ? [] : findAnimals(animals ?? [], search);
  return (
    <section className="admission-patient">
      <TextField
        label="Buscar animal"
        required
        autoFocus
        autoComplete="off"
        placeholder="Nome, microchip, espécie ou proprietário"
        error={form.errors.animalId}
        value={search}
        onChange={setSearch}
      />
      {isBlank && (
        <InlineEmptyState>
          Digite para buscar o animal no cadastro de Animais — o proprietário é preenchido automaticamente.
        </InlineEmptyState>
      )}
      {!isBlank && found.length === 0 && (
        <InlineEmptyState>Nenhum animal ativo encontrado para “{search}”.</InlineEmptyState>
      )}
      <ul>
        {found.map((animal) => (
          <li key={animal.id}>
            <b>{animal.name}</b>
            <span>
              {animal.species || 'Espécie não informada'} ·{' '}
              {animal.clientName || 'Proprietário não informado'}
            </span>
            <Button
              size="sm"
              aria-label={`Selecionar ${animal.name} de ${animal.clientName}`}
              onClick={() => form.selectAnimal(animal)}
            >
              Selecionar
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}

function findAnimals(animals: readonly Animal[], search: string): Animal[] {
  const isFound = findsWords(search);
  return animals
    .filter(({ status, normalizedSearch }) => status === 'ativo' && isFound(normalizedSearch))
    .slice(0, MAX_RESULTS);
}

const listUsers = () => usersRepository.list();

function AdmissionFields({ screen, form }: { screen: HospitalState; form: AdmissionFormState }) {
  const { wards, beds } = screen.places;
  const { wardId } = form.form;
  const users = useLiveQuery(listUsers).result ?? [];
  const vets = new Map(
    users
      .filter(({ isActive, crmv }) => isActive && isNonBlankText(crmv))
      .map(({ fullName, crmv }) => [fullName, `${fullName} — ${crmv}`]),
  );
  return (
    <FormGrid>
      <SuggestingInput
        {...form.field('responsibleVet')}
        className="c6"
        label="Veterinário responsável"
        required
        suggestions={[...vets.keys()]}
        describe={(name) => vets.get(name)}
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
        onChange={(chosen) => form.update(placeIn(screen.places, chosen))}
      />
      <OptionSelect
        {...form.field('bedId')}
        className="c6"
        label="Baia/leito"
        required
        placeholder="Selecione"
        options={beds.filter((bed) => bed.wardId === wardId).map(({ id, label }) => ({ value: id, label }))}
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
