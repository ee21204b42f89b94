/*
 * Describes the entry for a reproductive exam: what was done and its result in the first step, the
 * findings in the second. EntryForm holds the form across both steps and saves it through
 * withExam. Result and embryo size are not set as plain fields: their changes run through
 * withFindings, which receives the whole form as typed so far.
 */
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import {
  createExamForm,
  EXAM_NUMBERS,
  type ExamForm,
  withExam,
  withFindings,
} from '@/clinical/model/reproduction-forms.ts';
import { DateField } from '@/ui/index.ts';
import { EntryForm, type EntryProps, findCorrected } from './entry-form.tsx';

/**
 * Three measurements of the second step are named in secondFields; EntryForm adds the notes to
 * them itself. The checkboxes are left out, as secondFields lists just what can be refused. The
 * corrected exam is looked up in whichever ficha readForm receives, so a save starts from the
 * stored exam.
 */
export function ExamDialog(entry: EntryProps) {
  return (
    <EntryForm
      {...entry}
      name="reproduction-exam"
      title="Registrar Exame Reprodutivo (USG)"
      correction="Corrigir Exame Reprodutivo (USG)"
      steps={['1. Exame', '2. Achados']}
      secondFields={['foliculoDominante', 'edemaUterino', 'tamanhoEmbriao']}
      notes="observacoes"
      readForm={({ exames }) => createExamForm(findCorrected(exames, entry))}
      numbers={EXAM_NUMBERS}
      record={withExam}
      first={(form) => <ExamFields form={form} />}
      second={(form) => <ExamFindings form={form} />}
    />
  );
}

/**
 * The keys are the codes kept in the form, the values what people read; renaming a key would leave
 * recorded exams without their label.
 */
const EXAM_TYPES: Readonly<Record<string, string>> = {
  usg: 'USG Transretal',
  palpacao: 'Palpação Retal',
  citologia: 'Citologia',
  cultura: 'Cultura',
};

/**
 * "gemelar" is a result here and also the name of a checkbox among the findings: two separate
 * fields of the form.
 */
const EXAM_RESULTS: Readonly<Record<string, string>> = {
  pendente: 'Pendente',
  positivo: 'Positivo (gestante)',
  negativo: 'Negativo',
  gemelar: 'Gemelar',
  inconclusivo: 'Inconclusivo',
};

/**
 * The onChange for the result must come after the spread, since the later prop wins. It passes the
 * latest typed form to withFindings, so a result chosen here can bear on fields that the second
 * step shows.
 */
function ExamFields({ form }: { form: RecordForm<ExamForm> }) {
  return (
    <>
      <DateField {...form.field('dataExame')} className="c4" label="Data do exame" />
      <CodeSelect {...form.field('tipoExame')} className="c4" label="Tipo" labels={EXAM_TYPES} />
      <CodeSelect
        {...form.field('resultado')}
        className="c4"
        label="Resultado"
        labels={EXAM_RESULTS}
        onChange={(resultado) => form.update((typed) => withFindings(typed, { resultado }))}
      />
    </>
  );
}

/**
 * Embryo size goes through withFindings like the result, but as a typed number it can also be
 * unreadable. That is then passed to form.update under the field's own name, as this onChange
 * stands in for the one from form.field; without it the form would not learn of the problem. The
 * other two measurements keep the field's own handler.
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
        onChange={(tamanhoEmbriao, unreadable) =>
          form.update(
            (typed) => withFindings(typed, { tamanhoEmbriao }),
            unreadable ? { tamanhoEmbriao: unreadable } : undefined,
          )
        }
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
