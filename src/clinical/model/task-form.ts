import { isCalled } from '@/catalog/model/medicine-name.ts';
import { formatNumberInput, parseFormNumber } from '@/lib/money-input.ts';
import { type FieldErrors, refuse, refuseErrors } from '@/lib/refusal.ts';
import { isNonBlankText, parseLocaleDecimal } from '@/lib/values.ts';
import { layChangesOver, WHOLE_FIELDS } from '@/sync/model/record-parts.ts';
import type { CatalogChoice } from './catalog-choices.ts';
import { findOtherDose, measureDose, priceOrder } from './dose-quantity.ts';
import { buildDoseSchedule, type DoseFrequency, doseIntervalHours } from './dose-schedule.ts';
import { readDose } from './dose-text.ts';
import { toLocalDateTime } from './form-times.ts';
import { showDateTime } from './shown-dates.ts';
import type { TaskDetails } from './stay-acts.ts';
import type { TreatmentTask, TreatmentTaskType } from './treatment-task.ts';
import { findUnreadableNumbers, requireNumbers } from './typed-numbers.ts';

/** Types for which a medicine or another item of the catalog is chosen. */
const TYPES_WITH_ITEM: readonly TreatmentTaskType[] = ['medication', 'fluid', 'diet', 'procedure'];
const TYPES_WITH_DOSE: readonly TreatmentTaskType[] = ['medication', 'fluid'];

const NO_WORDS = { title: '', instructions: '' };
const SIGNS_WORDS = {
  title: 'Checar sinais vitais',
  instructions: 'Registrar temperatura, frequência cardíaca e frequência respiratória.',
};

export type TaskForm = ReturnType<typeof createTaskForm>;

/** A task of the treatment plan as it is typed; times are local. */
export function createTaskForm() {
  const nextHour = new Date();
  nextHour.setHours(nextHour.getHours() + 1, 0, 0, 0);
  return {
    type: 'vitals' as TreatmentTaskType,
    ...SIGNS_WORDS,
    dueAt: toLocalDateTime(nextHour),
    assignedTo: '',
    billable: false,
    inventoryTracked: false,
    catalogKind: '' as CatalogChoice['kind'] | '',
    catalogItemId: '',
    quantity: '1',
    /** Also where it is the 1 that stood there: typed before its dose, a whole bottle became a fifth. */
    isQuantityTyped: false,
    unit: '',
    /** Of the chosen item; never typed. */
    unitPrice: '',
    doseText: '',
    /** The dose from which the quantity was worked out; never typed. */
    countedDose: '',
    route: '',
    frequency: 'once' as DoseFrequency,
    customIntervalHours: '8',
    durationDays: '3',
  };
}

export function taskToForm(task: TreatmentTask): TaskForm {
  const { productId, serviceId, examId, quantity = 1, unitPrice, unit, doseText, route } = task;
  return {
    ...createTaskForm(),
    type: task.type,
    title: task.title,
    instructions: task.instructions,
    dueAt: toLocalDateTime(new Date(task.dueAt)),
    assignedTo: task.assignedTo,
    billable: task.billable,
    inventoryTracked: task.inventoryTracked,
    catalogKind: productId ? 'product' : serviceId ? 'service' : examId ? 'exam' : '',
    catalogItemId: productId ?? serviceId ?? examId ?? '',
    quantity: formatNumberInput(quantity),
    unitPrice: unitPrice === undefined ? '' : String(unitPrice),
    unit: unit ?? '',
    doseText: doseText ?? '',
    countedDose: doseText ?? '',
    route: route ?? '',
  };
}

export function asksForItem({ type }: Pick<TaskForm, 'type'>): boolean {
  return TYPES_WITH_ITEM.includes(type);
}

export function asksForDose({ type }: Pick<TaskForm, 'type'>): boolean {
  return TYPES_WITH_DOSE.includes(type);
}

/**
 * The quantity goes with the dose until somebody types another: left at 1, half a millilitre was billed as its bottle.
 * Letter by letter a dose says other amounts, or none: the quantity is the one of that dose from which it was worked out.
 */
export function changeDose(task: TaskForm, doseText: string, item?: CatalogChoice): Partial<TaskForm> {
  const isTyped =
    isNonBlankText(task.quantity) &&
    (task.isQuantityTyped || task.quantity !== countDose({ ...task, doseText: task.countedDose }, item));
  const { quantity } = task;
  return isTyped
    ? { doseText, ...withPrice({ ...task, doseText }, quantity, item) }
    : { doseText, ...withCounted({ ...task, doseText }, item) };
}

export function changeQuantity(task: TaskForm, quantity: string, item?: CatalogChoice): Partial<TaskForm> {
  return { quantity, isQuantityTyped: isNonBlankText(quantity), ...withPrice(task, quantity, item) };
}

type Dose = Pick<TaskForm, 'title' | 'doseText' | 'unit'>;

function withCounted(dose: Dose, item?: CatalogChoice) {
  const quantity = countDose(dose, item);
  return { countedDose: dose.doseText, quantity, ...withPrice(dose, quantity, item) };
}

/** Of an item that is no longer sold, the price stays. */
function withPrice(dose: Dose, quantity: string, item?: CatalogChoice): Partial<TaskForm> {
  if (!item) return {};
  const unitPrice = priceOrder({ ...dose, quantity: parseFormNumber(quantity, 1) }, item);
  return { unitPrice: unitPrice ? String(unitPrice) : '' };
}

function countDose(dose: Dose, item?: CatalogChoice): string {
  return formatNumberInput(measureDose(dose, item?.portions)?.taken ?? 1);
}

export function pickItem(
  { title, doseText }: Pick<TaskForm, 'title' | 'doseText'>,
  choice: CatalogChoice,
): Partial<TaskForm> {
  const { kind, id, name, ingredient = '', unit } = choice;
  const isSame = isCalled(title, [name, ingredient]);
  return {
    // Of what was written here before, the picked medicine would be given in the same dose.
    ...(!isSame && { doseText: '', route: '' }),
    ...withCounted({ title: name, doseText: isSame ? doseText : '', unit }, choice),
    catalogKind: kind,
    catalogItemId: id,
    title: name,
    unit,
    billable: true,
    inventoryTracked: kind === 'product',
  };
}

/** All that was entered for a medicine goes with it: the next one would be given by its name, or in its dose. */
export const NO_ITEM = {
  ...NO_WORDS,
  catalogKind: '',
  catalogItemId: '',
  quantity: '1',
  isQuantityTyped: false,
  unit: '',
  unitPrice: '',
  doseText: '',
  countedDose: '',
  route: '',
} as const satisfies Partial<TaskForm>;

/** What the form no longer asks for leaves it: it would be given, or billed, unseen. */
export function changeTaskType(
  task: TaskForm,
  type: TreatmentTaskType,
  item?: CatalogChoice,
): Partial<TaskForm> {
  const words = wordsOffered(type);
  if (task.catalogItemId && !asksForItem({ type }))
    return { type, ...NO_ITEM, ...words, billable: false, inventoryTracked: false };
  const { title, instructions } = wordsOffered(task.type);
  return {
    type,
    ...(task.title === title && { title: words.title }),
    ...(task.instructions === instructions && { instructions: words.instructions }),
    ...(!asksForDose({ type }) && { ...changeDose(task, '', item), route: '' }),
  };
}

const PRESCRIPTION = ['type', 'billable', 'inventoryTracked', ...Object.keys(NO_ITEM)];
/** A quantity that went with its dose is no longer that of the dose which somebody else has written. */
const COUNTED = ['countedDose', 'quantity', 'isQuantityTyped', 'unitPrice'];

/**
 * What was typed, laid over the task as it stands now. A dose is that of its medicine: field by field, one person's would
 * be given of what somebody else has chosen instead.
 */
export function layTaskOver(stored: TreatmentTask, edited: Record<'opened' | 'typed', TaskForm>): TaskForm {
  const { opened, typed } = edited;
  const current = taskToForm(stored);
  // Changed all the same it would look prescribed, and nobody would give it.
  if (stored.status === 'cancelled') {
    refuse('Outra pessoa cancelou esta ordem. Se ela ainda vale, registre uma nova.');
  }
  if (!isSameMedicine(opened, current)) {
    refuse(`Outra pessoa mudou esta ordem para “${current.title}”. Cancele a edição e confira.`);
  }
  const together = [isSameMedicine(opened, typed) ? COUNTED : PRESCRIPTION];
  return layChangesOver(current, edited, { ...WHOLE_FIELDS, together });
}

function isSameMedicine(one: TaskForm, other: TaskForm): boolean {
  return (['type', 'title', 'catalogItemId'] as const).every((field) => one[field] === other[field]);
}

function wordsOffered(type: TreatmentTaskType) {
  return type === 'vitals' ? SIGNS_WORDS : NO_WORDS;
}

/** Refuses what can't be read: a dose that is left out, or billed as one, harms somebody. */
export function readTask(form: TaskForm): TaskDetails {
  const dueAt = new Date(form.dueAt);
  // As in a visit's lines: "1.500" are fifteen hundred.
  const quantity = isNonBlankText(form.quantity) ? parseFormNumber(form.quantity, 0) : undefined;
  refuseErrors({
    ...(!form.title.trim() && { title: 'Informe o título da tarefa.' }),
    ...(Number.isNaN(dueAt.getTime()) && { dueAt: 'Data/hora da tarefa inválida.' }),
    ...findUnreadableNumbers(form, { quantity: 'Quantidade' }),
    ...(quantity !== undefined && quantity < 0 && { quantity: 'Quantidade: informe só o número.' }),
  });
  const { catalogKind, catalogItemId } = form;
  return {
    type: form.type,
    title: form.title,
    instructions: form.instructions,
    dueAt: dueAt.toISOString(),
    assignedTo: form.assignedTo,
    billable: form.billable,
    inventoryTracked: form.inventoryTracked,
    route: form.route,
    doseText: form.doseText,
    productId: catalogKind === 'product' ? catalogItemId : undefined,
    serviceId: catalogKind === 'service' ? catalogItemId : undefined,
    examId: catalogKind === 'exam' ? catalogItemId : undefined,
    quantity,
    unit: form.unit,
    unitPrice: parseLocaleDecimal(form.unitPrice) ?? undefined,
  };
}

/** The tasks of a prescription, one for each dose. */
export function readPrescription(form: TaskForm): TaskDetails[] {
  const task = readTask(form);
  refuseErrors(findScheduleErrors(form));
  return planDoses(form).times.map((dueAt) => ({ ...task, dueAt }));
}

/** Rounded down, "1,5" would give a dose every hour. */
function findScheduleErrors(form: TaskForm): FieldErrors {
  if (form.frequency === 'once') return {};
  const interval = parseLocaleDecimal(form.customIntervalHours) ?? 0;
  const isPlannable = form.frequency !== 'custom' || (Number.isInteger(interval) && interval >= 1);
  return {
    ...requireNumbers(form, { durationDays: 'Duração (dias)' }),
    ...(!isPlannable && {
      customIntervalHours: 'Intervalo (horas): informe um número inteiro, a partir de 1.',
    }),
  };
}

export interface PlannedDoses {
  times: readonly string[];
  /** What to add when the plan ends before the prescription does. */
  warning: string;
}

export function planDoses(form: TaskForm): PlannedDoses {
  const { dueAt, frequency, durationDays, customIntervalHours } = form;
  const start = new Date(dueAt);
  if (Number.isNaN(start.getTime()) || Object.keys(findScheduleErrors(form)).length > 0)
    return { times: [], warning: '' };
  const [days, interval] = [parseLocaleDecimal(durationDays), parseLocaleDecimal(customIntervalHours)];
  const times = buildDoseSchedule(start.toISOString(), frequency, days, interval);
  // The schedule rounds: of a dose every 72 hours, a week has three, and gets two.
  const prescribed = Math.ceil(((days ?? 1) * 24) / doseIntervalHours(frequency, interval));
  const isCut = prescribed > times.length;
  return {
    times,
    warning: isCut ? ` Atenção: a última aplicação é em ${showDateTime(times.at(-1))}.` : '',
  };
}

/** For the message about saved tasks. */
export function describeSavedTasks(
  form: TaskForm,
  tasks: readonly TaskDetails[],
  item?: CatalogChoice,
): string {
  const [task] = tasks;
  const saved =
    tasks.length > 1
      ? `${tasks.length} aplicações geradas (prescrição ${form.frequency}).`
      : 'Tarefa terapêutica registrada.';
  return `${saved}${planDoses(form).warning}${task ? warnOfOrder(task, item) : ''}`;
}

/**
 * What nobody would notice: ticked as billable without a price, it would be on no bill, and only a bill moves stock. Of a
 * dose that was changed without its quantity, the plan gives both.
 */
export function warnOfOrder(
  task: TaskDetails,
  item?: CatalogChoice,
  /** As it stood before it was edited. */
  before: Pick<TaskDetails, 'doseText' | 'quantity'> = task,
): string {
  const { quantity = 1, unit = '' } = task;
  const doseText = task.doseText?.trim() ?? '';
  const otherDose = findOtherDose(task, item);
  const saysNoAmount = unit !== '' && /\d\s*\p{L}/u.test(doseText) && !measureDose(task, item?.portions);
  const isPriced = task.unitPrice !== undefined;
  const amount = `${formatNumberInput(quantity)} ${unit}.`;
  return [
    readDose(task).lacksUnit && ` Atenção: a dose diz ${doseText}, sem unidade.`,
    otherDose && ` ${otherDose}`,
    // Ten millilitres of the former dose would be drawn up for half of it.
    saysNoAmount &&
      !otherDose &&
      quantity !== 1 &&
      quantity === before.quantity &&
      doseText !== before.doseText?.trim() &&
      ` Atenção: a dose mudou, a quantidade continua ${amount}`,
    task.billable && !isPriced && ' Atenção: tarefa sem preço — não será cobrada.',
    task.inventoryTracked &&
      !(task.billable && isPriced) &&
      ' Atenção: sem cobrança, o estoque não é baixado.',
  ]
    .filter(Boolean)
    .join('');
}
