/*
 * Records the vital signs of a stay, either on their own or as the answer to a task that asked for
 * them. With a linkedTaskId the reading and the completion of the task go to storage in one call,
 * and a charge is posted afterwards. The caller owns the link, and this form asks for its end
 * through onUnlink. Typed values and the link are kept among the drafts of the stay, so that both
 * return together.
 */
import { useEffect, useEffectEvent } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useDraftedForm } from '@/app/record-drafts.tsx';
import { useSettling } from '@/app/settling.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { createReadingForm, READING_NUMBERS, readReading } from '@/clinical/model/reading-form.ts';
import { hospitalizations } from '@/container/clinical.ts';
import { Button, FormErrorSummary, FormGrid, StatusMark, VitalSignField } from '@/ui/index.ts';
import { type HospitalState, tell } from './use-hospital-state.ts';

interface ReadingFormProps {
  screen: HospitalState;
  stay: Hospitalization;
  /** The task that asked for the reading: both are stored together. */
  linkedTaskId: string | undefined;
  /**
   * Called by the user's own unlinking and after each successful save, so it must bear being
   * called with no task linked.
   */
  onUnlink: () => void;
}

/** Among the drafts of a stay. */
export const SIGNS_TASK = 'signsTask';

/**
 * The const assertion keeps the exact names, so each can index READING_NUMBERS and name a field of
 * the form.
 */
const SMALL_NUMBERS = ['temperatureC', 'heartRateBpm', 'respiratoryRateRpm'] as const;

/**
 * Pairs of field and label, in display order. Names found in READING_NUMBERS take their label from
 * there and get the decimal keyboard; the others are free text.
 */
const FURTHER_SIGNS = [
  ['mucousMembrane', 'Mucosas'],
  ['capillaryRefillSeconds', READING_NUMBERS.capillaryRefillSeconds],
  ['intestinalMotility', 'Motilidade intestinal'],
  ['hydrationStatus', 'Hidratação'],
  ['appetite', 'Apetite'],
  ['fecesUrine', 'Fezes / Urina'],
  ['locomotion', 'Locomoção'],
  ['painScore', READING_NUMBERS.painScore],
] as const;

export function ReadingForm({ screen, stay, linkedTaskId, onUnlink }: ReadingFormProps) {
  const { user } = useCurrentUser();
  const form = useDraftedForm(screen.drafts, {
    id: stay.id,
    name: 'reading',
    createForm: () => createReadingForm(),
  });

  // Also a condition for keeping the link: a task chosen without anything typed leaves no draft
  // behind.
  const { hasChanges } = form;
  // A second tap or Enter would ask who took the signs that were just saved: they would be typed again.
  const settlingClass = useSettling(form.opened);

  // Half-typed signs come back with their task: saved without it, they would be taken again.
  useEffect(
    () => screen.drafts.keep(stay.id, SIGNS_TASK, hasChanges && linkedTaskId ? { linkedTaskId } : null),
    [screen.drafts, stay.id, hasChanges, linkedTaskId],
  );

  // An effect event sees the current form and user without making the effect depend on them.
  // Otherwise each keystroke could run it again and refill a name the user has just erased.
  const proposeReader = useEffectEvent(() => {
    // A name already there wins, be it typed or brought back by a draft.
    if (form.form.recordedBy.trim()) return;
    // Not the vet in charge, who is at home while a nurse takes the signs at four.
    form.countAsLoaded({ recordedBy: user?.fullName ?? '' });
  });
  useEffect(() => {
    // A reading without a task gets no proposed name.
    if (linkedTaskId) proposeReader();
  }, [linkedTaskId]);

  async function save() {
    // Without a linked task the last argument is undefined and only the reading is recorded.
    const saved = await form.save(
      () => hospitalizations.recordReading(stay.id, readReading(form.form), linkedTaskId),
      'Falha ao registrar sinais vitais.',
    );
    // A failed save leaves both the typed values and the link as they are.
    if (!saved) return;
    screen.show(saved.stay);
    form.open(createReadingForm());
    onUnlink();
    // linkedTaskId is still the value from the render in which save was started, so onUnlink just
    // above doesn't take it away. The charge comes after the save because it works on the stored
    // stay; its text is added to the message, or nothing without a task.
    const charge = linkedTaskId ? await screen.postCharge(saved.stay, linkedTaskId) : '';
    tell(
      linkedTaskId ? `Sinais vitais registrados e tarefa concluída.${charge}` : 'Sinais vitais registrados.',
    );
  }

  // While settlingClass is set the button has no click handler, which stops the second tap without
  // showing it as disabled. Its label and tone tell whether saving will also complete a task.
  return (
    <>
      <h3>Sinais vitais e evolução</h3>
      {linkedTaskId && (
        <p className="linked-task">
          <StatusMark tone="info">
            Preenchendo a ficha de uma tarefa de sinais vitais. Ao salvar, os valores são registrados e a
            tarefa é concluída.
          </StatusMark>{' '}
          <Button size="sm" tone="ghost" onClick={onUnlink}>
            Desvincular
          </Button>
        </p>
      )}
      <FormErrorSummary errors={form.errors} />
      <FormGrid>
        <TextField {...form.proposed('recordedBy')} className="c12" label="Registrado por" />
        <div className="vital-numbers">
          {SMALL_NUMBERS.map((name) => (
            <VitalSignField key={name} {...form.field(name)} label={READING_NUMBERS[name]} />
          ))}
        </div>
        {FURTHER_SIGNS.map(([name, label]) => (
          <TextField
            key={name}
            {...form.field(name)}
            className="c6"
            label={label}
            inputMode={name in READING_NUMBERS ? 'decimal' : 'text'}
          />
        ))}
        <TextField {...form.field('notes')} label="Observações" rows={3} />
      </FormGrid>
      <Button
        tone={linkedTaskId ? 'primary' : 'secondary'}
        className={settlingClass}
        loading={form.saving}
        disabled={!screen.canEdit}
        title={screen.canEdit ? undefined : 'Sem permissão para registrar sinais vitais.'}
        onClick={settlingClass ? undefined : save}
      >
        {linkedTaskId ? 'Salvar sinais e concluir tarefa' : 'Registrar sinais vitais'}
      </Button>
    </>
  );
}
