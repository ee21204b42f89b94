/*
 * Builds the clients screen around one state object that is created here and handed down. The open
 * mode decides whether the list or the record is mounted, never both. The merge dialog and the
 * confirmation are rendered beside either.
 */
import { ConfirmDialog } from '@/ui/index.ts';
import { ClientMergeDialog } from './client-merge-dialog.tsx';
import { ClientRecord } from './client-record.tsx';
import { ClientsWorklist } from './clients-worklist.tsx';
import { useClientsState } from './use-clients-state.ts';
import './clients.css';

export function ClientsModuleScreen() {
  const screen = useClientsState();
  return (
    <>
      {screen.open.mode === 'list' ? (
        <ClientsWorklist screen={screen} />
      ) : (
        <ClientRecord screen={screen} mode={screen.open.mode} />
      )}
      {screen.merging && (
        <ClientMergeDialog
          baseClient={screen.merging}
          candidates={screen.clients}
          onClose={screen.closeMerge}
        />
      )}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </>
  );
}
