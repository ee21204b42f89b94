/*
 * Connects the users screen's state to the record of the selected account and the security panel
 * inside it. Resetting the second factor and granting an exception do nothing here but set a
 * dialog description, which the screen's state then holds.
 */
import type { UsersScreenState } from './use-users-screen.ts';
import { UserRecord } from './user-record.tsx';
import { UserSecurityPanel } from './user-security-panel.tsx';

/** The chosen account, or the first that the filters show. */
export function SelectedUser({ screen }: { screen: UsersScreenState }) {
  // Without the right to manage exceptions, the panel gets false instead of a callback.
  const { selected, administration, authorization, actions, setDialog } = screen;
  return (
    <UserRecord
      {...actions}
      user={selected}
      canResetTotp={administration.canResetTotp}
      onResetTotp={(user) => setDialog({ kind: 'totp-reset', user })}
    >
      <UserSecurityPanel
        detail={authorization}
        onGrantException={
          administration.canManageExceptions &&
          ((userId, code, effect) => setDialog({ kind: 'exception', userId, code, effect }))
        }
      />
    </UserRecord>
  );
}
