/*
 * Asks for confirmation before an account is activated or closed. The wanted state is the opposite
 * of the one in the `user` it was given, and that same value picks the wording, the write and the
 * closing toast.
 */
import type { User } from '@/identity/model/user.ts';
import { ConfirmDialog, showToast } from '@/ui/index.ts';
import type { UserAdministration } from './use-user-administration.ts';

interface UserActivationDialogProps {
  user: User;
  setActive: UserAdministration['setActive'];
  onClose: () => void;
}

/** The dialog's own text decides what happens, even if another device has changed the account meanwhile. */
export function UserActivationDialog({ user, setActive, onClose }: UserActivationDialogProps) {
  const activates = !user.isActive;

  async function confirm() {
    // `setActive` gives null when nothing was done. The dialog then stays open without a success
    // toast, so the person can try again or cancel.
    if (!(await setActive(user.id, activates))) return;
    showToast(activates ? 'Usuário ativado com sucesso.' : 'Usuário inativado com sucesso.', 'success');
    onClose();
  }

  return (
    <ConfirmDialog
      open
      tone={activates ? 'primary' : 'danger'}
      title={activates ? 'Ativar usuário' : 'Inativar usuário'}
      description={
        activates
          ? `Deseja reativar ${user.fullName}? O acesso local será liberado novamente.`
          : `Deseja inativar ${user.fullName}? O usuário deixará de acessar o sistema local.`
      }
      confirmLabel={activates ? 'Ativar' : 'Inativar'}
      onConfirm={confirm}
      onCancel={onClose}
    />
  );
}
