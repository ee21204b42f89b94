/*
 * Asks before a client's personal data is erased, and runs the use case on confirmation. A truthy
 * result from attempt closes the dialog and shows a toast; otherwise the dialog stays, ready to be
 * confirmed again.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/index.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';
import { ConfirmDialog, showToast } from '@/ui/index.ts';

interface AnonymizeClientDialogProps {
  client: Client;
  onClose: () => void;
}

/** Stays open when nothing was erased. */
export function AnonymizeClientDialog({ client, onClose }: AnonymizeClientDialogProps) {
  const { user } = useCurrentUser();
  const [isRunning, setIsRunning] = useState(false);

  async function anonymize() {
    // Without a user the permissions are an empty list, so the use case gets an array in either
    // case.
    const input = { clientId: client.id, userPermissions: user?.permissionSnapshot ?? [] };
    setIsRunning(true);
    const done = await attempt(
      () => clientsUseCases.anonymizeClient.execute(input),
      'Não foi possível anonimizar os dados do titular.',
    );
    // Cleared before the outcome is looked at, so the button works again if the dialog stays open.
    setIsRunning(false);
    if (!done) return;
    onClose();
    showToast('Dados pessoais do titular anonimizados (LGPD).', 'success');
  }

  // An empty display name falls back as well, which ?? would let through into the question.
  const name = clientDisplayName(client) || 'este cliente';
  return (
    <ConfirmDialog
      open
      title="Anonimizar dados do titular (LGPD)?"
      description={`Isto remove DEFINITIVAMENTE os dados pessoais de ${name} (nome, documento, contato, endereço e anotações). Os registros fiscais e clínicos (atendimentos, cobranças, notas) são PRESERVADOS por obrigação legal, mas deixam de identificar o titular. Esta ação não pode ser desfeita.`}
      confirmLabel={isRunning ? 'Anonimizando...' : 'Anonimizar'}
      confirmLoading={isRunning}
      onConfirm={anonymize}
      onCancel={onClose}
    />
  );
}
