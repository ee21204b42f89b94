/*
 * Asks for the person's password and turns their second factor off. Success is reported through
 * onDisabled and leaves closing to the owner; a refusal or a failure is shown at the password
 * field, and the dialog stays open.
 */
import { useState } from 'react';
import { twoStepVerification } from '@/container/index.ts';
import { keepServerWords } from '@/sync/model/server-words.ts';
import { ConfirmDialog, Input } from '@/ui/index.ts';

interface TwoFactorDisableDialogProps {
  onDisabled: () => void;
  onClose: () => void;
}

export function TwoFactorDisableDialog({ onDisabled, onClose }: TwoFactorDisableDialogProps) {
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');

  async function disable() {
    // Removes the previous error, so it doesn't stand there during the new attempt.
    setError('');
    try {
      const disabled = await twoStepVerification.disableTotp(password);
      // A refusal arrives as a result with its own message; only a thrown error gets the fixed
      // text below.
      if (disabled.ok) onDisabled();
      else setError(keepServerWords(disabled.message));
    } catch {
      setError('Não foi possível desativar.');
    }
  }

  return (
    <ConfirmDialog
      open
      title="Desativar verificação em duas etapas"
      description="Sua conta volta a ser protegida apenas pela senha. Confirme com a sua senha para continuar."
      confirmLabel="Desativar"
      cancelLabel="Manter ativa"
      confirmDisabled={!password.trim()}
      onConfirm={disable}
      onCancel={onClose}
    >
      <Input
        type="password"
        label="Sua senha"
        autoComplete="current-password"
        value={password}
        error={error}
        onChange={(event) => setPassword(event.target.value)}
      />
    </ConfirmDialog>
  );
}
