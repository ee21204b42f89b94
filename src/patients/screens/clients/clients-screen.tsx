import { useState } from 'react';
import type { Client } from '@/patients/model/client.ts';
import { ConfirmDialog } from '@/ui/index.ts';
import { AnonymizeClientDialog } from './anonymize-client-dialog.tsx';
import { ClientMergeDialog } from './client-merge-dialog.tsx';
import { ClientRecord } from './client-record.tsx';
import { ClientsWorklist } from './clients-worklist.tsx';
import { useClients } from './use-clients.ts';
import './clients.css';

export function ClientsModuleScreen() {
  const screen = useClients();
  // Above list and record: a merge closes the record of the client that it archives, and still has to end.
  const [merging, setMerging] = useState<Client | null>(null);
  const [anonymizing, setAnonymizing] = useState<Client | null>(null);
  return (
    <>
      {screen.mode === 'list' ? (
        <ClientsWorklist screen={screen} />
      ) : (
        <ClientRecord screen={screen} mode={screen.mode} onMerge={setMerging} onAnonymize={setAnonymizing} />
      )}
      {merging && (
        <ClientMergeDialog
          baseClient={merging}
          candidates={screen.clients}
          onClose={() => setMerging(null)}
        />
      )}
      {anonymizing && <AnonymizeClientDialog client={anonymizing} onClose={() => setAnonymizing(null)} />}
      <ConfirmDialog {...screen.confirmation.dialog} />
    </>
  );
}
