import { joinPresent } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { keepEveryEntry, listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import type { HospitalizationChargeCapture, HospitalizationNote } from './hospitalization-log.ts';
import type { Hospitalization } from './hospitalization-record.ts';
import { showDateTime } from './shown-dates.ts';
import type { TreatmentTask } from './treatment-task.ts';

/** What two people can do for one animal in its stall without getting in each other's way. */
export const STAY_PARTS: RecordParts = {
  entries: ['treatmentTasks', 'vitalSigns', 'clinicalNotes', 'chargeCaptures'],
  // Nothing here may wait for somebody to choose: a dose that was given would look open until then.
  texts: [],
  together: [
    ['status', 'dischargedAt', 'dischargeSummary', 'bed'],
    ['encounterId', 'encounterNumber'],
  ],
};

interface StayVersions {
  own: Hospitalization;
  servers: Hospitalization;
  areStamped: boolean;
}

/** What was done stays done, whoever wrote what later: a dose would be given again, an animal back in its stall. */
export function keepWhatWasDone(merged: Hospitalization, versions: StayVersions): Hospitalization {
  const { own, servers } = versions;
  const discharged = [merged, servers, own].find(({ status }) => status === 'discharged') ?? merged;
  const captures = keepEveryEntry(merged.chargeCaptures, own.chargeCaptures);
  const tasks = keepEveryEntry(merged.treatmentTasks, own.treatmentTasks);
  const treatmentTasks = tasks.map((task) => findCompleted(task, versions));
  return {
    ...merged,
    status: discharged.status,
    bed: discharged.bed,
    ...(discharged.dischargedAt && { dischargedAt: discharged.dischargedAt }),
    ...(discharged.dischargeSummary && { dischargeSummary: discharged.dischargeSummary }),
    treatmentTasks,
    vitalSigns: keepEveryEntry(merged.vitalSigns, own.vitalSigns),
    clinicalNotes: keepEveryEntry(
      merged.clinicalNotes,
      own.clinicalNotes,
      listOvertaken(treatmentTasks, versions),
    ),
    chargeCaptures: keepOneOfEachTask(captures, servers.chargeCaptures),
  };
}

/**
 * A task has one signature, and one order. Whoever gave the same dose at another device may have doubled it, or changed it
 * to another one: that must not vanish.
 */
function listOvertaken(tasks: readonly TreatmentTask[], versions: StayVersions): HospitalizationNote[] {
  const { own, servers, areStamped } = versions;
  const crossed = listCrossedTexts(own, servers, { ...STAY_PARTS, texts: ['treatmentTasks'] });
  return tasks
    .filter(({ id }) => crossed.includes(`treatmentTasks.${id}`))
    .flatMap((task) => {
      const others = [own, servers].flatMap(({ treatmentTasks }) =>
        treatmentTasks.filter(({ id }) => id === task.id),
      );
      const given = others.filter(
        ({ status, completedAt }) => status === 'completed' && completedAt !== task.completedAt,
      );
      // Earlier programs send whole stays as they last saw them.
      const changed = areStamped
        ? others.filter((other) => describeOrder(other) !== describeOrder(task))
        : [];
      return [...given.map(describeSecondDose), ...changed.map((other) => describeOtherOrder(other, task))];
    });
}

function describeSecondDose({
  id,
  title,
  completedAt = '',
  completedBy = '',
  completionNote = '',
}: TreatmentTask) {
  const text = `${title}: também registrada como concluída em outro aparelho. Confira se foi feita duas vezes. ${completionNote}`;
  return {
    id: `hnote_${id}_${completedAt}`,
    occurredAt: completedAt,
    author: completedBy,
    category: 'alert',
    text: text.trim(),
  } satisfies HospitalizationNote;
}

/** Under the name that the order has in the plan: the other one may prescribe another medicine. */
function describeOtherOrder(other: TreatmentTask, { title }: TreatmentTask) {
  const { id, updatedAt } = other;
  return {
    id: `hnote_${id}_${updatedAt}`,
    occurredAt: updatedAt,
    author: '',
    category: 'alert',
    text: `${title}: em outro aparelho esta ordem ficou assim: ${describeOrder(other)}. Confira qual vale.`,
  } satisfies HospitalizationNote;
}

function describeOrder(task: TreatmentTask): string {
  const { title, status, doseText, quantity = 1, unit, route, dueAt, instructions } = task;
  return joinPresent([
    status === 'cancelled' && 'cancelada',
    title,
    doseText,
    unit && `${formatNumberInput(quantity)} ${unit}`,
    route,
    showDateTime(dueAt),
    instructions,
  ]);
}

function findCompleted(task: TreatmentTask, { own, servers }: StayVersions): TreatmentTask {
  if (task.status === 'completed') return task;
  const versions = [servers, own].flatMap(({ treatmentTasks }) => treatmentTasks);
  return versions.find(({ id, status }) => id === task.id && status === 'completed') ?? task;
}

/** Two devices that completed one task have each captured its charge. */
function keepOneOfEachTask(
  captures: readonly HospitalizationChargeCapture[],
  servers: readonly HospitalizationChargeCapture[],
): HospitalizationChargeCapture[] {
  const kept = new Map([...captures, ...servers].map(({ sourceTaskId, id }) => [sourceTaskId, id] as const));
  return captures.filter(({ sourceTaskId, id }) => kept.get(sourceTaskId) === id);
}
