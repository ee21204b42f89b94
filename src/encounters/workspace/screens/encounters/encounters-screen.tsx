import { useState } from 'react';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { scrollToTopNextFrame } from '@/app/navigation.ts';
import { encountersRepository } from '@/container/index.ts';
import { Button, Page, PageHeader } from '@/ui/index.ts';
import { EncounterWorkspace } from './encounter-workspace.tsx';
import { NewEncounterDialog } from './new-encounter-dialog.tsx';

interface Selected {
  id: string;
  /** What was typed before the visit was left without a save. */
  typed?: unknown;
}

/** The visits' worklist, or the one visit that is open. */
export function EncountersModuleScreen() {
  const [selected, setSelected] = useState<Selected | null>(null);
  const [isCreating, setIsCreating] = useState(false);

  function open(next: Selected) {
    setIsCreating(false);
    setSelected(next);
    scrollToTopNextFrame();
  }

  // Drafts are in no list: they are looked up by their id.
  useFormLeftBehind(
    'encounters',
    selected ? undefined : (id) => encountersRepository.getById(id),
    (encounter, typed) => encounter && open({ id: encounter.id, typed }),
  );

  if (selected) {
    return <EncounterWorkspace key={selected.id} {...selected} onClose={() => setSelected(null)} />;
  }
  return (
    <>
      <Page>
        <PageHeader
          title="Atendimentos"
          actions={
            <Button tone="primary" onClick={() => setIsCreating(true)}>
              Novo atendimento
            </Button>
          }
        />
      </Page>
      {isCreating && (
        <NewEncounterDialog onCreated={(id) => open({ id })} onClose={() => setIsCreating(false)} />
      )}
    </>
  );
}
