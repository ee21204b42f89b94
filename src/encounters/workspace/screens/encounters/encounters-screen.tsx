import { useState } from 'react';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { scrollContentToTop } from '@/app/navigation.ts';
import { encountersRepository } from '@/container/index.ts';
import { ConfirmDialog, focusScreenFlowAnchor } from '@/ui/index.ts';
import { EncounterWorkspace } from './encounter-workspace.tsx';
import { NewEncounterDialog } from './new-encounter-dialog.tsx';
import { useReopen } from './use-reopen.ts';
import { EncountersWorklist } from './worklist/encounters-worklist.tsx';

interface Selected {
  id: string;
  /** What was typed before the visit was left without a save. */
  typed?: unknown;
}

/** The visits' worklist, or the one visit that is open. */
export function EncountersModuleScreen() {
  const [selected, setSelected] = useState<Selected | null>(null);
  const [lastId, setLastId] = useState<string>();
  const [isCreating, setIsCreating] = useState(false);
  const reopening = useReopen((id) => id !== selected?.id && open({ id }));

  function open(next: Selected) {
    setIsCreating(false);
    setSelected(next);
    setLastId(next.id);
    // At once: a new visit goes down to its first field, which a phone would show no more.
    scrollContentToTop();
  }

  function close() {
    // A visit is long: from its foot one would come back to the oldest visits.
    scrollContentToTop();
    setSelected(null);
    focusScreenFlowAnchor(lastId, 'encounters');
  }

  // Drafts are in no list: they are looked up by their id.
  useFormLeftBehind(
    'encounters',
    selected ? undefined : (id) => encountersRepository.getById(id),
    (encounter, typed) => encounter && open({ id: encounter.id, typed }),
  );

  return (
    <>
      {selected ? (
        <EncounterWorkspace key={selected.id} {...selected} reopening={reopening} onClose={close} />
      ) : (
        <EncountersWorklist
          reopening={reopening}
          lastId={lastId}
          onOpen={(id) => open({ id })}
          onCreate={() => setIsCreating(true)}
        />
      )}
      {isCreating && (
        <NewEncounterDialog onCreated={(id) => open({ id })} onClose={() => setIsCreating(false)} />
      )}
      <ConfirmDialog {...reopening.dialog} />
    </>
  );
}
