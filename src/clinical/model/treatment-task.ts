import { joinPresent } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { codeOr, presentFields, readFields, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, isNonBlankText, isOneOf, parseLocaleDecimal, storedFields } from '@/lib/values.ts';
import { countIn, isDrawnUp, readDose } from './dose-text.ts';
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
export function describeDose(task: TreatmentTask): string {
  const { doseText, route, quantity = 1, unit = '' } = task;
  const { amounts, isPlain } = readDose(task);
  // Beside "25 mL" it only tells the shelf that they are "1,25 FR".
  const isPartOfBottle = !Number.isInteger(quantity) && !isDrawnUp(unit);
  const isSaid = amounts.some(
    (said) =>
      countIn(said, unit) === quantity || (isPartOfBottle && (said.unit === 'UN' || isDrawnUp(said.unit))),
  );
  // Halved in one of the two fields only, both stand there: somebody has to ask. But the 1 that nobody typed would
  // turn "1,1 mg/kg" of a medicine that is kept by the bottle into a bottle.
  const isAmountSaid = isNonBlankText(doseText) && (quantity === 1 || (isPlain && isSaid));
  return joinPresent([doseText, unit && !isAmountSaid && `${formatNumberInput(quantity)} ${unit}`, route]);
}

/** Given two hours late, the next dose would come two hours early if only the planned times stood anywhere. */
export function describeCompletion({ status, completedAt, completedBy }: TreatmentTask): string {
  if (status !== 'completed' || !completedAt) return '';
  return `Realizada em ${showDateTime(completedAt)}${completedBy ? ` por ${completedBy}` : ''}`;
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
