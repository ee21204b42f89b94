import { listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import type {
  Hospitalization,
  HospitalizationChargeCapture,
  HospitalizationNote,
  TreatmentTask,
} from './hospitalization.ts';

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
}

/** What was done stays done, whoever wrote what later: a dose would be given again, an animal back in its stall. */
export function keepWhatWasDone(merged: Hospitalization, versions: StayVersions): Hospitalization {
  const { own, servers } = versions;
  const discharged = [merged, servers, own].find(({ status }) => status === 'discharged') ?? merged;
  const treatmentTasks = merged.treatmentTasks.map((task) => findCompleted(task, versions));
  return {
    ...merged,
    ...noteSecondDoses({ ...merged, treatmentTasks }, versions),
    status: discharged.status,
    bed: discharged.bed,
    ...(discharged.dischargedAt && { dischargedAt: discharged.dischargedAt }),
    ...(discharged.dischargeSummary && { dischargeSummary: discharged.dischargeSummary }),
    treatmentTasks,
    chargeCaptures: keepOneOfEachTask(merged.chargeCaptures, servers.chargeCaptures),
  };
}

/** A task has one signature. Whoever gave the same dose at another device may have doubled it: that must not vanish. */
function noteSecondDoses(
  merged: Hospitalization,
  { own, servers }: StayVersions,
): Pick<Hospitalization, 'clinicalNotes' | 'fieldHlc'> {
  const crossed = listCrossedTexts(own, servers, { ...STAY_PARTS, texts: ['treatmentTasks'] });
  const clinicalNotes = [...merged.clinicalNotes];
  const fieldHlc = { ...merged.fieldHlc };
  for (const { id, completedAt } of merged.treatmentTasks) {
    const part = `treatmentTasks.${id}`;
    const versions = [own, servers].map((stay) => stay.treatmentTasks.find((task) => task.id === id));
    const second = versions.find((task) => task?.completedAt !== completedAt);
    const isDouble = versions.every((task) => task?.status === 'completed') && crossed.includes(part);
    if (!second || !isDouble) continue;
    const note = describeSecondDose(second);
    clinicalNotes.push(note);
    fieldHlc[`clinicalNotes.${note.id}`] = own.fieldHlc?.[part] ?? '';
  }
  return { clinicalNotes, fieldHlc };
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
