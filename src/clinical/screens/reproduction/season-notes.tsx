/*
 * Edits and saves the free text of one season while the ficha may change underneath. The text is a
 * draft kept under the ficha's id, and a save lays it over the stored ficha through screen.change.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { useDraftedForm } from '@/app/record-drafts.tsx';
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import { FICHA_PARTS } from '@/clinical/model/reproduction-parts.ts';
import { layChangesOver } from '@/sync/model/record-parts.ts';
import { Button, Section, showToast } from '@/ui/index.ts';
import { NOT_SAVED, NOTES, type ReproductionState, SAVED } from './use-reproduction-state.ts';

/** The free text of a season. What is being written here stays, whatever else changes in the ficha. */
export function SeasonNotes({ screen, ficha }: { screen: ReproductionState; ficha: ReproductionFicha }) {
  const form = useDraftedForm(screen.drafts, {
    id: ficha.id,
    name: NOTES,
    createForm: () => ({ observacoes: ficha.observacoes }),
    staysOpen: true,
  });
  // Runs while rendering: as long as nothing is typed, a text that arrived from elsewhere becomes
  // the loaded one. Once something is typed, this is skipped and the typed words stay.
  if (!form.hasChanges && form.form.observacoes !== ficha.observacoes) {
    form.countAsLoaded({ observacoes: ficha.observacoes });
  }

  async function save() {
    let stored = form.opened;
    const saved = await form.save(
      (_changes, edited) =>
        screen.change(ficha.id, (current) => {
          // Taken from the ficha handed in by the change, not from the prop, which may be older.
          // After a failed save it becomes the new base.
          stored = { observacoes: current.observacoes };
          return { ...current, ...layChangesOver(stored, edited, FICHA_PARTS) };
        }),
      NOT_SAVED,
    );
    if (saved) showToast(SAVED, 'success');
    // Somebody else's words now show beside the field: the next save is made knowing them.
    else form.countAsLoaded(stored);
  }

  return (
    <Section title="Recomendações / Observações">
      <TextField {...form.field('observacoes')} aria-label="Recomendações / Observações" rows={4} />
      <Button className="mare-season__save" loading={form.saving} onClick={save}>
        {form.saving ? 'Salvando...' : 'Salvar observações'}
      </Button>
    </Section>
  );
}
