/*
 * Draws the accounts as a table, with a summary form of each row that has its own badge and menu.
 * `UserList` passes its props on to the buttons and the menu, which only report the account to a
 * callback; asking and writing are left to the caller. The person's own account never gets the
 * switch for activation, and without `canManage` only opening remains.
 */
import { Pencil, Search, UserCheck, UserRoundX } from 'lucide-react';
import { LEGACY_ROLE_LABELS } from '@/identity/model/permissions.ts';
import { showCrmv, type User } from '@/identity/model/user.ts';
import { Badge, Button, type Column, DataTable, EmptyState, IconButton, Menu } from '@/ui/index.ts';
import { userActivity, userStatus } from './user-labels.ts';

/**
 * Closing a record uses the same scope to put the focus back on the row of its account.
 */
export const USER_LIST_SCOPE = 'usuarios';

/** What the buttons of an account do, in the list as in its record. */
export interface UserActions {
  canManage: boolean;
  /**
   * Compared with the id of each account, to leave out the activation on one's own.
   */
  currentUserId: string;
  onEdit: (user: User) => void;
  onToggleActive: (user: User) => void;
}

interface UserListProps extends UserActions {
  users: readonly User[];
  isLoading: boolean;
  selectedId: string | undefined;
  revealId: string | undefined;
  onOpen: (user: User) => void;
}

/**
 * Built once, outside the component, since the cells depend on nothing but the account.
 */
const COLUMNS: readonly Column<User>[] = [
  { id: 'name', title: 'Usuário', cell: (user) => user.fullName, detail: (user) => user.login },
  { id: 'role', title: 'Perfil', width: 7.5, cell: (user) => LEGACY_ROLE_LABELS[user.role] },
  { id: 'crmv', title: 'CRMV', kind: 'code', cell: (user) => showCrmv(user.crmv) },
  {
    id: 'activity',
    title: 'Acesso',
    kind: 'status',
    cell: (user) => <StatusBadge {...userActivity(user)} />,
  },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    width: 9,
    cell: (user) => <StatusBadge {...userStatus(user)} />,
  },
];

export function UserList(props: UserListProps) {
  // `props` stays whole as well, because the row's actions take their callbacks from it.
  const { users, isLoading, selectedId, revealId, canManage, onOpen } = props;
  return (
    <DataTable
      label="Usuários"
      rows={users}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(user) => ({
        title: user.fullName,
        detail: <Summary user={user} />,
        status: <ExceptionalStatus user={user} />,
        action: canManage && <ActionMenu user={user} {...props} />,
      })}
      selectedKey={selectedId}
      revealKey={revealId}
      anchorScope={USER_LIST_SCOPE}
      onOpen={onOpen}
      actions={(user) => <RowActions user={user} {...props} />}
      actionsWidth={12}
      loading={
        isLoading && {
          title: 'Carregando usuários',
          description: 'A base local de usuários está sendo atualizada para liberar a operação.',
        }
      }
      empty={
        <EmptyState
          icon={<Search className="icon" />}
          title="Nenhum usuário encontrado"
          description="Ajuste os filtros ou crie um novo usuário para iniciar a administração."
        />
      }
    />
  );
}

/**
 * Typed by the return value of `userStatus`, as the interface behind it isn't exported.
 * `userActivity` gives the same shape, so both columns can use this badge.
 */
function StatusBadge({ label, tone }: ReturnType<typeof userStatus>) {
  return (
    <Badge size="sm" tone={tone}>
      {label}
    </Badge>
  );
}

function Summary({ user }: { user: User }) {
  // Without a CRMV to show, the separating dot is left out together with it.
  const registration = showCrmv(user.crmv);
  return (
    <>
      {user.login}
      <br />
      Perfil: {LEGACY_ROLE_LABELS[user.role]}
      {registration && ` • ${registration}`}
    </>
  );
}

function ExceptionalStatus({ user }: { user: User }) {
  const status = userStatus(user);
  // The summary has little room, so a badge appears only when something is out of the ordinary.
  // 'Estável' gives false, which React draws as nothing; 'Inativo', 'Troca pendente' and
  // 'Bloqueado' are shown.
  return status.tone !== 'success' && <StatusBadge {...status} />;
}

interface ActionsProps extends UserActions {
  user: User;
}

/**
 * The visible words repeat in each row, so the accessible labels add the person's name to tell the
 * buttons apart.
 */
function RowActions({
  user,
  canManage,
  currentUserId,
  onEdit,
  onToggleActive,
  onOpen,
}: ActionsProps & Pick<UserListProps, 'onOpen'>) {
  return (
    <>
      {canManage && user.id !== currentUserId && (
        <IconButton
          icon={<ActivityIcon user={user} />}
          label={`${activityAction(user)} ${user.fullName}`}
          title={activityAction(user)}
          onClick={() => onToggleActive(user)}
        />
      )}
      {canManage && (
        <Button size="sm" aria-label={`Editar ${user.fullName}`} onClick={() => onEdit(user)}>
          Editar
        </Button>
      )}
      <Button size="sm" aria-label={`Abrir ${user.fullName}`} onClick={() => onOpen(user)}>
        Abrir
      </Button>
    </>
  );
}

/**
 * Doesn't look at `canManage` itself: the summary in `UserList` draws it only for someone who may
 * manage accounts. One's own account gets the edit entry alone.
 */
function ActionMenu({ user, currentUserId, onEdit, onToggleActive }: ActionsProps) {
  const edit = { label: 'Editar', icon: <Pencil className="icon" />, onSelect: () => onEdit(user) };
  const toggle = {
    label: activityAction(user),
    icon: <ActivityIcon user={user} />,
    tone: user.isActive ? ('danger' as const) : undefined,
    // Changes nothing yet: on the users screen this callback opens the dialog that asks for
    // confirmation.
    onSelect: () => onToggleActive(user),
  };
  return (
    <Menu label={`Ações de ${user.fullName}`} items={user.id === currentUserId ? [edit] : [edit, toggle]} />
  );
}

/**
 * Shows what a click would do, not how things stand: an active account bears the icon for closing
 * it.
 */
function ActivityIcon({ user }: { user: User }) {
  const Icon = user.isActive ? UserRoundX : UserCheck;
  return <Icon className="icon" />;
}

/**
 * The action is the opposite of the state, so an active account gives 'Inativar'. Button and menu
 * share it and so use the same words.
 */
function activityAction({ isActive }: User): string {
  return isActive ? 'Inativar' : 'Ativar';
}
