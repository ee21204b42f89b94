/*
 * Lays out the users page: figures, filters, the reader's own two-factor card, the workspace and
 * the permission matrix. All of it draws on one `screen` state, and clicks go back through that
 * state's functions. The workspace puts the list beside the chosen record where there is room for
 * both, and otherwise shows the list alone.
 */
import { Plus } from 'lucide-react';
import { useIsPhone } from '@/app/window-width.ts';
import {
  Button,
  ContentStack,
  ErrorState,
  FootBar,
  ListAndRecord,
  Page,
  PageHeader,
  Section,
} from '@/ui/index.ts';
import { PermissionMatrixCard } from './permission-matrix-card.tsx';
import { SelectedUser } from './selected-user.tsx';
import { TwoFactorCard } from './two-factor-card.tsx';
import type { UsersScreenState } from './use-users-screen.ts';
import { UserFigures } from './user-figures.tsx';
import { UserFilterBar } from './user-filter-bar.tsx';
import { UserList } from './user-list.tsx';

export function UsersOverview({ screen }: { screen: UsersScreenState }) {
  const { list, administration, authorization } = screen;
  const isPhone = useIsPhone();
  // Searched in the loaded users, not in `screen.shown`, which is what the list displays. Without
  // a match the whole section on the own account is left out.
  const ownAccount = list.users.find(({ id }) => id === administration.currentUserId);
  // Built once for two places: the header takes it on wider windows, the foot bar on a phone. For
  // somebody who may not manage users it is falsy, and the foot bar isn't rendered either.
  const create = administration.canManage && (
    <Button
      tone="primary"
      icon={<Plus className="icon" />}
      onClick={() => screen.setDialog({ kind: 'edit' })}
    >
      Novo usuário
    </Button>
  );
  return (
    <Page>
      <PageHeader
        kicker="Configuração"
        title="Usuários"
        description="Administre acessos, perfis, segurança e exceções operacionais dos usuários locais."
        actions={!isPhone && create}
      />
      <ContentStack>
        <UserFigures users={list.users} exceptionCount={authorization?.exceptions.length ?? 0} />
        <UserFilterBar filters={screen.filters} onChange={screen.setFilters} onReload={list.reload} />
      </ContentStack>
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
        <Workspace screen={screen} />
      </Section>
      <PermissionMatrixCard />
      {isPhone && create && <FootBar>{create}</FootBar>}
    </Page>
  );
}

/**
 * A failed load replaces both list and record with the error and its retry button.
 */
function Workspace({ screen }: { screen: UsersScreenState }) {
  const { list, selected, hasRoomForBoth } = screen;
  if (list.hasFailed) {
    return (
      <ErrorState
        title="Falha ao carregar usuários"
        description="Erro ao carregar usuários."
        actions={<Button onClick={list.reload}>Tentar novamente</Button>}
      />
    );
  }
  // A row is marked as selected only while its record stands next to the list. `revealId` gets the
  // chosen id in both layouts.
  const users = (
    <UserList
      {...screen.actions}
      users={screen.shown}
      isLoading={list.isLoading}
      selectedId={hasRoomForBoth ? selected?.id : undefined}
      revealId={screen.chosenId}
      onOpen={screen.open}
    />
  );
  // The record isn't lost without this room: UsersScreen shows it in place of the whole overview
  // when `isRecordAlone` is set.
  if (!hasRoomForBoth) return users;
  return (
    <ListAndRecord list={users}>
      <SelectedUser screen={screen} />
    </ListAndRecord>
  );
}
