/*
 * Turns the dialog state of the users screen into the one dialog that is open. That state is a
 * single value or null, so two dialogs can't be open together, and each kind carries the data its
 * dialog needs. Closing works alike for all of them: the state goes back to null.
 */
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import type { User } from '@/identity/model/user.ts';
import { PermissionExceptionDialog } from './permission-exception-dialog.tsx';
import { TotpResetDialog } from './totp-reset-dialog.tsx';
import type { UserAdministration } from './use-user-administration.ts';
import { UserActivationDialog } from './user-activation-dialog.tsx';
import { UserEditDialog } from './user-edit-dialog.tsx';
import type { PermissionEffect } from './user-security-panel.tsx';

/**
 * An 'edit' without `user` is how the "Novo usuário" button opens the form.
 */
export type UsersDialog =
  | { kind: 'edit'; user?: User | undefined; typed?: unknown }
  | { kind: 'activation'; user: User }
  | { kind: 'totp-reset'; user: User }
  | { kind: 'exception'; userId: string; code: PermissionCode; effect: PermissionEffect };

interface OpenUsersDialogProps {
  dialog: UsersDialog | null;
  /**
   * Accepts null alone: from here a dialog can be closed, but not replaced by another.
   */
  setDialog: (dialog: null) => void;
  administration: UserAdministration;
}

export function OpenUsersDialog({ dialog, setDialog, administration }: OpenUsersDialogProps) {
  const onClose = () => setDialog(null);
  // With `dialog` null, `dialog?.kind` is undefined, which the first case handles. There is no
  // default, so a new kind needs its own case.
  switch (dialog?.kind) {
    case undefined:
      return null;
    case 'edit':
      // `onClose` follows the spread, so it wins over a property of that name in `administration`;
      // `user` and `typed` stand before it and would lose.
      return <UserEditDialog user={dialog.user} typed={dialog.typed} {...administration} onClose={onClose} />;
    case 'activation':
      return <UserActivationDialog user={dialog.user} {...administration} onClose={onClose} />;
    case 'totp-reset':
      return <TotpResetDialog user={dialog.user} {...administration} onClose={onClose} />;
    case 'exception':
      return (
        <PermissionExceptionDialog
          userId={dialog.userId}
          permissionCode={dialog.code}
          initialEffect={dialog.effect}
          {...administration}
          onClose={onClose}
        />
      );
  }
}
