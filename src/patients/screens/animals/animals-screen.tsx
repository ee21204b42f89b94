/*
 * Puts the animals page together: the worklist, at most one of the record and form dialogs, and
 * the confirmation dialog. All of them work on the one state object created here.
 */
import { AnimalFormDialog } from '@/patients/widgets/animal-form/animal-form-dialog.tsx';
import { ConfirmDialog } from '@/ui/index.ts';
import { AnimalRecordDialog } from './animal-record-dialog.tsx';
import { AnimalsWorklist } from './animals-worklist.tsx';
import { useAnimalsState } from './use-animals-state.ts';
import './animals.css';

export function AnimalsModuleScreen() {
  const screen = useAnimalsState();
  const { dialog } = screen;
  // The dialog state holds only an id, so the record shows the animal's current data and
  // disappears if it leaves the list. Searching `animals` instead of `filtered` keeps it open
  // whatever the filters say.
  const opened =
    dialog?.kind === 'record' ? screen.animals.find(({ id }) => id === dialog.animalId) : undefined;
  return (
    <>
      <AnimalsWorklist screen={screen} />
      {opened && <AnimalRecordDialog screen={screen} animal={opened} />}
      {dialog?.kind === 'form' && (
        <AnimalFormDialog
          title={dialog.animal ? 'Editar animal' : 'Novo animal'}
          animal={dialog.animal}
          typed={dialog.typed}
          animals={screen.animals}
          clients={screen.clients}
          hasCoOwners
          onSaved={screen.handleSaved}
          onClose={screen.closeDialog}
        />
      )}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </>
  );
}
