/*
 * Takes the discharge summary of a stay and passes it to screen.discharge. The text is held as a
 * draft of that stay, and after a successful discharge it is marked as loaded instead of being
 * cleared.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { useDraftedForm } from '@/app/record-drafts.tsx';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { Button, InlineEmptyState } from '@/ui/index.ts';
import type { HospitalState } from './use-hospital-state.ts';

export function DischargeForm({ screen, stay }: { screen: HospitalState; stay: Hospitalization }) {
  // The stay's id and this name together tell the draft apart from the note and the reading of the
  // same stay.
  const form = useDraftedForm(screen.drafts, {
    id: stay.id,
    name: 'discharge',
    createForm: () => ({ summary: '' }),
    staysOpen: true,
  });
  const { summary } = form.form;

  // When the discharge doesn't succeed, countAsLoaded is skipped, so the summary still counts as
  // unsaved.
  async function save() {
    // The summary stays in its box, but is no longer lost with it.
    if (await screen.discharge(stay, summary)) form.countAsLoaded({ summary });
  }

  return (
    <section className="stay-discharge">
      <h3>Alta</h3>
      {!screen.canDischarge && (
        <InlineEmptyState tone="warning">
          Você não tem permissão para registrar alta de internação.
        </InlineEmptyState>
      )}
      <TextField
        {...form.field('summary')}
        label="Resumo de alta"
        rows={4}
        helper="Inclua diagnóstico final, condutas, medicações para casa, retorno e orientações ao proprietário."
      />
      <Button
        disabled={!screen.canDischarge}
        title={screen.canDischarge ? undefined : 'Sem permissão para registrar alta.'}
        onClick={save}
      >
        Registrar alta
      </Button>
    </section>
  );
}
