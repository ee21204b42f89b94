/*
 * One set of fields serves two forms: NewTask orders one or more doses, and EditedTask changes a
 * single order. Both keep what is typed in screen.drafts, store it through form.save, pass the
 * stored stay to screen.show and report with tell. TaskFields shows fields according to what the
 * form already holds, and SaveTask adds the permission check and the pause after a form opens.
 */
import { useMemo } from 'react';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { DoseField } from '@/app/fields/dose-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useDraftedForm } from '@/app/record-drafts.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { useSettling } from '@/app/settling.ts';
import type { CatalogChoice } from '@/clinical/model/catalog-choices.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { showDateTime } from '@/clinical/model/shown-dates.ts';
import {
  asksForDose,
  asksForItem,
  changeDose,
  changeTaskType,
  createTaskForm,
  describeSavedTasks,
  layTaskOver,
  planDoses,
  readPrescription,
  readTask,
  type TaskForm as TaskFormFields,
  taskToForm,
  warnOfOrder,
} from '@/clinical/model/task-form.ts';
import { TASK_TYPE_LABELS, type TreatmentTask } from '@/clinical/model/treatment-task.ts';
import { hospitalizations } from '@/container/clinical.ts';
import { pluralize } from '@/lib/formats.ts';
import { ActionBar, Button, DateField, FormErrorSummary, FormGrid } from '@/ui/index.ts';
import { CatalogPicker, useCatalogChoices } from './catalog-picker.tsx';
import { type HospitalState, tell } from './use-hospital-state.ts';

/**
 * The empty key makes "no route" a choice of its own, shown as a dash.
 */
const ROUTES: Readonly<Record<string, string>> = {
  '': '—',
  PO: 'PO (oral)',
  IV: 'IV',
  IM: 'IM',
  SC: 'SC',
  'IV-CRI': 'IV-CRI (infusão contínua)',
  IN: 'Intranasal',
  Tópico: 'Tópico',
  Outra: 'Outra',
};

/**
 * Two keys steer the form: once hides everything about repetition, and custom adds the field for
 * the interval in hours.
 */
const FREQUENCIES = {
  once: 'Única',
  sid: '1×/dia (24/24h)',
  bid: '2×/dia (12/12h)',
  tid: '3×/dia (8/8h)',
  qid: '4×/dia (6/6h)',
  custom: 'A cada X horas',
} as const;

interface TaskFormProps {
  screen: HospitalState;
  stay: Hospitalization;
  /** The task to edit, as it stood when the form opened. */
  edited: TreatmentTask | undefined;
  /**
   * Called after an edit is stored and by its cancel button. NewTask does not use it, as it opens
   * an empty form by itself.
   */
  onDone: () => void;
}

/**
 * Two components instead of one with conditions, since each mode sets up its draft and its way of
 * saving differently.
 */
export function TaskForm({ edited, ...props }: TaskFormProps) {
  return edited ? <EditedTask {...props} edited={edited} /> : <NewTask {...props} />;
}

function NewTask({ screen, stay }: Omit<TaskFormProps, 'edited'>) {
  // The draft belongs to the stay, so an order begun for one patient waits there while another
  // shows.
  const form = useDraftedForm(screen.drafts, { id: stay.id, name: 'task', createForm: createTaskForm });
  const choices = useCatalogChoices();
  // A fresh form is made on each render just for the time it proposes now. Only an untouched form
  // takes it over; once something is typed, the due time stays as the user saw it.
  const { dueAt } = createTaskForm();
  // The screen stays open all night: a task prescribed at three must not be due since yesterday.
  if (!form.hasChanges && form.form.dueAt !== dueAt) form.countAsLoaded({ dueAt });

  async function save() {
    // Without a stored result the function ends early, and the form keeps what was typed for
    // another try.
    const saved = await form.save(async () => {
      const tasks = readPrescription(form.form);
      const answer = await hospitalizations.addTasks(stay.id, tasks);
      // The tasks travel with the successful answer because the message below describes what was
      // ordered, and the stay alone does not tell which tasks are new.
      return answer.success ? { ...answer, tasks } : answer;
    }, 'Falha ao registrar tarefa.');
    if (!saved) return;
    screen.show(saved.stay);
    // Worded from the form as it was typed, before the next step opens an empty one.
    tell(describeSavedTasks(form.form, saved.tasks, findItem(choices, form.form)));
    form.open(createTaskForm());
  }

  return (
    <>
      <h3>Adicionar tarefa terapêutica</h3>
      <TaskFields form={form} choices={choices} isNew />
      <SaveTask screen={screen} form={form} label="Registrar tarefa" onSave={save} />
    </>
  );
}

/**
 * Gives undefined when no item is linked or the choices do not hold it, so callers must cope with
 * a missing item.
 */
const findItem = (choices: readonly CatalogChoice[], { catalogItemId }: TaskFormFields) =>
  choices.find(({ id }) => id === catalogItemId);

/** Under which the half-typed edit of a task waits while another patient shows. */
export const editName = ({ id }: Pick<TreatmentTask, 'id'>) => `edit ${id}`;

function EditedTask({ screen, stay, edited, onDone }: TaskFormProps & { edited: TreatmentTask }) {
  // The name contains the task's id, so half-typed edits of several orders can wait side by side
  // in one stay.
  const form = useDraftedForm(screen.drafts, {
    id: stay.id,
    name: editName(edited),
    // Starts from the task as it stood when the edit began, not from the latest one in the stay.
    createForm: () => taskToForm(edited),
    isEdit: true,
  });
  const choices = useCatalogChoices();

  async function save() {
    // The update is a function of the stored task: the typed values are laid over what is stored
    // at that moment, not over the copy the form opened with.
    const saved = await form.save(
      (_changes, typed) =>
        hospitalizations.updateTask(stay.id, edited.id, (stored) => readTask(layTaskOver(stored, typed))),
      'Falha ao registrar tarefa.',
    );
    if (!saved) return;
    screen.show(saved.stay);
    // As it now stands: of what a colleague changed meanwhile, the form knows nothing.
    const task = saved.stay.treatmentTasks.find(({ id }) => id === edited.id);
    // The old task is passed along so the warning can compare before and after. If the order is no
    // longer in the stay, the message goes out without a warning.
    tell(`Ordem atualizada.${task ? warnOfOrder(task, findItem(choices, form.form), edited) : ''}`);
    // Comes last because it clears the draft and takes this form off the screen.
    onDone();
  }

  return (
    <>
      <h3>Editar ordem</h3>
      <TaskFields form={form} choices={choices} />
      <SaveTask screen={screen} form={form} label="Salvar alteração" onSave={save}>
        <Button disabled={form.saving} onClick={onDone}>
          Cancelar edição
        </Button>
      </SaveTask>
    </>
  );
}

interface SaveTaskProps {
  screen: HospitalState;
  form: RecordForm<TaskFormFields>;
  label: string;
  onSave: () => unknown;
  /**
   * Further buttons beside the main one, such as the one that drops an edit.
   */
  children?: React.ReactNode;
}

function SaveTask({ screen, form, label, onSave, children }: SaveTaskProps) {
  // Tied to the opening of the form, so the pause starts again when NewTask opens an empty form
  // after saving. While there is a class, the button has no click handler, which stops the
  // keyboard too.
  const settlingClass = useSettling(form.opened);
  return (
    <ActionBar className={settlingClass}>
      <Button
        tone="primary"
        loading={form.saving}
        disabled={!screen.canEdit}
        title={screen.canEdit ? undefined : 'Sem permissão para editar o plano terapêutico.'}
        // The class holds up taps alone: a second Enter would order what the emptied form offers.
        onClick={settlingClass ? undefined : onSave}
      >
        {label}
      </Button>
      {children}
    </ActionBar>
  );
}

interface TaskFieldsProps {
  form: RecordForm<TaskFormFields>;
  choices: readonly CatalogChoice[];
  /**
   * Left out for an edit, which concerns a single dose: frequency, duration and planned times then
   * do not appear.
   */
  isNew?: boolean;
}

function TaskFields({ form, choices, isNew = false }: TaskFieldsProps) {
  const task = form.form;
  // Looked up on every render and handed to the handlers for type and dose, so both work with the
  // item linked at that moment.
  const item = findItem(choices, task);
  // A new order with bid is repeated: the date becomes the start, and duration and planned times
  // appear. With once, or in an edit whatever its frequency, the date is the due time and those
  // fields are gone.
  const isRepeated = isNew && task.frequency !== 'once';
  return (
    <>
      <FormErrorSummary errors={form.errors} />
      <FormGrid>
        <CodeSelect
          {...form.field('type')}
          className="c5"
          label="Tipo"
          labels={TASK_TYPE_LABELS}
          onChange={(type) => form.update((typed) => changeTaskType(typed, type, item))}
        />
        <TextField
          {...(isNew ? form.proposed('title') : form.field('title'))}
          className="c7"
          label="Título"
        />
        {asksForItem(task) && <CatalogPicker form={form} choices={choices} item={item} />}
        {asksForDose(task) && (
          <>
            <DoseField
              {...form.field('doseText')}
              className="c7"
              label="Dose"
              placeholder="ex.: 1,1 mg/kg · 500 mg · 2 mL"
              onChange={(dose) => form.update((typed) => changeDose(typed, dose, item))}
            />
            <CodeSelect {...form.field('route')} className="c5" label="Via" labels={ROUTES} />
          </>
        )}
        <DateField
          {...form.field('dueAt')}
          className={isNew ? 'c7' : 'c6'}
          withTime
          label={isRepeated ? 'Início (1ª aplicação)' : 'Vencimento'}
        />
        {isNew && (
          <CodeSelect {...form.field('frequency')} className="c5" label="Frequência" labels={FREQUENCIES} />
        )}
        {isRepeated && task.frequency === 'custom' && (
          <TextField
            {...form.field('customIntervalHours')}
            className="c6"
            label="Intervalo (horas)"
            inputMode="numeric"
            isNumber
          />
        )}
        {isRepeated && (
          <TextField
            {...form.field('durationDays')}
            className="c6"
            label="Duração (dias)"
            inputMode="numeric"
            isNumber
          />
        )}
        <TextField {...form.field('assignedTo')} className={isNew ? '' : 'c6'} label="Responsável" />
        {isRepeated && <PlannedTimes form={task} />}
        <TextField {...form.field('instructions')} label="Instruções" rows={3} />
        <fieldset className="task-capture">
          <legend className="erp-field__label">Captura operacional</legend>
          <CheckboxField {...form.field('billable')}>Cobrável</CheckboxField>
          <CheckboxField {...form.field('inventoryTracked')}>Afeta estoque</CheckboxField>
        </fieldset>
      </FormGrid>
    </>
  );
}

/**
 * Of six planned times the first four are written out, followed by an ellipsis, while the count
 * still says six. Exactly four show without the ellipsis.
 */
const SHOWN_TIMES = 4;

function PlannedTimes({ form }: { form: TaskFormFields }) {
  // Planned again when the form object changes, so the preview follows what is typed before
  // anything is saved.
  const { times, warning } = useMemo(() => planDoses(form), [form]);
  // Without planned times the whole line is left out, so a warning appears only beside times.
  if (times.length === 0) return null;
  return (
    <p className="planned-times">
      Gera <b>{pluralize(times.length, 'aplicação', 'aplicações')}</b>:{' '}
      {times.slice(0, SHOWN_TIMES).map(showDateTime).join(' · ')}
      {times.length > SHOWN_TIMES && ' …'}
      {warning}
    </p>
  );
}
