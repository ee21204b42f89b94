/*
 * Picks the one restore dialog that fits the state of the backup screen, or none. The checks run
 * in a fixed order: password, then losses, then the final confirmation. The answers go back to
 * handlers of the shared state, whose change brings up the next dialog.
 */
import { isLinkedToServer } from '@/platform/device-values.ts';
import { ConfirmDialog, Fact, Facts } from '@/ui/index.ts';
import { describeBackup } from './describe-backup.ts';
import { UnlockDialog } from './unlock-dialog.tsx';
import type { BackupScreenState } from './use-backup-state.ts';

/** What is asked between the choice of a file and the restored clinic, one question after the other. */
export function RestoreDialogs({ backup }: { backup: BackupScreenState }) {
  const { phase, errorMessage, pendingProtected, pending, incomplete } = backup.state;
  // Comes first, so that no question can be answered or cancelled once data is being replaced.
  if (phase === 'restoring') return null;
  // Doesn't look at an error phase: after a failed attempt the dialog stays for as long as the
  // protected file is pending, and shows the message.
  if (pendingProtected) {
    return (
      <UnlockDialog
        meta={pendingProtected.meta}
        isReading={phase === 'validating'}
        failure={errorMessage}
        onUnlock={backup.handleUnlockProtectedBackup}
        onCancel={backup.handleCancelRestore}
      />
    );
  }
  // Goes before the pending check, so the list of losses is shown even when a pending backup is
  // set too.
  if (incomplete) {
    return (
      <ConfirmDialog
        open
        title="Parte do backup não pode ser restaurada"
        confirmLabel="Restaurar mesmo assim"
        onConfirm={backup.handleRestoreAnyway}
        onCancel={backup.handleCancelRestore}
      >
        <Facts inRows>
          {incomplete.losses.map(({ label, count }) => (
            <Fact key={label} label={label}>
              {count.toLocaleString('pt-BR')}
            </Fact>
          ))}
        </Facts>
      </ConfirmDialog>
    );
  }
  // A pending backup alone isn't enough: in any phase but idle, an error included, the
  // confirmation stays hidden.
  if (!pending || phase !== 'idle') return null;
  const { contents, unsentHere } = pending;
  return (
    <ConfirmDialog
      open
      title="Confirmar restauração de dados"
      description={`${describeBackup(contents.meta)} Todos os dados atuais serão apagados e substituídos. Esta ação é irreversível.`}
      confirmLabel="Restaurar agora"
      onConfirm={backup.handleConfirmRestore}
      onCancel={backup.handleCancelRestore}
    >
      <Facts inRows>
        <Fact label="Schema do banco">v{contents.meta.databaseVersion}</Fact>
      </Facts>
      <p>Sessões de autenticação não são restauradas. Após o restore, o sistema exigirá novo login.</p>
      {isLinkedToServer() && (
        <p>
          Se o backup for desta clínica, o que ela mudou depois dele volta do servidor na sincronização. O que
          foi excluído também some de novo.
        </p>
      )}
      {unsentHere > 0 && (
        <p>Alterações deste aparelho ainda não enviadas, que serão apagadas: {unsentHere}.</p>
      )}
    </ConfirmDialog>
  );
}
