import type { RecordParts } from '@/sync/model/record-parts.ts';
import type { Hospitalization, HospitalizationChargeCapture, TreatmentTask } from './hospitalization.ts';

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
  return {
    ...merged,
    status: discharged.status,
    bed: discharged.bed,
    ...(discharged.dischargedAt && { dischargedAt: discharged.dischargedAt }),
    ...(discharged.dischargeSummary && { dischargeSummary: discharged.dischargeSummary }),
    treatmentTasks: merged.treatmentTasks.map((task) => findCompleted(task, versions)),
    chargeCaptures: keepOneOfEachTask(merged.chargeCaptures, servers.chargeCaptures),
  };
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
