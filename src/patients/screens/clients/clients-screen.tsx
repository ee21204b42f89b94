import { ConfirmDialog } from '@/ui/index.ts';
import { ClientRecord } from './client-record.tsx';
import { ClientsWorklist } from './clients-worklist.tsx';
import { useClients } from './use-clients.ts';
import './clients.css';

export function ClientsModuleScreen() {
  const screen = useClients();
  return (
    <>
      {screen.mode === 'list' ? (
        <ClientsWorklist screen={screen} />
      ) : (
        <ClientRecord screen={screen} mode={screen.mode} />
      )}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </>
  );
}
