/*
 * Lays out one stay: the treatment plan in one column, signs, notes, charges and discharge in the
 * other. StayRecord holds which task is being edited and which one the signs are linked to, and
 * its handlers let a button in a task list steer a form elsewhere on the page. Half-typed input
 * lives in screen.drafts under the stay's id and a name, and both states are restored from there
 * when the record mounts.
 */
import { ArrowLeft, Printer } from 'lucide-react';
import { useRef, useState } from 'react';
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { showRefusal } from '@/app/outcomes.ts';
import { useSettling } from '@/app/settling.ts';
import { useHasRoomForBoth, useIsPhone } from '@/app/window-width.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import type { TreatmentTask } from '@/clinical/model/treatment-task.ts';
import { formatDateTimeBR, joinPresent } from '@/lib/formats.ts';
import { asPlainObject, firstNonBlankText } from '@/lib/values.ts';
import { Button, IconButton } from '@/ui/index.ts';
import { DischargeForm } from './discharge-form.tsx';
import { DueTasks } from './due-tasks.tsx';
import { NoteForm } from './note-form.tsx';
import { ReadingForm, SIGNS_TASK } from './reading-form.tsx';
import { StayAlerts } from './stay-alerts.tsx';
import { StayCharges } from './stay-charges.tsx';
import { editName, TaskForm } from './task-form.tsx';
import { TaskList } from './task-list.tsx';
import type { HospitalState } from './use-hospital-state.ts';

interface StayRecordProps {
  screen: HospitalState;
  stay: Hospitalization;
}

/**
 * One stay with all that can be done for it. It lives as long as the stay shows: what is edited or linked here never
 * reaches another animal.
 */
export function StayRecord({ screen, stay }: StayRecordProps) {
  // Takes the first task of the plan that has a draft under its edit name; anything but undefined
  // counts as one. It runs at mount and again after an edit ends, so another waiting edit is taken
  // up next.
  const findHalfEdited = () =>
    stay.treatmentTasks.find((task) => screen.drafts.read(stay.id, editName(task)) !== undefined);
  // Holds the task as it stood when the edit began. A later change to the stay does not replace
  // it, so the form keeps its starting point.
  const [edited, setEdited] = useState(findHalfEdited);
  // Passed as a function, so the draft is read at mount alone; afterwards the link changes through
  // carryOut and the form's onUnlink.
  const [linkedTaskId, setLinkedTaskId] = useState(findSignsTask);
  const signs = useRef<HTMLElement>(null);
  const form = useRef<HTMLElement>(null);
  // Follows the entries of the stay, and both task lists receive the resulting class.
  const settlingClass = useSettling(describeEntries(stay));

  /** The task that half-typed signs were for. */
  function findSignsTask() {
    const { linkedTaskId: taskId } = asPlainObject(screen.drafts.read(stay.id, SIGNS_TASK));
    // The link comes back only if the task is still in the plan and still scheduled. One completed
    // or cancelled in the meantime gives undefined, and the signs open without a link.
    return stay.treatmentTasks.find(({ id, status }) => id === taskId && status === 'scheduled')?.id;
  }

  // There are three ways out. A task with an unsaved edit is refused, a vitals task is linked to
  // the signs form without being completed here, and any other task is completed at once.
  function carryOut(task: TreatmentTask) {
    // "Concluir" also reads as the end of an edit: the dose would count as given, as it stood before.
    if (screen.drafts.read(stay.id, editName(task)) !== undefined) {
      // Brings the form into view, so the reader sees the edit that the refusal speaks of.
      edit(task);
      return showRefusal(
        'Esta ordem tem uma alteração não salva. Salve ou cancele a edição antes de concluir.',
      );
    }
    // A vitals task needs its readings, so it goes on to the signs form instead of being ticked
    // off.
    if (task.type !== 'vitals') return screen.completeTask(stay, task.id);
    screen.select(stay.id);
    setLinkedTaskId(task.id);
    signs.current?.scrollIntoView({ block: 'start' });
    return undefined;
  }

  // Setting the task changes the key of TaskForm, so the form mounts afresh with this task's
  // fields and nothing typed for another order is carried over.
  function edit(task: TreatmentTask) {
    screen.select(stay.id);
    setEdited(task);
    form.current?.scrollIntoView({ block: 'center' });
  }

  // Serves the form when an edit is saved or dropped, and the list when a task is cancelled, which
  // may be a different task from the one in the form. With drafts for A and B and A in the form,
  // ending A moves the form on to B, while ending B clears its draft and leaves A alone.
  function endEdit(id: string) {
    // Must come before the search below, which would otherwise find the same task again.
    screen.drafts.keep(stay.id, editName({ id }), null);
    if (id === edited?.id) setEdited(findHalfEdited);
  }

  // One bundle for both lists, so they agree on the linked task, the settling class and what
  // carrying out means.
  const tasks = { screen, stay, linkedTaskId, settlingClass, onCarryOut: carryOut };
  return (
    <article className="stay-record">
      <StayHead screen={screen} stay={stay} />
      <StayAlerts stay={stay} stays={screen.stays} />
      <div className="stay-columns">
        <div className="stay-column">
          <DueTasks {...tasks} />
          <section ref={form} className="stay-new-task">
            <TaskForm
              key={edited?.id ?? 'new'}
              screen={screen}
              stay={stay}
              edited={edited}
              onDone={() => edited && endEdit(edited.id)}
            />
          </section>
          <TaskList {...tasks} onEdit={edit} onCancelled={endEdit} />
        </div>
        <div className="stay-column">
          <section ref={signs} className="stay-signs">
            <ReadingForm
              screen={screen}
              stay={stay}
              linkedTaskId={linkedTaskId}
              onUnlink={() => setLinkedTaskId(undefined)}
            />
          </section>
          <NoteForm screen={screen} stay={stay} />
          <StayCharges stay={stay} />
          <DischargeForm screen={screen} stay={stay} />
        </div>
      </div>
    </article>
  );
}

/** Not by its revision, which also counts what a sync does: seconds after the signs, a dose could not be ticked off. */
function describeEntries({ treatmentTasks, vitalSigns, clinicalNotes }: Hospitalization): string {
  // Two tasks, three readings and one note give both update times followed by "3 1". Touching a
  // task changes its time, and adding a reading or a note changes a count.
  const changes = treatmentTasks.map(({ updatedAt }) => updatedAt);
  return [...changes, vitalSigns.length, clinicalNotes.length].join(' ');
}

/**
 * The way back appears only where board and record do not fit side by side. It closes the record
 * without clearing the selection.
 */
function StayHead({ screen, stay }: StayRecordProps) {
  const isPhone = useIsPhone();
  const hasRoomForBoth = useHasRoomForBoth();
  const { ward, bed, isolationRequired } = stay;
  return (
    <header className="stay-head">
      <div className="stay-head__top">
        {!hasRoomForBoth && (
          <IconButton
            icon={<ArrowLeft className="icon icon--20" />}
            label="Voltar ao mural"
            onClick={() => screen.setIsOpened(false)}
          />
        )}
        <p>
          <b>Ficha de internação</b>{' '}
          {!isPhone &&
            'Plano terapêutico, execução, sinais vitais, evolução e alta com histórico cronológico imutável.'}
        </p>
        {isPhone ? (
          <IconButton
            icon={<Printer className="icon icon--20" />}
            label="Imprimir relatório"
            onClick={() => screen.print(stay)}
          />
        ) : (
          <Button icon={<Printer className="icon" />} onClick={() => screen.print(stay)}>
            Imprimir relatório
          </Button>
        )}
      </div>
      <h2>
        {stay.animalName || 'Animal sem nome'}{' '}
        <span className="stay-head__owner">
          {!isPhone && '— '}
          {stay.clientName}
        </span>
      </h2>
      <StaticFields
        inRows={isPhone}
        fields={[
          ['Admissão', joinPresent([formatDateTimeBR(stay.admittedAt), stay.admissionReason])],
          [
            'Responsável / hipótese',
            [
              firstNonBlankText(stay.responsibleVet, 'Não informado'),
              firstNonBlankText(stay.suspectedDiagnosis, 'Sem hipótese registrada'),
            ].join(' · '),
          ],
          ['Localização', joinPresent([ward.name, bed.label, isolationRequired && 'isolamento'])],
        ]}
      />
    </header>
  );
}
