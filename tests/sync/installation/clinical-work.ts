/*
 * Simulates work that adds to or alters something inside a larger record: the readings, notes and
 * doses of a hospital stay, and the covers in a mare's record. For a stay, `variety` chooses the
 * deed. What was done is reported through `entryOf` as an entry to look for, without a state
 * before. `readStay` serves the comparison of devices instead and reduces a stored stay to what
 * they share.
 */
import { normalizeHospitalization } from '@/clinical/model/hospitalization-record.ts';
import { createCoverForm, withCover } from '@/clinical/model/reproduction-forms.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS } from '@/clinical/model/wards.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import { aUserWho } from '../../support/records.ts';
import type { Edit, Work } from './work.ts';

const VET = aUserWho('internacao.record.edit', 'internacao.task.execute', 'internacao.discharge.execute');

/** Readings, doses and notes for animals in their stalls; here and there one is discharged. */
export function workOnStays({ hospitalizations, authService }: ClinicContainer): Work {
  // Nobody signs in to these devices.
  authService.getCurrentUserSnapshot = () => VET;
  const listIds = async () => {
    const ids: string[] = [];
    for await (const stays of hospitalizations.pages()) ids.push(...stays.map(({ id }) => id));
    return ids;
  };
  // The limits are tried in ascending order, so each deed owns the span above the previous limit:
  // 0.3 writes a note, 0.5 orders a dose, 0.68 discharges the animal. From 0.7 on, the deed
  // concerns a dose that the stay already has.
  async function act(id: string, text: string, variety: number): Promise<Edit | null> {
    const author = 'Ana';
    if (variety < 0.25)
      return entryOf(await hospitalizations.recordReading(id, { recordedBy: author, notes: text }), text);
    if (variety < 0.4) return entryOf(await hospitalizations.addNote(id, { author, text }), text);
    if (variety < 0.65) return entryOf(await hospitalizations.addTasks(id, [aDose(text)]), text);
    if (variety < 0.7) return entryOf(await hospitalizations.discharge(id, text), text);
    const stay = await hospitalizations.getById(id);
    // A scheduled dose is preferred; without one the first task is taken, whatever its status. A
    // stay that is unknown or has no tasks yields null.
    const open = stay?.treatmentTasks.find(({ status }) => status === 'scheduled') ?? stay?.treatmentTasks[0];
    if (!open) return null;
    if (variety < 0.8) await hospitalizations.updateTask(id, open.id, ({ title }) => aDose(title));
    // This limit also covers the values below 0.8: at 0.75 the dose is updated and then cancelled,
    // at 0.82 it is only cancelled.
    if (variety < 0.85) await hospitalizations.cancelTask(id, open.id);
    // Null means here that there is no entry to look for, not that the stay was left alone.
    if (variety < 0.85) return null;
    // The entry names the task instead of the text, so two devices that complete the same dose
    // report the same entry.
    return entryOf(
      await hospitalizations.completeTask(id, open.id, { completedBy: author }),
      `completed ${open.id}`,
    );
  }
  return {
    listIds,
    async save(id, text, variety) {
      if (id) return act(id, text, variety);
      return entryOf(await hospitalizations.admit(anAdmission(text)), text);
    },
  };
}

/** Covers of mares whose season is known already. */
export function workOnCovers({ reproductionFichas, reproducaoKV }: ClinicContainer): Work {
  return {
    listIds: async () => (await reproducaoKV.list()).map(({ key }) => key),
    async save(id, text) {
      // A cover needs a record to go into, so a null id does nothing.
      if (!id) return null;
      const saved = await reproductionFichas.change(id, (ficha) =>
        withCover(ficha, { ...createCoverForm(), observacoes: text }),
      );
      // `entryOf` reads only the id and the date, so the mare's record can be passed where a stay
      // is expected.
      return saved.success ? entryOf({ success: true, stay: saved.ficha }, text) : null;
    },
  };
}

/** What the stay says to all devices alike. */
export function readStay(value: unknown) {
  // Normalizing comes first, so that stored values of any shape are compared in one form. The two
  // fields taken out may differ between devices that otherwise agree.
  const { revisionNumber: _count, syncStatus: _own, ...stay } = normalizeHospitalization(value);
  return stay;
}

type Answer = { success: true; stay: { id: string; updatedAt: string } } | { success: false };

/**
 * A refused deed gives null. The text of `after` stays empty because what was written is in
 * `entry`.
 */
function entryOf(answer: Answer, entry: string): Edit | null {
  if (!answer.success) return null;
  const { id, updatedAt } = answer.stay;
  return { id, before: null, after: { text: '', updatedAt }, entry };
}

function anAdmission(animalName: string): Parameters<ClinicContainer['hospitalizations']['admit']>[0] {
  const [ward] = DEFAULT_WARDS;
  const [bed] = DEFAULT_BEDS;
  // The first ward and the first bed may be undefined to the compiler; this check also narrows
  // both for the admission below.
  if (!ward || !bed) throw new Error('There is nowhere to put the animal.');
  return {
    ...{ animalId: animalName, animalName, clientId: 'ana', clientName: 'Ana', responsibleVet: 'Ana' },
    ...{
      admissionReason: 'Cólica',
      suspectedDiagnosis: '',
      triageLevel: 'routine',
      isolationRequired: false,
    },
    ...{ ward, bed, admittedAt: new Date().toISOString() },
  };
}

function aDose(title: string): Parameters<ClinicContainer['hospitalizations']['addTasks']>[1][number] {
  return {
    ...{ type: 'medication', title, instructions: '', assignedTo: '', dueAt: new Date().toISOString() },
    ...{ billable: true, inventoryTracked: false, unitPrice: 10 },
  };
}
