/*
 * Opens user administration to those who may view users, and tells the others that access is
 * restricted. Past that check one state object serves the overview, the record on its own and the
 * dialogs.
 */
import { ArrowLeft } from 'lucide-react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { can } from '@/identity/model/permission-checks.ts';
import { Button, EmptyState, Page, PageHeader } from '@/ui/index.ts';
import { SelectedUser } from './selected-user.tsx';
import { useUsersScreen } from './use-users-screen.ts';
import { OpenUsersDialog } from './users-dialogs.tsx';
import { UsersOverview } from './users-overview.tsx';
import './users.css';

export function UsuariosModuleScreen() {
  const { user } = useCurrentUser();
  // The check stays outside UsersScreen so that `useUsersScreen` doesn't run for somebody refused.
  // Hooks can't follow a conditional return within one component.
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
  // Held above both layouts, so switching between them keeps this state. The dialog sits outside
  // that choice too and stays mounted.
  const screen = useUsersScreen();
  return (
    <>
      {screen.isRecordAlone ? (
        <Page>
          <PageHeader
            kicker="Configuração"
            title="Usuários"
            actions={
              <Button icon={<ArrowLeft className="icon" />} onClick={screen.close}>
                Voltar lista
              </Button>
            }
          />
          <SelectedUser screen={screen} />
        </Page>
      ) : (
        <UsersOverview screen={screen} />
      )}
      <OpenUsersDialog {...screen} />
    </>
  );
}
