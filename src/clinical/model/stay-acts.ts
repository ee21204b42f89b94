/*
 * Turns each act on a hospitalized animal into a new version of its stay. The functions take a
 * `Hospitalization` and return a changed copy, leaving the one they were given untouched; saving
 * it is up to the caller. Acts on an existing task go through `changeTask`, which finds it,
 * refuses an unknown id and renews its `updatedAt`. Texts are trimmed on the way in, and blank
 * optional ones get no field at all.
 */
import { createId } from '@/lib/ids.ts';
import { refuse, refuseErrors } from '@/lib/refusal.ts';
import { nonBlankOrAbsent, presentFields } from '@/lib/stored-values.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import {
  type HospitalizationAdmissionInput,
  isActiveHospitalization,
  validateHospitalizationAdmission,
} from './hospitalization.ts';
import type {
  HospitalizationChargeCapture,
  HospitalizationNote,
  HospitalizationVitalSigns,
} from './hospitalization-log.ts';
import { HOSPITALIZATION_SCHEMA_VERSION, type Hospitalization } from './hospitalization-record.ts';
import type { TreatmentTask, TreatmentTaskInput } from './treatment-task.ts';

/* What is done for an animal in its stall, each as it changes the stay. */

export function buildStay(input: HospitalizationAdmissionInput): Hospitalization {
  // Runs before any id is made, so an admission with errors leaves nothing behind.
  refuseErrors(validateHospitalizationAdmission(input));
  // Made ahead of the record because the idempotency key is built from it: one stay keeps one key,
  // and another call gets another.
  const id = createId('hosp');
  const now = new Date().toISOString();
  // These three are taken out of the spread, or a blank one would come back in untrimmed through
  // `admission`.
  const { encounterId, encounterNumber, expectedDischargeAt, ...admission } = input;
  return {
    ...admission,
    ...trimmedTexts({ encounterId, encounterNumber, expectedDischargeAt }),
    id,
    schemaVersion: HOSPITALIZATION_SCHEMA_VERSION,
    deletedAt: null,
    responsibleVet: input.responsibleVet.trim(),
    admissionReason: input.admissionReason.trim(),
    suspectedDiagnosis: input.suspectedDiagnosis.trim(),
    status: 'admitted',
    bed: { ...input.bed, status: 'occupied' },
    treatmentTasks: [],
    vitalSigns: [],
    clinicalNotes: [],
    chargeCaptures: [],
    syncStatus: 'pending_create',
    revisionNumber: 0,
    correlationId: createId('corr'),
    idempotencyKey: `hospitalization.admit:${id}`,
    createdAt: now,
    updatedAt: now,
  };
}

export type TaskDetails = Omit<TreatmentTaskInput, 'hospitalizationId'>;

/**
 * The details are spread first, so the new id, the "scheduled" status and the times can't be
 * overridden by them.
 */
export function withTask(stay: Hospitalization, details: TaskDetails): Hospitalization {
  const now = new Date().toISOString();
  const task: TreatmentTask = {
    ...readTaskDetails(details),
    id: createId('htask'),
    status: 'scheduled',
    createdAt: now,
    updatedAt: now,
  };
  return { ...stay, treatmentTasks: [...stay.treatmentTasks, task] };
}

/** `edit` gives the details from the task as it is stored. */
export function withTaskEdited(
  stay: Hospitalization,
  taskId: string,
  edit: (task: TreatmentTask) => TaskDetails,
): Hospitalization {
  return changeTask(stay, taskId, (task) => {
    // Judged on the stored task, before `edit` is asked for anything. A cancelled task may be
    // edited and stays cancelled, as `kept` carries its status.
    if (task.status === 'completed') refuse('Tarefa já administrada não pode ser editada.');
    // Emptied details are left out; what only a newer version knows stays.
    const { route, doseText, productId, serviceId, examId, quantity, unit, unitPrice, ...kept } = task;
    return { ...kept, ...readTaskDetails(edit(task)) };
  });
}

export function withTaskCancelled(stay: Hospitalization, taskId: string, reason = ''): Hospitalization {
  return changeTask(stay, taskId, (task) => {
    if (task.status === 'completed') refuse('Tarefa já administrada não pode ser cancelada.');
    // The reason goes into `completionNote`. A blank one adds no field, so a note that was there
    // before remains.
    return { ...task, status: 'cancelled', ...trimmedTexts({ completionNote: reason }) };
  });
}

/** Unless somebody has given it meanwhile. */
export function withTaskResumed(stay: Hospitalization, taskId: string): Hospitalization {
  // A task in another status keeps it and all its details; only `updatedAt` moves, through
  // `changeTask`.
  return changeTask(stay, taskId, (task) =>
    task.status === 'cancelled' ? { ...task, status: 'scheduled' } : task,
  );
}

export interface TaskCompletion {
  completedBy: string;
  note?: string | undefined;
}

/** Its charge is captured once, however often the task is completed. */
export function withTaskCompleted(
  stay: Hospitalization,
  taskId: string,
  { completedBy, note }: TaskCompletion,
): Hospitalization {
  const completedAt = new Date().toISOString();
  // The task as it was before completion. Given the completed one, `captureCharge` would take it
  // for charged already and never capture anything.
  const before = findTask(stay, taskId);
  // The earlier note is dropped first, so that the reason of a past cancellation doesn't pass for
  // a note on the dose. Completing again replaces the time and the person.
  const completed = changeTask(stay, taskId, ({ completionNote: _earlier, ...task }) => ({
    ...task,
    ...trimmedTexts({ completionNote: note }),
    status: 'completed',
    completedAt,
    completedBy: completedBy.trim(),
  }));
  // Shares `completedAt`, so task and charge carry the same instant.
  const capture = captureCharge(stay, before, completedAt);
  return {
    ...completed,
    ...(capture && { chargeCaptures: [...stay.chargeCaptures, capture] }),
    // A dose written down after the discharge must not put the animal back in its stall.
    ...(isActiveHospitalization(stay) && { status: 'in_treatment' }),
  };
}

export type Reading = Omit<HospitalizationVitalSigns, 'id' | 'recordedAt'>;

export function withReading(stay: Hospitalization, reading: Reading): Hospitalization {
  const { recordedBy, temperatureC, heartRateBpm, respiratoryRateRpm, ...rest } = reading;
  const { capillaryRefillSeconds, painScore, ...texts } = rest;
  // Numbers are named one by one because they can't be trimmed; whatever is left in `texts` is
  // treated as text. A new numeric reading has to be added both here and above.
  const numbers = { temperatureC, heartRateBpm, respiratoryRateRpm, capillaryRefillSeconds, painScore };
  const taken: HospitalizationVitalSigns = {
    ...presentFields(numbers),
    ...trimmedTexts(texts),
    id: createId('hvital'),
    recordedAt: new Date().toISOString(),
    recordedBy: recordedBy.trim(),
  };
  return { ...stay, vitalSigns: [...stay.vitalSigns, taken] };
}

export function withNote(
  stay: Hospitalization,
  note: Pick<HospitalizationNote, 'author' | 'text'> & Partial<HospitalizationNote>,
): Hospitalization {
  // Only author and text are required. Time and category can be given, as `withDischarge` does,
  // but the id is always new.
  const written: HospitalizationNote = {
    id: createId('hnote'),
    occurredAt: note.occurredAt ?? new Date().toISOString(),
    author: note.author.trim(),
    category: note.category ?? 'evolution',
    text: note.text.trim(),
  };
  return { ...stay, clinicalNotes: [...stay.clinicalNotes, written] };
}

/**
 * Signed by whoever wrote it, as every note is: the vet in charge may have been at home. Of an animal that left already
 * only the summary is mended: it didn't leave today.
 */
export function withDischarge(stay: Hospitalization, summary: string, author: string): Hospitalization {
  // It stays in its box: a second tap would say it twice in the report that the owner takes home.
  if (!isActiveHospitalization(stay) && stay.dischargeSummary === summary.trim()) return stay;
  // One instant for the note and for a first discharge. If an animal left on the 3rd and its
  // summary is mended on the 5th, the new note bears the 5th while `dischargedAt` stays on the
  // 3rd.
  const now = new Date().toISOString();
  return {
    ...withNote(stay, { author, text: summary, category: 'discharge', occurredAt: now }),
    status: 'discharged',
    dischargedAt: (!isActiveHospitalization(stay) && stay.dischargedAt) || now,
    dischargeSummary: summary.trim(),
    bed: { ...stay.bed, status: 'cleaning' },
  };
}

function changeTask(
  stay: Hospitalization,
  taskId: string,
  change: (task: TreatmentTask) => TreatmentTask,
): Hospitalization {
  // `updatedAt` comes after the change, so it wins over the one that the task brings along. An
  // unknown id is refused here, before the list is copied.
  const changed = { ...change(findTask(stay, taskId)), updatedAt: new Date().toISOString() };
  return {
    ...stay,
    treatmentTasks: stay.treatmentTasks.map((task) => (task.id === taskId ? changed : task)),
  };
}

function findTask({ treatmentTasks }: Hospitalization, taskId: string): TreatmentTask {
  return treatmentTasks.find(({ id }) => id === taskId) ?? refuse('Tarefa não encontrada.');
}

function captureCharge(
  { chargeCaptures }: Hospitalization,
  task: TreatmentTask,
  capturedAt: string,
): HospitalizationChargeCapture | undefined {
  const { id: sourceTaskId, status, title: description, quantity = 1, unitPrice } = task;
  // Either sign is enough: the task was completed before, or a capture already names it as its
  // source.
  const isCaptured =
    status === 'completed' || chargeCaptures.some((each) => each.sourceTaskId === sourceTaskId);
  // The check for `undefined` repeats part of `isBillableTask` for the compiler, which can't tell
  // from that call that the price is a number. Without a quantity one unit is charged: a price of
  // 9.2 alone gives 1 at 9.2.
  if (isCaptured || !isBillableTask(task) || unitPrice === undefined) return undefined;
  const id = createId('hcapture');
  return {
    id,
    sourceTaskId,
    description,
    quantity,
    unitPrice,
    status: 'captured',
    capturedAt,
    createdAt: capturedAt,
  };
}

export function isBillableTask({ billable, unitPrice }: TreatmentTask): boolean {
  // A price of 0 is still a price and gives a charge of 0; a missing one gives none.
  return billable && isFiniteNumber(unitPrice);
}

function readTaskDetails(details: TaskDetails) {
  const { type, dueAt, billable, inventoryTracked, quantity, unitPrice, ...texts } = details;
  // These three stay in the task even when blank, as ''. The texts left in `optional` lose their
  // field instead: a route of " IV " becomes "IV", and one of only spaces disappears.
  const { title, instructions, assignedTo, ...optional } = texts;
  return {
    ...trimmedTexts(optional),
    ...presentFields({ quantity, unitPrice }),
    type,
    dueAt,
    billable,
    inventoryTracked,
    title: title.trim(),
    instructions: instructions.trim(),
    assignedTo: assignedTo.trim(),
  };
}

/** What is blank is left out of the record. */
function trimmedTexts<Field extends string>(
  texts: { readonly [Name in Field]?: string | undefined },
): { [Name in Field]?: string } {
  // A blank text gets no key, not even an `undefined` one, so spreading the result over a record
  // never wipes what is there. Callers that want the old text gone must take it out first, as
  // `withTaskEdited` does.
  const present: { [Name in Field]?: string } = {};
  for (const name in texts) {
    const text = nonBlankOrAbsent(texts[name])?.trim();
    if (text) present[name] = text;
  }
  return present;
}
