/*
 * Offers the button that opens the prescription dialog for a visit, and reopens the dialog with
 * the text of a prescription left half written. Both ways meet in one state, which holds whether
 * the dialog is shown and what text it starts from.
 */
import { Pill } from 'lucide-react';
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { findMistypedWeight } from '@/encounters/workspace/model/encounter-form.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { Button, showToast } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { PrescriptionDialog } from './prescription-dialog.tsx';
import { keptFormName } from './use-prescription.ts';

/**
 * Kept outside the component, so it is the same function on every render.
 */
const nowhere = async () => undefined;

/** Writes a prescription for one of the visit's animals. One that was half written comes back with the visit. */
export function PrescriptionButton({ open }: { open: OpenEncounter }) {
  const { user } = useCurrentUser();
  // Null means closed, an empty object opens a new prescription, and an object with typed brings
  // back what was written.
  const [dialog, setDialog] = useState<{ typed?: unknown } | null>(null);
  const isOffered = can(user, 'atendimentos.prescription.issue') && open.animals.length > 0;
  // The hook stands above the early return because React needs the same hooks in the same order on
  // every render. It gets undefined while the button isn't offered or the dialog is already open.
  useFormLeftBehind(keptFormName(open), isOffered && !dialog ? nowhere : undefined, (_none, typed) =>
    setDialog({ typed }),
  );
  if (!isOffered) return null;

  function write() {
    // The weight sets the doses, so a mistyped one has to be corrected in the visit before the
    // dialog opens.
    const mistyped = findMistypedWeight(open.form.form, open.animals);
    if (mistyped) showToast(mistyped, 'warning');
    else setDialog({});
  }

  return (
    <>
      <Button icon={<Pill className="icon" />} onClick={write}>
        Receituário
      </Button>
      {dialog && <PrescriptionDialog {...dialog} open={open} onClose={() => setDialog(null)} />}
    </>
  );
}
