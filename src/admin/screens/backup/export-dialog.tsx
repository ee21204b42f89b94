/*
 * Asks for a password and its repetition before a backup is exported. Both are kept in this
 * component only and go to the caller once validateBackupPassphrase finds nothing to object to.
 * The caller runs the export, reports it through isExporting and closes the dialog.
 */
import { useState } from 'react';
import { validateBackupPassphrase } from '@/admin/model/backup-file.ts';
import { DialogForm, Input } from '@/ui/index.ts';

interface ExportDialogProps {
  isExporting: boolean;
  /**
   * The result is ignored here; closing after a success is up to the caller.
   */
  onExport: (passphrase: string) => unknown;
  onClose: () => void;
}

export function ExportDialog({ isExporting, onExport, onClose }: ExportDialogProps) {
  const [passphrase, setPassphrase] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [error, setError] = useState('');

  function submit() {
    const weakness = validateBackupPassphrase(passphrase, confirmation);
    // Runs on every attempt, so an earlier message disappears once the password passes.
    setError(weakness ?? '');
    if (weakness === null) onExport(passphrase);
  }

  // While the export runs, both inputs are read-only and closing is ignored, so the dialog can't
  // vanish in the middle of the work.
  return (
    <DialogForm
      open
      title="Proteger backup com senha"
      description="Defina uma senha forte para criptografar o arquivo de backup antes do download."
      errors={{ exportPassphrase: error }}
      saveLabel={isExporting ? 'Protegendo backup...' : 'Exportar backup protegido'}
      saving={isExporting}
      onSave={submit}
      onClose={() => !isExporting && onClose()}
    >
      <Input
        id="backup-export-passphrase"
        className="c12"
        type="password"
        label="Senha do backup"
        autoComplete="new-password"
        helper="Use pelo menos 12 caracteres. Esta senha não é armazenada pelo sistema."
        error={error}
        readOnly={isExporting}
        value={passphrase}
        onChange={({ target }) => setPassphrase(target.value)}
      />
      <Input
        id="backup-export-passphrase-confirmation"
        className="c12"
        type="password"
        label="Confirmar senha"
        autoComplete="new-password"
        readOnly={isExporting}
        value={confirmation}
        onChange={({ target }) => setConfirmation(target.value)}
      />
    </DialogForm>
  );
}
