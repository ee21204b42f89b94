/*
 * Confirms the reset of another account's second factor with the password of the administrator
 * doing it. The dialog itself only collects the password; resetUserTotp does the work, and its
 * result decides between a toast with closing and staying open.
 */
import { useState } from 'react';
import type { User } from '@/identity/model/user.ts';
import { ConfirmDialog, Input, showToast } from '@/ui/index.ts';
import type { UserAdministration } from './use-user-administration.ts';

interface TotpResetDialogProps {
  user: User;
  resetUserTotp: UserAdministration['resetUserTotp'];
  onClose: () => void;
}

export function TotpResetDialog({ user, resetUserTotp, onClose }: TotpResetDialogProps) {
  // Lives only as long as the dialog is mounted, and the button stays disabled while it is blank.
  const [password, setPassword] = useState('');

  async function reset() {
    // On a falsy result nothing is said here, and the dialog stays open with the typed password.
    if (!(await resetUserTotp(user.id, password))) return;
    showToast(
      `Verificação em duas etapas resetada. ${user.fullName} entra só com a senha e pode cadastrar de novo.`,
      'success',
    );
    onClose();
  }

  return (
    <ConfirmDialog
      open
      title="Resetar verificação em duas etapas"
      description={`${user.fullName} perdeu o acesso ao aplicativo autenticador? Ao resetar, a conta volta a entrar SÓ com a senha, em qualquer aparelho, até que ele cadastre a verificação de novo. A ação fica registrada em auditoria.`}
      confirmLabel="Resetar"
      confirmDisabled={!password.trim()}
      onConfirm={reset}
      onCancel={onClose}
    >
      <Input
        type="password"
        label="Sua senha de administrador"
        autoComplete="current-password"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
    </ConfirmDialog>
  );
}
