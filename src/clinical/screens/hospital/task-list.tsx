/*
 * Shows the whole plan in order of due time, with dose, instructions, completion and, for open
 * tasks, the buttons to edit, cancel or carry out. It keeps no state: cancelling goes through the
 * screen, and the rest goes to handlers given by the parent. The status is worked out against the
 * screen's clock, so a task can turn late while the list is on display.
 */
import { Pencil } from 'lucide-react';
import { taskStatusIn } from '@/clinical/model/hospitalization.ts';
import {
  describeCompletion,
  describeDose,
  type TreatmentTask,
  treatmentTaskStatusLabel,
  treatmentTaskTypeLabel,
} from '@/clinical/model/treatment-task.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { Button, IconButton, InlineEmptyState, joinClassNames, StatusMark } from '@/ui/index.ts';
import { TaskButton, type TasksProps } from './due-tasks.tsx';
import { taskTone } from './stay-tones.ts';

interface TaskListProps extends TasksProps {
  onEdit: (task: TreatmentTask) => void;
  /**
   * Called after a cancellation has succeeded. The parent then drops any half-typed edit of that
   * task, so its form does not stay open for a cancelled order.
   */
  onCancelled: (taskId: string) => void;
}

/** The whole treatment plan, done and open. */
export function TaskList({ screen, stay, settlingClass, onCarryOut, onEdit, onCancelled }: TaskListProps) {
  // Sorts a copy, since the array belongs to the stay that other components read too. Comparing
  // text gives the order of time as long as all due times share one sortable format:
  // "2024-05-01T08:00" comes before "2024-05-01T20:00".
  const tasks = stay.treatmentTasks.toSorted((a, b) => compareCodeUnits(a.dueAt, b.dueAt));
  return (
    <section className="stay-plan">
      <h3>Tarefas programadas</h3>
      {!screen.canExecute && (
        <InlineEmptyState tone="warning">
          Você não tem permissão para executar (concluir) tarefas clínicas.
        </InlineEmptyState>
      )}
      {tasks.length === 0 && <InlineEmptyState>Nenhuma tarefa terapêutica programada.</InlineEmptyState>}
      <ul className={settlingClass}>
        {tasks.map((task) => {
          // Asked of the stay and the clock together, as the stored status alone does not take the
          // current time into account.
          const status = taskStatusIn(stay, task, screen.now);
          // Only completed and cancelled close a task. Any other status, skipped included, keeps
          // the buttons.
          const isOpen = status !== 'completed' && status !== 'cancelled';
          const dose = describeDose(task);
          const completion = describeCompletion(task);
          return (
            <li key={task.id} className={joinClassNames('plan-task', !isOpen && 'is-done')}>
              <div className="task-text">
                <b>
                  {treatmentTaskTypeLabel(task.type)} — {task.title}
                </b>
                <span>
                  {formatDateTimeBR(task.dueAt)} · {task.assignedTo || 'sem responsável'}
                </span>
                <span>
                  {dose && <strong>{dose} </strong>}
                  {task.instructions || 'Sem instruções.'}
                </span>
                {completion && <span>{completion}</span>}
              </div>
              <StatusMark tone={taskTone(status)}>{treatmentTaskStatusLabel(status)}</StatusMark>
              {isOpen && (
                <div className="plan-task__actions">
                  <IconButton
                    icon={<Pencil className="icon" />}
                    label={`Editar ${task.title}`}
                    title="Editar"
                    disabled={!screen.canEdit}
                    onClick={() => onEdit(task)}
                  />
                  <Button
                    size="sm"
                    tone="ghost"
                    disabled={!screen.canEdit}
                    aria-label={`Cancelar ${task.title}`}
                    onClick={async () => {
                      // Waits for the answer: if the cancellation does not go through, the draft
                      // and the open form stay as they are.
                      if (await screen.cancelTask(stay, task.id)) onCancelled(task.id);
                    }}
                  >
                    Cancelar
                  </Button>
                  <TaskButton screen={screen} task={task} onCarryOut={onCarryOut} isQuiet />
                </div>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
