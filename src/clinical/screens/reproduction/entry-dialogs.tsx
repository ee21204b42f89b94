/*
 * Writes a cover, an exam, a foaling or a hormone protocol into a ficha through one two-step
 * dialog. EntryDialog chooses, by kind, the form factory, the labels of the numeric fields, the
 * function that puts the entry into the ficha and the two groups of fields. EntryForm does what
 * the kinds share: it holds the form and the current step, checks the typed numbers and saves
 * through screen.change. Both steps are bound to the same form object, so moving between them
 * changes which fields are drawn and leaves the typed values alone.
 */
import { type ReactNode, useState } from 'react';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { type RecordForm, useRecordForm } from '@/app/record-form.ts';
import { StepDialog } from '@/app/step-dialog.tsx';
import { REPRODUCTION_COVER_TYPE_LABELS, type ReproductionFicha } from '@/clinical/model/reproduction.ts';
import {
  COVER_NUMBERS,
  type CoverForm,
  createCoverForm,
  createExamForm,
  createFoalingForm,
  createProtocolForm,
  EXAM_NUMBERS,
  type ExamForm,
  FOALING_NUMBERS,
  type FoalingForm,
  type ProtocolForm,
  withCover,
  withExam,
  withFoaling,
  withProtocol,
} from '@/clinical/model/reproduction-forms.ts';
import { findUnreadableNumbers, type NumberLabels } from '@/clinical/model/typed-numbers.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { DateField, FormGrid, showToast } from '@/ui/index.ts';
import { type EntryKind, NOT_SAVED, type ReproductionState, SAVED } from './use-reproduction-state.ts';

/**
 * The optional typed content is handed on to useRecordForm as it came. Its type is unknown here,
 * so nothing in these dialogs may read into it.
 */
interface EntryProps {
  screen: ReproductionState;
  ficha: ReproductionFicha;
  typed?: unknown;
}

/** What is written into a mare's season, each in two steps. */
export function EntryDialog({ kind, ...entry }: EntryProps & { kind: EntryKind }) {
  // The kind is taken off the props first, so what is spread into EntryForm is just screen, ficha
  // and typed. There is no default branch: a kind added to EntryKind needs a case of its own here,
  // with all the parts EntryForm asks for, or no dialog is returned for it.
  switch (kind) {
    case 'cover':
      return (
        <EntryForm
          {...entry}
          name="reproduction-cover"
          title="Registrar Cobertura / Inseminação"
          steps={['1. Cobertura', '2. Clínica']}
          createForm={createCoverForm}
          numbers={COVER_NUMBERS}
          record={withCover}
          first={(form) => <CoverFields form={form} />}
          second={(form) => <CoverFindings form={form} />}
        />
      );
    case 'exam':
      return (
        <EntryForm
          {...entry}
          name="reproduction-exam"
          title="Registrar Exame Reprodutivo (USG)"
          steps={['1. Exame', '2. Achados']}
          createForm={createExamForm}
          numbers={EXAM_NUMBERS}
          record={withExam}
          first={(form) => <ExamFields form={form} />}
          second={(form) => <ExamFindings form={form} />}
        />
      );
    case 'foaling':
      return (
        <EntryForm
          {...entry}
          name="reproduction-foaling"
          title="Registrar Parto"
          steps={['1. Parto', '2. Potro e pós-parto']}
          createForm={createFoalingForm}
          numbers={FOALING_NUMBERS}
          record={withFoaling}
          first={(form) => <FoalingFields form={form} />}
          second={(form) => <FoalFields form={form} />}
        />
      );
    case 'protocol':
      // The table of numeric fields is empty because this form has none to check: the dose is free
      // text with its unit, such as "1 implante", and must not be refused for failing to read as a
      // number.
      return (
        <EntryForm
          {...entry}
          name="reproduction-protocol"
          title="Protocolo Hormonal"
          steps={['1. Aplicação', '2. Retorno']}
          createForm={createProtocolForm}
          numbers={{}}
          record={withProtocol}
          first={(form) => <ProtocolFields form={form} />}
          second={(form) => <ProtocolReturn form={form} />}
        />
      );
  }
}

/**
 * The type parameter ties the factory, the number labels, the record function and both field
 * groups to one form shape, so the compiler can check that the parts passed for a kind belong
 * together.
 */
interface EntryFormProps<Form extends object> extends EntryProps {
  /** Under which half-typed text is kept. */
  name: string;
  title: string;
  /**
   * Labels matched by position: the first belongs to the fields drawn by first, the second to
   * those drawn by second.
   */
  steps: readonly [string, string];
  createForm: () => Form;
  numbers: NumberLabels<Form>;
  /**
   * Takes the ficha as screen.change hands it over, the whole form and the changes reported by
   * form.save, and returns the ficha to be stored.
   */
  record: (ficha: ReproductionFicha, form: Form, touched: Partial<Form>) => ReproductionFicha;
  /**
   * A function and not a ready element, because the form it draws is created inside EntryForm and
   * does not exist yet when EntryDialog passes its props.
   */
  first: (form: RecordForm<Form>) => ReactNode;
  second: (form: RecordForm<Form>) => ReactNode;
}

/**
 * Runs the dialog for whichever kind it is given and knows no field by name. What differs between
 * kinds comes in through the props, so a change here reaches all four dialogs.
 */
function EntryForm<Form extends object>(props: EntryFormProps<Form>) {
  const { screen, ficha, typed, name, title, steps, createForm, numbers, record, first, second } = props;
  // Kept apart from the form, so a newly mounted dialog opens on the first step even when the form
  // itself starts from text typed earlier.
  const [step, setStep] = useState<'first' | 'second'>('first');
  // The name tells the kinds apart and the id tells the fichas apart, so a half-typed exam is not
  // mixed up with a cover, nor with an exam of another mare.
  const form = useRecordForm({ name, id: ficha.id, createForm, typed });

  // Saves both steps at once, whichever is showing. The toast and the closing wait for the result:
  // when form.save gives back nothing truthy, the dialog stays open with the values still in the
  // form.
  async function save() {
    const saved = await form.save(
      (changes) =>
        screen.change(ficha.id, (stored) => {
          // Runs inside the callback and ahead of record. Its return value is not used, so it can
          // hold an entry back only by throwing; placed after record, it would come once the
          // unreadable text had already been worked into the ficha.
          refuseErrors(findUnreadableNumbers(form.form, numbers));
          // Builds on the ficha passed into the callback, not on the prop the dialog was opened
          // with, which may be older. The changes go along beside the full form so that record can
          // tell touched fields from untouched ones.
          return record(stored, form.form, changes);
        }),
      NOT_SAVED,
    );
    if (!saved) return;
    showToast(SAVED, 'success');
    screen.closeEntry();
  }

  // The errors belong to the form and not to a step, so the dialog receives them on either one.
  // Closing by hand calls form.forget before closeEntry, which drops the half-typed text; the path
  // after a successful save closes without that call.
  return (
    <StepDialog
      size="lg"
      title={title}
      description={ficha.animalNome}
      steps={[
        { value: 'first', label: steps[0] },
        { value: 'second', label: steps[1] },
      ]}
      step={step}
      onStep={setStep}
      errors={form.errors}
      hasChanges={form.hasChanges}
      saveLabel="Salvar"
      savingLabel="Salvando..."
      saving={form.saving}
      onSave={save}
      onClose={() => {
        form.forget();
        screen.closeEntry();
      }}
    >
      <FormGrid>{step === 'first' ? first(form) : second(form)}</FormGrid>
    </StepDialog>
  );
}

/**
 * Puts a "Selecione" choice ahead of the shared cover labels, so the select has something to show
 * before a type is picked.
 */
const COVER_TYPES: Readonly<Record<string, string>> = { '': 'Selecione', ...REPRODUCTION_COVER_TYPE_LABELS };

/**
 * Spreading form.field(...) binds each input to the form entry of that name, so the names must
 * match the keys of CoverForm. The decimal inputMode merely suggests a keypad and does not keep
 * letters out, which is why saving looks for unreadable numbers.
 */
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
 * The ovulation date is drawn only while the confirmation box is ticked. Unticking it hides the
 * input but clears nothing here, so a date typed before is still in the form and reappears when
 * the box is ticked again.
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

/**
 * The keys are the codes held in the form, while the Portuguese text is for display. A label can
 * be reworded freely; renaming a key would leave entries saved under the old code without a match
 * in this table.
 */
const EXAM_TYPES: Readonly<Record<string, string>> = {
  usg: 'USG Transretal',
  palpacao: 'Palpação Retal',
  citologia: 'Citologia',
  cultura: 'Cultura',
};

/**
 * Twins can be noted in two places: as this "gemelar" result and as the checkbox of the same name
 * among the findings. They are separate form fields, and ticking one does not set the other here.
 */
const EXAM_RESULTS: Readonly<Record<string, string>> = {
  pendente: 'Pendente',
  positivo: 'Positivo (gestante)',
  negativo: 'Negativo',
  gemelar: 'Gemelar',
  inconclusivo: 'Inconclusivo',
};

function ExamFields({ form }: { form: RecordForm<ExamForm> }) {
  return (
    <>
      <DateField {...form.field('dataExame')} className="c4" label="Data do exame" />
      <CodeSelect {...form.field('tipoExame')} className="c4" label="Tipo" labels={EXAM_TYPES} />
      <CodeSelect {...form.field('resultado')} className="c4" label="Resultado" labels={EXAM_RESULTS} />
    </>
  );
}

/**
 * The findings do not depend on the type of exam chosen in the first step: a culture is offered
 * the same fields as an ultrasound. The 0–3 scale of the edema is stated in the label, while the
 * input itself accepts free text.
 */
function ExamFindings({ form }: { form: RecordForm<ExamForm> }) {
  return (
    <>
      <TextField
        {...form.field('foliculoDominante')}
        className="c4"
        label="Folículo dominante (mm)"
        inputMode="decimal"
      />
      <TextField
        {...form.field('edemaUterino')}
        className="c4"
        label="Edema uterino (0–3)"
        inputMode="decimal"
      />
      <TextField
        {...form.field('tamanhoEmbriao')}
        className="c4"
        label="Tamanho embrião (mm)"
        inputMode="decimal"
      />
      <CheckboxField {...form.field('ovulacao')} className="c6">
        Ovulação detectada
      </CheckboxField>
      <CheckboxField {...form.field('presencaEmbriao')} className="c6">
        Embrião presente
      </CheckboxField>
      <CheckboxField {...form.field('corpoLuteo')} className="c6">
        Corpo lúteo
      </CheckboxField>
      <CheckboxField {...form.field('gemelar')} className="c6">
        Gestação gemelar
      </CheckboxField>
      <CheckboxField {...form.field('batimentoCardiaco')} className="c6">
        BCF positivo
      </CheckboxField>
      <TextField {...form.field('observacoes')} label="Observações" rows={3} />
    </>
  );
}

/**
 * Codes for the form with their display text, as with the exam types. There is no "Selecione"
 * entry, so an unchosen type has no label of its own in this table.
 */
const FOALING_TYPES: Readonly<Record<string, string>> = {
  eutocico: 'Eutócico (normal)',
  distocico: 'Distócico (auxílio)',
  cesariana: 'Cesariana',
  prematuro: 'Prematuro',
  postmaturo: 'Pós-maturo',
};

const FOAL_SEXES: Readonly<Record<string, string>> = { macho: 'Macho', femea: 'Fêmea' };

const FOAL_STATUSES: Readonly<Record<string, string>> = {
  vivo: 'Vivo e ativo',
  natimorto: 'Natimorto',
  morto_ate_24h: 'Morto até 24h',
  morto_apos_24h: 'Morto após 24h',
};

/**
 * The one date in these dialogs that asks for a time as well. The foaling section prints it with
 * day and hour, so withTime has to stay for that hour to be typed.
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
 * What is entered here comes back in the foaling section: the three checkboxes as one line of
 * care, the weight with a decimal comma, and the complications as a warning under the other
 * fields.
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
 * The codes mix upper and lower case, "IM" beside "oral". Object keys are case-sensitive, so they
 * must be kept exactly as written to match stored values.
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
 * The dose stays a string from input to record. In the example "2.500 UI" the dot groups thousands
 * and a unit follows, so reading it as a number would lose or alter what was typed.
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
      <TextField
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
 * Here resultado holds free text over several rows, unlike the exam field of the same name, which
 * holds one of the EXAM_RESULTS codes.
 */
function ProtocolReturn({ form }: { form: RecordForm<ProtocolForm> }) {
  return (
    <>
      <DateField {...form.field('dataRetorno')} className="c6" label="Data de retorno" />
      <TextField {...form.field('resultado')} label="Observações / Resultado" rows={4} />
    </>
  );
}
