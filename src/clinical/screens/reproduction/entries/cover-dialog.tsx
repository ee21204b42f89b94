/*
 * Describes the entry for a cover or insemination and leaves the work to EntryForm, which keeps
 * the form, switches between the two steps and saves. CoverDialog passes it the texts, the model
 * functions and one render function per step; CoverFields and CoverFindings bind their inputs to
 * the form they are handed.
 */
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { REPRODUCTION_COVER_TYPE_LABELS } from '@/clinical/model/reproduction-entries.ts';
import {
  COVER_NUMBERS,
  type CoverForm,
  createCoverForm,
  withCover,
} from '@/clinical/model/reproduction-forms.ts';
import { DateField } from '@/ui/index.ts';
import { EntryForm, type EntryProps, findCorrected } from './entry-form.tsx';

/**
 * EntryForm calls readForm both with the ficha on screen and, while saving, with the stored one.
 * It must therefore look for the corrected cover in its argument, not in entry.ficha, or changes
 * stored meanwhile would be missed.
 */
export function CoverDialog(entry: EntryProps) {
  return (
    <EntryForm
      {...entry}
      name="reproduction-cover"
      title="Registrar Cobertura / Inseminação"
      correction="Corrigir Cobertura / Inseminação"
      steps={['1. Cobertura', '2. Clínica']}
      secondFields={['dataOvulacaoConfirmada']}
      notes="observacoes"
      readForm={({ coberturas }) => createCoverForm(findCorrected(coberturas, entry))}
      numbers={COVER_NUMBERS}
      record={withCover}
      first={(form) => <CoverFields form={form} />}
      second={(form) => <CoverFindings form={form} />}
    />
  );
}

/**
 * The empty key gives a form without a chosen type a label of its own; the model's labels follow
 * it.
 */
const COVER_TYPES: Readonly<Record<string, string>> = { '': 'Selecione', ...REPRODUCTION_COVER_TYPE_LABELS };

function CoverFields({ form }: { form: RecordForm<CoverForm> }) {
  return (
    <>
      <DateField {...form.field('dataCobertura')} className="c6" label="Data" />
      <CodeSelect
        {...form.field('tipoCobertura')}
        className="c6"
        label="Tipo de cobertura"
        labels={COVER_TYPES}
      />
      <TextField
        {...form.field('garanhaoNome')}
        className="c6"
        label="Garanhão"
        placeholder="Nome do garanhão"
      />
      <TextField {...form.field('garanhaoRegistro')} className="c6" label="Registro (ABCCE/ABQM)" />
      <TextField {...form.field('centroCentral')} className="c6" label="Central (sêmen)" />
      <TextField {...form.field('motilidade')} className="c6" label="Motilidade (%)" inputMode="decimal" />
    </>
  );
}

/**
 * The ovulation date is shown while the box is ticked. It is listed in secondFields, which
 * EntryForm assigns to this step because that date can be refused.
 */
function CoverFindings({ form }: { form: RecordForm<CoverForm> }) {
  return (
    <>
      <CheckboxField {...form.field('ovulacaoConfirmada')}>
        Ovulação confirmada (USG pós-cobertura)
      </CheckboxField>
      {form.form.ovulacaoConfirmada && (
        <DateField {...form.field('dataOvulacaoConfirmada')} className="c6" label="Data da ovulação" />
      )}
      <TextField {...form.field('observacoes')} label="Observações" rows={4} />
    </>
  );
}
