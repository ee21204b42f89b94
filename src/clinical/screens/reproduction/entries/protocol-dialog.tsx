/*
 * Describes the entry for a hormonal protocol: the application in the first step, the return date
 * and outcome in the second. EntryForm keeps the form, moves between the steps and saves through
 * withProtocol, while the code here supplies the texts, choices and fields.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { DoseField } from '@/app/fields/dose-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { createProtocolForm, type ProtocolForm, withProtocol } from '@/clinical/model/reproduction-forms.ts';
import { DateField } from '@/ui/index.ts';
import { EntryForm, type EntryProps, findCorrected } from './entry-form.tsx';

/**
 * The numbers are empty because no field is checked as a number: the dose is text that carries its
 * unit, as in "2.500 UI" or "1 implante". The field resultado serves as the notes, so EntryForm
 * guards it as text written in words. As with covers, the corrected protocol is found in the ficha
 * handed to readForm.
 */
export function ProtocolDialog(entry: EntryProps) {
  return (
    <EntryForm
      {...entry}
      name="reproduction-protocol"
      title="Protocolo Hormonal"
      correction="Corrigir Protocolo Hormonal"
      steps={['1. Aplicação', '2. Retorno']}
      secondFields={['dataRetorno']}
      notes="resultado"
      readForm={({ protocolosHormonais }) => createProtocolForm(findCorrected(protocolosHormonais, entry))}
      numbers={{}}
      record={withProtocol}
      first={(form) => <ProtocolFields form={form} />}
      second={(form) => <ProtocolReturn form={form} />}
    />
  );
}

/**
 * The empty key labels a protocol whose type is not chosen yet. The other keys are the codes the
 * form keeps, so their spelling must stay as it is for recorded entries to find their label.
 */
const PROTOCOL_TYPES: Readonly<Record<string, string>> = {
  '': 'Selecione',
  inducao_ovulacao: 'Indução de ovulação (hCG/Deslorelin)',
  sincronizacao_estro: 'Sincronização de estro (PGF2α)',
  suporte_gestacao: 'Suporte de gestação (progesterona)',
  supressao_estro: 'Supressão de estro',
  sincronizacao_luteolitica: 'Lise do corpo lúteo',
  estimulacao_ovarica: 'Estimulação ovariana (FSH/eCG)',
  outro: 'Outro',
};

/**
 * No empty key here, so the list itself offers no way to leave the route unchosen.
 */
const PROTOCOL_ROUTES: Readonly<Record<string, string>> = {
  IM: 'IM — Intramuscular',
  SC: 'SC — Subcutânea',
  IV: 'IV — Intravenosa',
  implante: 'Implante',
  oral: 'Oral',
  intrauterino: 'Intrauterino',
};

/**
 * The dose has its own DoseField instead of a decimal TextField, in keeping with a value that
 * mixes amount and unit.
 */
function ProtocolFields({ form }: { form: RecordForm<ProtocolForm> }) {
  return (
    <>
      <DateField {...form.field('dataAplicacao')} className="c4" label="Data de aplicação" />
      <CodeSelect {...form.field('tipo')} className="c8" label="Tipo de protocolo" labels={PROTOCOL_TYPES} />
      <TextField
        {...form.field('hormonio')}
        label="Hormônio / Produto"
        placeholder="Ex.: Ovuplant, Estrumate, Cidr"
      />
      <DoseField
        {...form.field('dose')}
        className="c6"
        label="Dose"
        placeholder="Ex.: 2.500 UI, 1 implante"
      />
      <CodeSelect {...form.field('via')} className="c6" label="Via" labels={PROTOCOL_ROUTES} />
    </>
  );
}

/**
 * Both fields can send the user back to this step: dataRetorno through secondFields, and resultado
 * because EntryForm adds the notes to that list.
 */
function ProtocolReturn({ form }: { form: RecordForm<ProtocolForm> }) {
  return (
    <>
      <DateField {...form.field('dataRetorno')} className="c6" label="Data de retorno" />
      <TextField {...form.field('resultado')} label="Observações / Resultado" rows={4} />
    </>
  );
}
