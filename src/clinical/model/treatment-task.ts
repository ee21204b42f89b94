import { joinPresent } from '@/lib/formats.ts';
import { formatNumberInput, parseFormNumber } from '@/lib/money-input.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { codeOr, presentFields, readFields, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, isNonBlankText, isOneOf, parseLocaleDecimal, storedFields } from '@/lib/values.ts';
import { showDateTime } from './shown-dates.ts';

export const TASK_TYPE_LABELS = {
  medication: 'Medicação',
  vitals: 'Sinais vitais',
  fluid: 'Fluidoterapia',
  diet: 'Dieta',
  procedure: 'Procedimento',
  owner_contact: 'Contato proprietário',
  observation: 'Observação',
} as const;
export type TreatmentTaskType = keyof typeof TASK_TYPE_LABELS;

const TASK_STATUS_LABELS = {
  scheduled: 'Programada',
  due: 'A vencer',
  completed: 'Concluída',
  skipped: 'Dispensada',
  cancelled: 'Cancelada',
  delayed: 'Atrasada',
} as const;
export type TreatmentTaskStatus = keyof typeof TASK_STATUS_LABELS;

const SETTLED_STATUSES = ['completed', 'skipped', 'cancelled'] as const;
const DUE_WINDOW_MS = 30 * 60 * 1000;

/** One scheduled act of a stay's treatment plan. */
export interface TreatmentTask {
  id: string;
  type: TreatmentTaskType;
  title: string;
  instructions: string;
  dueAt: string;
  /** Whether an open task is due or delayed depends on the time: see `resolveTaskStatus`. */
  status: 'scheduled' | (typeof SETTLED_STATUSES)[number];
  assignedTo: string;
  /** Completing it captures a charge, if it has a unit price. */
  billable: boolean;
  inventoryTracked: boolean;
  route?: string;
  doseText?: string;
  /** At most one of the three: the catalog item that it bills. */
  productId?: string;
  serviceId?: string;
  examId?: string;
  quantity?: number;
  unit?: string;
  unitPrice?: number;
  completedAt?: string;
  completedBy?: string;
  /** What was noted at completion, or why the task was cancelled. */
  completionNote?: string;
  createdAt: string;
  updatedAt: string;
}

export interface TreatmentTaskInput {
  hospitalizationId: string;
  type: TreatmentTaskType;
  title: string;
  instructions: string;
  dueAt: string;
  assignedTo: string;
  billable: boolean;
  inventoryTracked: boolean;
  route?: string | undefined;
  doseText?: string | undefined;
  productId?: string | undefined;
  serviceId?: string | undefined;
  examId?: string | undefined;
  quantity?: number | undefined;
  unit?: string | undefined;
  unitPrice?: number | undefined;
}

interface TreatmentPlan {
  readonly treatmentTasks: readonly TreatmentTask[];
}

export function normalizeTreatmentTask(value: unknown): TreatmentTask {
  const stored = storedFields<TreatmentTask>(value);
  const { quantity, unitPrice, ...kept } = asPlainObject(value);
  return {
    ...kept,
    // As text, or null, they would bill an amount that is no number, or nothing.
    ...presentFields(readFields({ quantity, unitPrice }, ['quantity', 'unitPrice'], parseLocaleDecimal)),
    ...textFields(stored, ['id', 'title', 'instructions', 'dueAt', 'assignedTo', 'createdAt', 'updatedAt']),
    type: codeOr(stored.type, 'observation'),
    status: codeOr(stored.status, 'scheduled'),
    billable: stored.billable === true,
    inventoryTracked: stored.inventoryTracked === true,
  };
}

export function treatmentTaskTypeLabel(type: TreatmentTaskType): string {
  return TASK_TYPE_LABELS[type] ?? '';
}

export function treatmentTaskStatusLabel(status: TreatmentTaskStatus): string {
  return TASK_STATUS_LABELS[status] ?? '';
}

/** "1,1 mg/kg · 10 mL · IV": whoever gives it draws up the amount, and may know of no other place where it stands. */
export function describeDose({ doseText, route, quantity = 1, unit }: TreatmentTask): string {
  // Halved in one of the two fields only, both stand there: somebody has to ask. But the 1 that nobody typed would
  // turn "1,1 mg/kg" of a medicine that is kept by the bottle into a bottle.
  const isAmountSaid =
    isNonBlankText(doseText) &&
    (quantity === 1 || findAmount(doseText, unit) === quantity || isPartOfBottle(doseText, quantity, unit));
  return joinPresent([doseText, unit && !isAmountSaid && `${formatNumberInput(quantity)} ${unit}`, route]);
}

/** "2 un" of insulin are no two bottles, and of tablets no two boxes, although the shelf may count these as "UN". */
export const SAYS_PIECES = /(\d\s*)und?(?!\p{L})/iu;

const DRAWN_UP = ['ML', 'L', 'UI', 'CP', 'DOSE'];

/** Beside "0,5 mL" or "25 mL" it only tells the shelf that they are "0,01 FR" or "1,25 FR". */
function isPartOfBottle(doseText: string, quantity: number, unit = ''): boolean {
  const isWhole = Number.isInteger(quantity) || DRAWN_UP.includes(nameUnit(unit));
  const isSaid =
    SAYS_PIECES.test(doseText) || DRAWN_UP.some((drawnUp) => findAmount(doseText, drawnUp) !== undefined);
  return !isWhole && isSaid;
}

/** Given two hours late, the next dose would come two hours early if only the planned times stood anywhere. */
export function describeCompletion({ status, completedAt, completedBy }: TreatmentTask): string {
  if (status !== 'completed' || !completedAt) return '';
  return `Realizada em ${showDateTime(completedAt)}${completedBy ? ` por ${completedBy}` : ''}`;
}

/** Not that of the bag in "20 UI em 1 L de soro": a mare's oxytocin was billed as a hundred bottles. */
const AMOUNTS =
  /(?<!\d\s*(?:[.,/+–-]|a|até|ou)?\s*|\/|(?<!\p{L})(?:em|no soro)\s(?:[^(=,]|,\d)*)(?<amount>(?:\d+\s+(?:e\s+)?)?\d\/\d|[.,]?\d[\d.,]*)\s*(?<unit>\p{L}+)(?!\p{L})/giu;

/** What makes "2 mL" a rate: "/kg", "por hora", "a cada 50 kg". "Por via oral" and "/12 h" don't. */
const RATE =
  /^\s*(?:(?:\/|por\s)(?!\s*(?:via|i[vm]\b|sc\b|vo\b|dose|animal|aplica|\d+\s*(?:dias|h)))|(?:p\/|para)?\s*kg|(?:em |a |para )?cada(?!\s*(?:\d+(?:\/\d+)?\s*h|dia)))/i;

/** "5 mL + 5 mL", "2 x 10 mL", "10 mL a 15 mL" */
const SEVERAL = /\+|(?<!\p{L})x\s*\d|\d\s*(\p{L}+)\s*(?:a|até|ou|[-–])\s*[\d.,]+\s*\1/iu;

/** How much a dose comes to in this unit, where its text says so: "10 mL" does, "2 mL/kg" and "1 a 2 mL" don't. */
export function findAmount(doseText = '', unit = ''): number | undefined {
  if (SEVERAL.test(doseText)) return undefined;
  const text = spellNumbers(doseText);
  for (const { 0: match, index, groups } of text.matchAll(AMOUNTS)) {
    const units = countUnits(groups?.['unit'] ?? '', unit);
    if (units > 0 && !RATE.test(text.slice(index + match.length)))
      return readAmount(groups?.['amount'] ?? '') * units;
  }
  return undefined;
}

/** "Um comprimido", "meio comprimido", and "1 comprimido e meio" as "1 1/2 comprimido". */
function spellNumbers(doseText: string): string {
  return doseText
    .replace(/(?<!\p{L})uma?(?!\p{L})/giu, '1')
    .replace(/(?<!\p{L})(?:dois|duas)(?!\p{L})/giu, '2')
    .replace(/½|(?<!\p{L})mei[oa](?!\p{L})/giu, ' 1/2')
    .replace(/(?<![\d.,/])(\d+)\s*(\p{L}+)\.?\s+e\s+(\d\/\d)(?!\s*h)/gu, '$1 $3 $2');
}

/** What clinics also keep as "UN". */
const PIECES = ['FR', 'AMP', 'SERINGA', 'BISNAGA', 'BOLSA'];

/** How many of `unit` one that is said comes to; none where it is another thing. */
function countUnits(said: string, unit: string): number {
  const [one, other] = [nameUnit(said), nameUnit(unit)];
  if (one === 'L' && other === 'ML') return 1000;
  if (one === 'ML' && other === 'L') return 0.001;
  return one === other || (other === 'UN' && PIECES.includes(one)) ? 1 : 0;
}

const WRITTEN_OUT: Readonly<Record<string, string>> = {
  FRASCO: 'FR',
  AMPOLA: 'AMP',
  CAIXA: 'CX',
  CC: 'ML',
  LITRO: 'L',
  U: 'UI',
  UNIDADE: 'UI',
  UNID: 'UI',
};

/** "Comprimidos" are what the catalog counts as "CP". */
function nameUnit(unit: string): string {
  const written = unit.toUpperCase().replace(/S$/, '');
  return WRITTEN_OUT[written] ?? written.replace(/^(?:CPR|COMP\p{L}*)$/u, 'CP');
}

/** Half a tablet is written "1/2", which is no two. */
function readAmount(said: string): number {
  const [, whole = 0, part, parts] = /^(?:(\d+)\s+(?:e\s+)?)?(\d)\/(\d)$/i.exec(said) ?? [];
  return parts ? Number(whole) + Number(part) / Number(parts) : parseFormNumber(said, 0);
}

/** What the task's status is at the time `at`. */
export function resolveTaskStatus(task: TreatmentTask, at: string): TreatmentTaskStatus {
  if (isSettled(task)) return task.status;
  if (task.dueAt < at) return 'delayed';
  return Date.parse(task.dueAt) - Date.parse(at) <= DUE_WINDOW_MS ? 'due' : 'scheduled';
}

export function countDelayedTasks(plan: TreatmentPlan, at: string): number {
  return plan.treatmentTasks.filter((task) => resolveTaskStatus(task, at) === 'delayed').length;
}

export function getNextDueTask(plan: TreatmentPlan): TreatmentTask | undefined {
  return listOpenTasks(plan)[0];
}

/** Overdue tasks stay in, however old, and so do those whose time can't be read: none may be forgotten. */
export function listTasksDueWithin(plan: TreatmentPlan, at: string, hours = 24): TreatmentTask[] {
  const limit = Date.parse(at) + hours * 60 * 60 * 1000;
  return listOpenTasks(plan).filter((task) => !(Date.parse(task.dueAt) > limit));
}

function isSettled(task: TreatmentTask): boolean {
  return isOneOf(SETTLED_STATUSES, task.status);
}

/** Earliest first. */
function listOpenTasks(plan: TreatmentPlan): TreatmentTask[] {
  return plan.treatmentTasks
    .filter((task) => !isSettled(task))
    .sort((a, b) => compareCodeUnits(a.dueAt, b.dueAt));
}
