/*
 * Adds a clinical note to a stay. The text is kept as a draft under the stay's id until it is
 * stored; then the screen gets the updated stay and the box is emptied.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useDraftedForm } from '@/app/record-drafts.tsx';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { hospitalizations } from '@/container/clinical.ts';
import { Button } from '@/ui/index.ts';
import { type HospitalState, tell } from './use-hospital-state.ts';

/**
 * Used for the first opening and again after a save, giving a fresh object each time.
 */
const createForm = () => ({ text: '' });

export function NoteForm({ screen, stay }: { screen: HospitalState; stay: Hospitalization }) {
  const { user } = useCurrentUser();
  const form = useDraftedForm(screen.drafts, { id: stay.id, name: 'note', createForm });
  const { text } = form.form;

  async function save() {
    // A note of spaces alone is dropped without a message. Otherwise the text is sent as typed,
    // untrimmed.
    if (!text.trim()) return;
    // The author is stored as a name, with a general word when no user name is known.
    const note = { author: user?.fullName ?? 'Equipe', text };
    const saved = await form.save(
      () => hospitalizations.addNote(stay.id, note),
      'Falha ao registrar evolução.',
    );
    // After a failed save the text stays in the box for another try.
    if (!saved) return;
    screen.show(saved.stay);
    form.open(createForm());
    tell('Evolução clínica registrada.');
  }

  return (
    <section className="stay-note">
      <TextField {...form.field('text')} label="Evolução clínica / passagem de plantão" rows={4} />
      <Button
        loading={form.saving}
        disabled={!screen.canEdit}
        title={screen.canEdit ? undefined : 'Sem permissão para registrar evolução.'}
        onClick={save}
      >
        Adicionar evolução
      </Button>
    </section>
  );
}
