/*
 * Shows the open tasks of an active stay for the next 24 hours, first as marks on a time line and
 * then as a list with a button for each. The same moment, screen.now, selects the tasks, gives
 * their status and anchors the line, so a task can't look late in one place and pending in the
 * other. Carrying a task out is left to the caller through onCarryOut.
 */
import { isActiveHospitalization, taskStatusIn } from '@/clinical/model/hospitalization.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { showTime } from '@/clinical/model/shown-dates.ts';
import {
  describeDose,
  listTasksDueWithin,
  type TreatmentTask,
  treatmentTaskStatusLabel,
  treatmentTaskTypeLabel,
} from '@/clinical/model/treatment-task.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { Button, InlineEmptyState, joinClassNames, StatusMark, ToneMark, toneClass } from '@/ui/index.ts';
import { taskTone } from './stay-tones.ts';
import type { HospitalState } from './use-hospital-state.ts';

export interface TasksProps {
  screen: HospitalState;
  stay: Hospitalization;
  /** The task whose signs are being taken. */
  linkedTaskId: string | undefined;
  /** One that is done leaves its place to the next. */
  settlingClass: string | undefined;
  /**
   * The result is ignored, so an async handler fits too.
   */
  onCarryOut: (task: TreatmentTask) => unknown;
}

/**
 * Milliseconds in one hour: 24 of them are the span of the axis.
 */
const HOUR_MS = 3_600_000;

/** What is open for the next 24 hours, with all that is overdue. */
export function DueTasks({ screen, stay, linkedTaskId, settlingClass, onCarryOut }: TasksProps) {
  const { now } = screen;
  // Back the next day, an animal has two records: the doses of the ended one, which still are in its plan, are not due.
  const due = isActiveHospitalization(stay) ? listTasksDueWithin(stay, now) : [];
  return (
    <section>
      <h3>Mapa de execução (próximas 24h)</h3>
      {due.length === 0 && (
        <InlineEmptyState>Nenhuma tarefa pendente nas próximas 24 horas.</InlineEmptyState>
      )}
      {due.length > 0 && <DayAxis stay={stay} tasks={due} now={now} />}
      <ul className={settlingClass}>
        {due.map((task) => {
          const status = taskStatusIn(stay, task, now);
          // Date.parse gives NaN for a text that isn't a date. Such a task keeps its row, but
          // without a time of day.
          const isDated = !Number.isNaN(Date.parse(task.dueAt));
          const dose = describeDose(task);
          return (
            <li key={task.id} className={joinClassNames('due-task', task.id === linkedTaskId && 'is-linked')}>
              <time dateTime={task.dueAt}>
                {isDated && showTime(task.dueAt)}
                <small>{formatDateBR(task.dueAt)}</small>
              </time>
              <div className="task-text">
                <b>
                  {treatmentTaskTypeLabel(task.type)} — {task.title}
                </b>
                {dose && <strong>{dose}</strong>}
                <span>
                  <StatusMark tone={taskTone(status)}>{treatmentTaskStatusLabel(status)}</StatusMark>{' '}
                  {task.assignedTo || 'sem responsável'}
                </span>
              </div>
              <TaskButton screen={screen} task={task} onCarryOut={onCarryOut} />
            </li>
          );
        })}
      </ul>
    </section>
  );
}

interface TaskButtonProps extends Pick<TasksProps, 'screen' | 'onCarryOut'> {
  task: TreatmentTask;
  /**
   * Takes the button back to the ghost tone, for places where it shouldn't stand out.
   */
  isQuiet?: boolean;
}

/**
 * Both labels lead to the same onCarryOut with the whole task, so the caller must tell vitals from
 * the rest. The aria-label adds title and time, since many buttons share the same visible word.
 */
export function TaskButton({ screen, task, onCarryOut, isQuiet }: TaskButtonProps) {
  const label = task.type === 'vitals' ? 'Preencher sinais' : 'Concluir';
  return (
    <Button
      size="sm"
      tone={isQuiet ? 'ghost' : 'secondary'}
      className="task-button"
      disabled={!screen.canExecute}
      title={screen.canExecute ? undefined : 'Sem permissão para concluir tarefa clínica.'}
      aria-label={`${label}: ${task.title}, ${showTime(task.dueAt)}`}
      onClick={() => onCarryOut(task)}
    >
      {label}
    </Button>
  );
}

interface DayAxisProps {
  stay: Hospitalization;
  tasks: readonly TreatmentTask[];
  now: string;
}

/** The coming day as a line: decoration, since the list gives every time. */
function DayAxis({ stay, tasks, now }: DayAxisProps) {
  const start = Date.parse(now);
  // Percent from the left edge. The strip before it is room for overdue tasks.
  const nowAt = 10;
  // The 24 hours are spread over the 90% right of now. A task due in 12 hours stands at 10 + 0.5 ×
  // 90 = 55%, one due in 24 hours at 100%. One hour late gives 10 − 3.75 = 6.25%; from 1.6 hours
  // on, late marks gather at the 4% limit, which keeps them on the axis.
  const place = (time: number) =>
    `${Math.max(4, nowAt + ((time - start) / (24 * HOUR_MS)) * (100 - nowAt))}%`;
  // Ticks lie about 6, 12 and 18 hours ahead, cut down to the full local hour. At 14:40 the first
  // falls on 20:40 and becomes 20:00, which is 5 h 20 min ahead and so stands at 10 + 20 = 30%.
  const hours = [6, 12, 18].map((hour) => {
    const tick = new Date(start + hour * HOUR_MS);
    tick.setMinutes(0, 0, 0);
    return tick;
  });
  return (
    <div className="day-axis" aria-hidden="true">
      <i className="day-axis__now" style={{ left: `${nowAt}%` }} />
      <span className="day-axis__hour is-now" style={{ left: `${nowAt}%` }}>
        {showTime(now)}
      </span>
      {hours.map((hour) => (
        <span key={hour.getTime()} className="day-axis__hour" style={{ left: place(hour.getTime()) }}>
          {showTime(hour.toISOString())}
        </span>
      ))}
      {tasks.map((task) => {
        // Worked out as in the list, so the mark and the row of a task have the same tone.
        const tone = taskTone(taskStatusIn(stay, task, now));
        // A task whose date can't be read gives NaN, which falls back to the present moment
        // instead of yielding an invalid position.
        return (
          <b
            key={task.id}
            className={joinClassNames('day-axis__mark', toneClass(tone))}
            style={{ left: place(Date.parse(task.dueAt) || start) }}
          >
            <ToneMark tone={tone} />
          </b>
        );
      })}
    </div>
  );
}
