import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { VitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { type EncounterForm, readVitalSigns } from './encounter-form.ts';

/** One of the six sections through which a visit goes. */
export interface WorkflowStep {
  /** Of the section on the page. */
  id: string;
  title: string;
  detail: string;
  /** `pending`: without it the visit can't be finalised. */
  state: 'done' | 'pending' | 'optional';
}

export function buildWorkflowSteps(
  form: EncounterForm,
  items: readonly EncounterItem[],
  total: number,
  isNumbered: boolean,
): WorkflowStep[] {
  const { encounterDate, clientId, animalIds } = form;
  const animals = pluralize(animalIds.length, 'animal vinculado', 'animais vinculados');
  const areVitalsTaken =
    animalIds.length > 0 && animalIds.every((id) => countRecordedSigns(readVitalSigns(form, id)) > 0);
  const isSoapBegun = listBegunSoapParts(form).length > 0;
  return [
    {
      id: 'enc-identificacao',
      title: 'Identificação',
      detail: !encounterDate
        ? 'Data e hora obrigatórias'
        : isNumbered
          ? 'Data definida'
          : 'Data definida — nº gerado ao salvar',
      state: encounterDate ? 'done' : 'pending',
    },
    {
      id: 'enc-cliente-animal',
      title: 'Cliente/Animal',
      detail: !clientId
        ? 'Cliente pendente'
        : animalIds.length > 0
          ? animals
          : 'Venda sem animal — confirmação pedida ao finalizar',
      state: clientId ? 'done' : 'pending',
    },
    {
      id: 'enc-sinais-vitais',
      title: 'Sinais vitais',
      detail: areVitalsTaken ? 'Registro clínico iniciado' : 'Opcional neste fluxo',
      state: areVitalsTaken ? 'done' : 'optional',
    },
    {
      id: 'enc-soap',
      title: 'Dados Clínicos',
      detail: isSoapBegun ? 'SOAP iniciado' : 'Opcional neste fluxo',
      state: isSoapBegun ? 'done' : 'optional',
    },
    {
      id: 'enc-itens',
      title: 'Itens',
      detail:
        items.length > 0
          ? pluralize(items.length, 'item lançado', 'itens lançados')
          : 'Obrigatório para finalizar',
      state: items.length > 0 ? 'done' : 'pending',
    },
    {
      id: 'enc-financeiro',
      title: 'Financeiro',
      detail: `Total previsto ${formatCurrencyBRL(total)}`,
      state: 'done',
    },
  ];
}

/** What has to be done before the visit can be finalised; the first of it. */
export function findPendingStep(steps: readonly WorkflowStep[]): WorkflowStep | undefined {
  return steps.find(({ state }) => state === 'pending');
}

/** A 0 stands in many imported visits in which nothing was measured. */
export function countRecordedSigns(signs: VitalSigns): number {
  return Object.values(signs).filter((value) =>
    typeof value === 'number' ? value !== 0 : isNonBlankText(value),
  ).length;
}

/** Which of the four letters S, O, A and P have some text. */
export function listBegunSoapParts(form: EncounterForm): string[] {
  const texts = {
    S: form['clinicalRecord.chiefComplaint'] + form['clinicalRecord.anamnesis'],
    O: form['clinicalRecord.physicalExam'],
    A: form['clinicalRecord.diagnosis'],
    P: form['clinicalRecord.treatmentPlan'],
  };
  return Object.entries(texts).flatMap(([part, text]) => (isNonBlankText(text) ? [part] : []));
}
