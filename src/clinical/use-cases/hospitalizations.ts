/*
 * Carries out the acts on an animal's stay, from admission to discharge. Most acts go through
 * `inTransaction`, which checks the right and opens the transaction, and through `change`, which
 * applies a function of the stay model to the stored stay. Admission takes its own path, as it has
 * no stored stay to change. Refusals thrown on the way come back as an answer with `success:
 * false`, while other errors reject. Several acts also capture an audit event inside the same
 * transaction.
 */
import type { AuditCaptureInput, AuditWriter } from '@/audit/model/event.ts';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import {
  assertDischargeSummary,
  assertNoOtherActiveHospitalization,
  HOSPITALIZATIONS_KEY,
  type HospitalizationAdmissionInput,
  hospitalizationRowKey,
  ownerOfPatient,
} from '../model/hospitalization.ts';
import type { HospitalizationNote } from '../model/hospitalization-log.ts';
import { type Hospitalization, normalizeHospitalizationList } from '../model/hospitalization-record.ts';
import {
  buildStay,
  type Reading,
  type TaskCompletion,
  type TaskDetails,
  withDischarge,
  withNote,
  withReading,
  withTask,
  withTaskCancelled,
  withTaskCompleted,
  withTaskEdited,
  withTaskResumed,
} from '../model/stay-acts.ts';
import type { TreatmentTask } from '../model/treatment-task.ts';

const EDIT = 'internacao.record.edit';
const EXECUTE = 'internacao.task.execute';
const DISCHARGE = 'internacao.discharge.execute';

interface HospitalizationsDependencies {
  /**
   * Holds both the single list of earlier versions and one row for each stay, under different
   * keys.
   */
  values: Stores['appStateKV'];
  animals: Pick<Stores['animals'], 'getById'>;
  records: Pick<RecordWriters, 'hospitalizations'>;
  audit: AuditWriter;
  /** With the tables that a change of a stay writes. */
  transaction: TransactionRunner;
  /** Moves the list that earlier versions kept; does nothing once there is none. */
  moveStaysIntoRows: () => Promise<void>;
  /**
   * Asked anew at each act, so a change of user or rights counts from the next call on.
   */
  getCurrentUser: () => UserSnapshot | null;
}

/** The clinic's stays. Each change is made to the stay as it is stored by then, and gives it back. */
export class Hospitalizations {
  private readonly deps: HospitalizationsDependencies;

  constructor(deps: HospitalizationsDependencies) {
    this.deps = deps;
  }

  /**
   * Hands out the stays page by page, so a caller can stop early without loading the rest.
   */
  async *pages(): AsyncGenerator<Hospitalization[]> {
    const { values, transaction, moveStaysIntoRows } = this.deps;
    // The check outside keeps ordinary reads free of a transaction. Two callers may both see the
    // old list; the later move then finds none and does nothing. `admit` reaches this line inside
    // its own transaction, so `run` has to bear being nested.
    if ((await values.get(HOSPITALIZATIONS_KEY)) !== null) await transaction.run(moveStaysIntoRows);
    for await (const rows of values.pagesUnder(hospitalizationRowKey(''))) {
      yield normalizeHospitalizationList(rows.map(({ value }) => value));
    }
  }

  /**
   * Wraps the one row in a list to use the same normalizer as `pages`. What that drops comes out
   * as undefined, which `find` turns into a refusal.
   */
  async getById(id: string): Promise<Hospitalization | undefined> {
    return normalizeHospitalizationList([await this.deps.values.get(hospitalizationRowKey(id))])[0];
  }

  /** Looks for another active stay of the animal in the same transaction: two windows would admit it twice. */
  admit(input: HospitalizationAdmissionInput) {
    return answer(() =>
      this.deps.transaction.run(async () => {
        const stay = buildStay(input);
        // Has to come before the `put`, and is also where the right is checked, because `admit`
        // doesn't go through `inTransaction`.
        await this.assertMayAdmit(input.animalId);
        const admitted = await this.deps.records.hospitalizations.put(stay);
        await this.audit(admitted, 'internacao.admit', {
          animalId: stay.animalId,
          clientId: stay.clientId,
          ward: stay.ward.id,
          bed: stay.bed.id,
          triageLevel: stay.triageLevel,
        });
        return { stay: admitted };
      }),
    );
  }

  /**
   * Passes silently or throws. It reads on until a page holds an active stay of the animal, so an
   * admission that is allowed goes through all pages.
   */
  async assertMayAdmit(animalId: string): Promise<void> {
    requirePermission(this.deps.getCurrentUser(), EDIT);
    for await (const stays of this.pages()) assertNoOtherActiveHospitalization(stays, animalId);
  }

  /** All of a prescription or nothing: half of one would be doubled by the next try. */
  addTasks(id: string, tasks: readonly TaskDetails[]) {
    return this.inTransaction(EDIT, async () => {
      // Makes an unknown id a refusal even when `tasks` is empty, and is then what an empty
      // prescription gives back.
      let stay = await this.find(id);
      // One after the other, since each change builds on what the one before stored. Two tasks
      // raise the revision by two.
      for (const task of tasks) stay = await this.change(id, (stored) => withTask(stored, task));
      return stay;
    });
  }

  /** `edit` gives the details from the task as it is stored by then. */
  updateTask(id: string, taskId: string, edit: (task: TreatmentTask) => TaskDetails) {
    return this.inTransaction(EDIT, async () => {
      const stay = await this.change(id, (stored) => withTaskEdited(stored, taskId, edit));
      // Taken from the changed stay, so the audit shows the title after the edit.
      const title = stay.treatmentTasks.find((task) => task.id === taskId)?.title;
      await this.audit(stay, 'internacao.task.updated', { taskId, title });
      return stay;
    });
  }

  cancelTask(id: string, taskId: string) {
    return this.inTransaction(EDIT, async () => {
      const stay = await this.change(id, (stored) => withTaskCancelled(stored, taskId));
      await this.audit(stay, 'internacao.task.cancelled', { taskId });
      return stay;
    });
  }

  /** Takes a cancellation back. */
  resumeTask(id: string, taskId: string) {
    return this.inTransaction(EDIT, async () => {
      const stay = await this.change(id, (stored) => withTaskResumed(stored, taskId));
      await this.audit(stay, 'internacao.task.updated', { taskId, status: 'scheduled' });
      return stay;
    });
  }

  completeTask(id: string, taskId: string, completion: TaskCompletion) {
    return this.inTransaction(EXECUTE, () => this.complete(id, taskId, completion));
  }

  /** With the task that asked for it, if any: the reading without it would be taken again. */
  recordReading(id: string, reading: Reading, taskId?: string) {
    // Needs the right to edit and, when a task is given, the right to execute as well. If
    // `complete` refuses, the transaction takes the reading back too.
    return this.inTransaction(EDIT, async () => {
      const stay = await this.change(id, (stored) => withReading(stored, reading));
      // The completed stay already contains the reading, as both changes go to the same stored
      // row.
      return taskId ? this.complete(id, taskId, { completedBy: reading.recordedBy }) : stay;
    });
  }

  addNote(id: string, note: Pick<HospitalizationNote, 'author' | 'text'>) {
    return this.inTransaction(EDIT, () => this.change(id, (stored) => withNote(stored, note)));
  }

  /** Also of a stay that has ended: its summary may be mended. */
  discharge(id: string, summary: string) {
    return this.inTransaction(DISCHARGE, async () => {
      assertDischargeSummary(summary);
      // The summary is signed with the name of whoever is signed in, or with 'Equipe' when there
      // is no name.
      const author = this.deps.getCurrentUser()?.fullName ?? 'Equipe';
      // Read beforehand because the function given to `change` is synchronous and can't wait for
      // the animal.
      const patient = await this.deps.animals.getById((await this.find(id)).animalId);
      // The owner is merged in before the discharge is applied. `ownerOfPatient` gets the stay as
      // stored, so that mending the summary of an ended stay doesn't hand it to a later owner.
      const stay = await this.change(id, (stored) =>
        withDischarge({ ...stored, ...ownerOfPatient(stored, patient) }, summary, author),
      );
      const { animalId, dischargedAt } = stay;
      await this.audit(stay, 'internacao.discharge', { animalId, dischargedAt }, 'confidential');
      return stay;
    });
  }

  private async complete(id: string, taskId: string, completion: TaskCompletion): Promise<Hospitalization> {
    // Checked here again for `recordReading`, which has only asked for the right to edit.
    requirePermission(this.deps.getCurrentUser(), EXECUTE);
    // The count before the change is the index at which a new charge would land. With none before
    // and one after, index 0 holds it; on a repeated completion the count is 1 before and after,
    // index 1 is empty, and the audit says that nothing was captured. This relies on charges being
    // appended.
    const captured = (await this.find(id)).chargeCaptures.length;
    const stay = await this.change(id, (stored) => withTaskCompleted(stored, taskId, completion));
    const capture = stay.chargeCaptures[captured];
    await this.audit(stay, 'internacao.task.completed', {
      taskId,
      completedBy: completion.completedBy.trim(),
      chargeCaptured: capture !== undefined,
      ...(capture && {
        chargeDescription: capture.description,
        chargeQuantity: capture.quantity,
        chargeUnitPrice: capture.unitPrice,
      }),
    });
    return stay;
  }

  /**
   * The right is checked before the transaction opens, so a refused user causes no reads or writes
   * of stays. The result is wrapped as `stay` only once `run` has finished.
   */
  private inTransaction(right: PermissionCode, work: () => Promise<Hospitalization>) {
    return answer(async () => {
      requirePermission(this.deps.getCurrentUser(), right);
      return { stay: await this.deps.transaction.run(work) };
    });
  }

  /**
   * The record writer supplies the stay as stored at the time of the write. Callers must work on
   * that argument and not on a copy they read earlier.
   */
  private change(id: string, change: (stay: Hospitalization) => Hospitalization): Promise<Hospitalization> {
    return this.deps.records.hospitalizations.change(id, (stored) => change(stored ?? refuseUnknown()));
  }

  private async find(id: string): Promise<Hospitalization> {
    return (await this.getById(id)) ?? refuseUnknown();
  }

  /**
   * Records the act under the stay's id. `sensitivity` is left out, not set to undefined, when the
   * caller gives none.
   */
  private async audit(
    { id }: Hospitalization,
    eventType: string,
    payload: PlainObject,
    sensitivity?: AuditCaptureInput['sensitivity'],
  ): Promise<void> {
    const user = this.deps.getCurrentUser();
    await this.deps.audit.capture({
      entityName: 'hospitalization',
      entityId: id,
      aggregateId: id,
      eventType,
      actor: { id: user?.id ?? 'unknown', login: user?.login, role: user?.role },
      module: 'internacao',
      origin: 'web',
      syncStatus: 'queued',
      retentionClass: 'regulated',
      payload,
      ...(sensitivity && { sensitivity }),
    });
  }
}

/**
 * The return type `never` lets callers write `?? refuseUnknown()` and go on with a stay that is
 * certainly there.
 */
function refuseUnknown(): never {
  refuse('Internação não encontrada.');
}
