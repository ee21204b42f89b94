/*
 * Holds the state of the users screen: the filters, the chosen account, whether its record is
 * open, and the dialog in front. The live list runs through the filters, and the selection is
 * sought in what remains. In a wide window list and record stand side by side; in a narrow one the
 * record replaces the list, and the back button closes it. The edit and activation actions only
 * open a dialog here, while the writing lies with the administration hook.
 */
import { useState } from 'react';
import { useBackButton } from '@/app/back-button.ts';
import { useFirstShown } from '@/app/first-shown.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useHasRoomForBoth } from '@/app/window-width.ts';
import { usersRepository } from '@/container/index.ts';
import type { User } from '@/identity/model/user.ts';
import { focusScreenFlowAnchor } from '@/ui/index.ts';
import { useAuthorizationDetail } from './use-authorization-detail.ts';
import { useUserAdministration } from './use-user-administration.ts';
import { useUserList } from './use-user-list.ts';
import { filterUsers, NO_USER_FILTERS } from './user-filters.ts';
import { USER_LIST_SCOPE } from './user-list.tsx';
import { USER_RECORD_SCOPE } from './user-record.tsx';
import type { UsersDialog } from './users-dialogs.tsx';

export function useUsersScreen() {
  const list = useUserList();
  const administration = useUserAdministration();
  const hasRoomForBoth = useHasRoomForBoth();
  const [filters, setFilters] = useState(NO_USER_FILTERS);
  const [chosenId, setChosenId] = useState<string>();
  const [isOpen, setIsOpen] = useState(false);
  const [dialog, setDialog] = useState<UsersDialog | null>(null);
  const shown = filterUsers(list.users, filters);
  // Sought among the shown accounts only. When a filter hides the chosen one, `selected` falls
  // back to `first`; `chosenId` stays, so the choice returns once the filter is lifted.
  const chosen = shown.find(({ id }) => id === chosenId);
  const first = useFirstShown(shown);
  const selected = chosen ?? first;

  // No loader is handed over while a dialog is open. Otherwise a form left behind comes back as
  // the edit dialog of its account, with what was typed.
  useFormLeftBehind('user', dialog ? undefined : (id) => usersRepository.getById(id), (user, typed) =>
    setDialog({ kind: 'edit', user, typed }),
  );

  function open(user: User) {
    setChosenId(user.id);
    setIsOpen(true);
    // With room for both, the list stays in view and the focus needn't move.
    if (!hasRoomForBoth) focusScreenFlowAnchor(user.id, USER_RECORD_SCOPE);
  }

  // `chosenId` is kept, since it names the row that gets the focus back.
  function close() {
    setIsOpen(false);
    focusScreenFlowAnchor(chosenId, USER_LIST_SCOPE);
  }

  // Choosing the account as well puts its record behind the dialog, not that of another one.
  function ask(user: User, question: UsersDialog) {
    setChosenId(user.id);
    setDialog(question);
  }

  // Tests `chosen`, not `selected`: the fallback account must not take over a narrow window by
  // itself. If the open account drops out of the shown ones, the list comes back.
  const isRecordAlone = !hasRoomForBoth && isOpen && chosen !== undefined;
  useBackButton(close, isRecordAlone);

  return {
    list,
    administration,
    filters,
    setFilters,
    shown,
    selected,
    chosenId,
    authorization: useAuthorizationDetail(selected?.id),
    hasRoomForBoth,
    /** The record has taken the place of the list. */
    isRecordAlone,
    open,
    close,
    dialog,
    setDialog,
    actions: {
      canManage: administration.canManage,
      currentUserId: administration.currentUserId,
      onEdit: (user: User) => ask(user, { kind: 'edit', user }),
      onToggleActive: (user: User) => ask(user, { kind: 'activation', user }),
    },
  };
}

export type UsersScreenState = ReturnType<typeof useUsersScreen>;
