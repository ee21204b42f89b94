/*
 * Describes the entry for a foaling: the birth itself in the first step, the foal and the time
 * after birth in the second. EntryForm runs the steps and saves through withFoaling. Unlike
 * covers, exams and protocols, a ficha holds a single parto and no list, so there is nothing to
 * search by id.
 */
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import {
  createFoalingForm,
  FOALING_NUMBERS,
  type FoalingForm,
  withFoaling,
} from '@/clinical/model/reproduction-forms.ts';
import { DateField } from '@/ui/index.ts';
import { EntryForm, type EntryProps } from './entry-form.tsx';

/**
 * readForm takes the parto straight from the ficha and does not ask for entry.corrected. Whether
 * the dialog is headed "Registrar Parto" or "Corrigir Parto" depends on the id in the resulting
 * form: an empty one gives the first title. The notes are kept in intercorrencias, the field
 * EntryForm treats as free text.
 */
export function FoalingDialog(entry: EntryProps) {
  return (
    <EntryForm
      {...entry}
      name="reproduction-foaling"
      title="Registrar Parto"
      correction="Corrigir Parto"
      steps={['1. Parto', '2. Potro e pós-parto']}
      secondFields={['pesoNascimento']}
      notes="intercorrencias"
      readForm={({ parto }) => createFoalingForm(parto)}
      numbers={FOALING_NUMBERS}
      record={withFoaling}
      first={(form) => <FoalingFields form={form} />}
      second={(form) => <FoalFields form={form} />}
    />
  );
}

/**
 * Codes as the form keeps them, with the words shown for each. There is no empty choice, unlike in
 * the cover types.
 */
const FOALING_TYPES: Readonly<Record<string, string>> = {
  eutocico: 'Eutócico (normal)',
  distocico: 'Distócico (auxílio)',
  cesariana: 'Cesariana',
  prematuro: 'Prematuro',
  postmaturo: 'Pós-maturo',
};

const FOAL_SEXES: Readonly<Record<string, string>> = { macho: 'Macho', femea: 'Fêmea' };

/**
 * The two codes for a foal that died are split at 24 hours after birth; a stillborn one has its
 * own.
 */
const FOAL_STATUSES: Readonly<Record<string, string>> = {
  vivo: 'Vivo e ativo',
  natimorto: 'Natimorto',
  morto_ate_24h: 'Morto até 24h',
  morto_apos_24h: 'Morto após 24h',
};

/**
 * withTime lets the hour be entered as well as the day, which the other entries' dates do not ask
 * for.
 */
function FoalingFields({ form }: { form: RecordForm<FoalingForm> }) {
  return (
    <>
      <DateField {...form.field('dataHoraParto')} className="c6" label="Data/Hora do parto" withTime />
      <CodeSelect {...form.field('tipoParto')} className="c6" label="Tipo de parto" labels={FOALING_TYPES} />
    </>
  );
}

/**
 * Birth weight is the one field here named in secondFields, and FOALING_NUMBERS is what EntryForm
 * checks typed numbers against before recording. The rest are names, choices, ticks and free text.
 */
function FoalFields({ form }: { form: RecordForm<FoalingForm> }) {
  return (
    <>
      <TextField {...form.field('potroNome')} className="c6" label="Nome do potro" />
      <CodeSelect {...form.field('potroSexo')} className="c6" label="Sexo do potro" labels={FOAL_SEXES} />
      <TextField
        {...form.field('pesoNascimento')}
        className="c6"
        label="Peso ao nascer (kg)"
        inputMode="decimal"
      />
      <CodeSelect
        {...form.field('statusPotro')}
        className="c6"
        label="Status do potro"
        labels={FOAL_STATUSES}
      />
      <CheckboxField {...form.field('assistenciaVeterinaria')} className="c6">
        Assistência veterinária
      </CheckboxField>
      <CheckboxField {...form.field('placentaExpelida')} className="c6">
        Placenta expelida
      </CheckboxField>
      <CheckboxField {...form.field('colostracao')} className="c6">
        Colostração realizada
      </CheckboxField>
      <TextField
        {...form.field('intercorrencias')}
        label="Intercorrências"
        rows={3}
        placeholder="Retenção de placenta, distocia, ruptura uterina..."
      />
    </>
  );
}
