/*
 * Draws one of three views from the state held by useReproductionState: the form for a new ficha,
 * one mare's season, or the worklist. Entry dialog, kept drafts and confirmation work on that same
 * state object.
 */
import { KeptDrafts } from '@/app/record-drafts.tsx';
import { ConfirmDialog } from '@/ui/index.ts';
import { EntryDialog } from './entries/entry-dialog.tsx';
import { FichasWorklist } from './fichas-worklist.tsx';
import { MareSeason } from './mare-season.tsx';
import { NewFicha } from './new-ficha.tsx';
import { useReproductionState } from './use-reproduction-state.ts';
import './reproduction.css';

export function ReproducaoModuleScreen() {
  const screen = useReproductionState();
  // Outside view mode ficha is undefined, so create mode and a season never show together.
  const { shown, ficha, entry } = screen;
  return (
    <>
      {shown.mode === 'create' && <NewFicha screen={screen} typed={shown.typed} />}
      {ficha && <MareSeason key={ficha.id} screen={screen} ficha={ficha} />}
      {shown.mode !== 'create' && !ficha && <FichasWorklist screen={screen} />}
      {ficha && entry && <EntryDialog key={entry.kind} screen={screen} ficha={ficha} {...entry} />}
      <KeptDrafts drafts={screen.drafts} name="seasons" onRestored={screen.handleRestored} />
      <ConfirmDialog {...screen.confirmation.dialog} />
    </>
  );
}
