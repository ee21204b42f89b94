import { ArrowLeft, Plus } from 'lucide-react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { can } from '@/identity/model/permission-checks.ts';
import { Button, EmptyState, ErrorState, ListAndRecord, Page, PageHeader, Section } from '@/ui/index.ts';
import { PermissionMatrixCard } from './permission-matrix-card.tsx';
import { TwoFactorCard } from './two-factor-card.tsx';
import { useUsersScreen } from './use-users-screen.ts';
import { UserFigures } from './user-figures.tsx';
import { UserFilterBar } from './user-filter-bar.tsx';
import { EMPTY_USER_FORM } from './user-form.ts';
import { UserList } from './user-list.tsx';
import { UserRecord } from './user-record.tsx';
import { UserSecurityPanel } from './user-security-panel.tsx';
import { OpenUsersDialog } from './users-dialogs.tsx';
import './users.css';

export function UsuariosModuleScreen() {
  const { user } = useCurrentUser();
  if (can(user, 'usuarios.user.view')) return <UsersScreen />;
  return (
    <Page>
      <EmptyState
        title="Acesso restrito"
        description="Você não tem permissão para visualizar usuários do sistema."
      />
    </Page>
  );
}

function UsersScreen() {
  const screen = useUsersScreen();
  const { list, administration, selected, authorization, actions, dialog, setDialog } = screen;
  const { canManage, canManageExceptions, canResetTotp, currentUserId } = administration;
  const ownAccount = list.users.find(({ id }) => id === currentUserId);

  const record = (
    <UserRecord
      {...actions}
      user={selected}
      canResetTotp={canResetTotp}
      onResetTotp={(user) => setDialog({ kind: 'totp-reset', user })}
    >
      <UserSecurityPanel
        detail={authorization}
        onGrantException={
          canManageExceptions &&
          selected !== undefined &&
          ((code, effect) => setDialog({ kind: 'exception', userId: selected.id, code, effect }))
        }
      />
    </UserRecord>
  );
  const userList = (
    <UserList
      {...actions}
      users={screen.shown}
      isLoading={list.isLoading}
      selectedId={screen.hasRoomForBoth ? selected?.id : undefined}
      revealId={screen.chosenId}
      onOpen={screen.open}
    />
  );
  const dialogs = dialog && (
    <OpenUsersDialog dialog={dialog} administration={administration} onClose={() => setDialog(null)} />
  );

  if (screen.isRecordAlone) {
    return (
      <Page>
        <PageHeader
          kicker="Configuração"
          title="Usuários"
          actions={
            <Button icon={<ArrowLeft className="icon" />} onClick={screen.close}>
              Voltar para usuários
            </Button>
          }
        />
        {record}
        {dialogs}
      </Page>
    );
  }
  return (
    <Page>
      <PageHeader
        kicker="Configuração"
        title="Usuários"
        description="Administre acessos, perfis, segurança e exceções operacionais dos usuários locais."
        actions={
          canManage && (
            <Button
              tone="primary"
              icon={<Plus className="icon" />}
              onClick={() => setDialog({ kind: 'edit', form: EMPTY_USER_FORM })}
            >
              Novo usuário
            </Button>
          )
        }
      />
      <UserFigures users={list.users} exceptionCount={authorization?.exceptions.length ?? 0} />
      <UserFilterBar filters={screen.filters} onChange={screen.setFilters} onReload={list.reload} />
      {ownAccount && (
        <Section
          title="Segurança da sua conta"
          description="Proteção adicional do seu acesso, além da senha."
        >
          <TwoFactorCard user={ownAccount} />
        </Section>
      )}
      <Section
        title="Workspace de usuários"
        description="Selecione um registro para revisar identidade, segurança, permissões e auditoria."
      >
        {list.error ? (
          <ErrorState
            title="Falha ao carregar usuários"
            description={list.error}
            actions={<Button onClick={list.reload}>Tentar novamente</Button>}
          />
        ) : screen.hasRoomForBoth ? (
          <ListAndRecord list={userList}>{record}</ListAndRecord>
        ) : (
          userList
        )}
      </Section>
      <PermissionMatrixCard />
      {dialogs}
    </Page>
  );
}
