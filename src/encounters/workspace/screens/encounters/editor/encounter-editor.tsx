import { TextField } from '@/app/fields/text-field.tsx';
import { Button, FootBar, Page } from '@/ui/index.ts';
import type { OpenEncounter } from './open-encounter.ts';

/** The visit with all its sections, in the order in which a visit goes. */
export function EncounterEditor({ open }: { open: OpenEncounter }) {
  return (
    <Page className="encounter">
      <TextField {...open.form.field('clinicalRecord.anamnesis')} label="S — Anamnese" rows={4} />
      <FootBar>
        <Button onClick={open.leave}>Atendimentos</Button>
        <Button onClick={open.saveDraft}>Salvar</Button>
      </FootBar>
    </Page>
  );
}
