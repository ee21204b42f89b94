/*
 * Asks for the password of an encrypted backup and passes it to onUnlock. A blank entry is caught
 * here; a password that fails comes back from the owner as failure, and both show through the same
 * error text. While isReading is true the field is read-only and closing the dialog does nothing.
 */
import { useState } from 'react';
import type { BackupMeta } from '@/admin/model/backup-file.ts';
import { DialogForm, Input } from '@/ui/index.ts';
import { describeBackup } from './describe-backup.ts';

interface UnlockDialogProps {
  meta: BackupMeta;
  isReading: boolean;
  /** Why the last password opened nothing. */
  failure: string;
  onUnlock: (passphrase: string) => unknown;
  onCancel: () => void;
}

export function UnlockDialog({ meta, isReading, failure, onUnlock, onCancel }: UnlockDialogProps) {
  const [passphrase, setPassphrase] = useState('');
  const [missing, setMissing] = useState('');
  // A blank entry hides the older failure until the next submit that isn't blank.
  const error = missing || failure;

  function submit() {
    // Trimmed only for this test; the password goes on with its spaces, which may be part of it.
    const isBlank = passphrase.trim() === '';
    setMissing(isBlank ? 'Informe a senha usada na exportação do backup.' : '');
    if (!isBlank) onUnlock(passphrase);
  }

  return (
    <DialogForm
      open
      title="Desbloquear backup criptografado"
      description={describeBackup(meta)}
      errors={{ unlockPassphrase: error }}
      saveLabel={isReading ? 'Desbloqueando...' : 'Desbloquear backup'}
      saving={isReading}
      onSave={submit}
      onClose={() => !isReading && onCancel()}
    >
      <Input
        id="backup-unlock-passphrase"
        className="c12"
        type="password"
        label="Senha do backup"
        autoComplete="current-password"
        helper="Sem a senha correta o restore do backup atual não poderá prosseguir."
        error={error}
        readOnly={isReading}
        value={passphrase}
        onChange={({ target }) => setPassphrase(target.value)}
      />
    </DialogForm>
  );
}
