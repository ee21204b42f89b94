import { useCurrentUser } from '@/app/app-state.tsx';
import { permissionService, twoStepVerification, userAccounts, usersRepository } from '@/container/index.ts';
import { type Outcome, refuse } from '@/identity/model/outcome.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { PermissionCode } from '@/identity/model/permissions.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { logger } from '@/platform/log.ts';
import {
  toUserChange,
  toUserCreation,
  type UserForm,
  type UserFormErrors,
  validateUserForm,
} from './user-form.ts';

const CANCELLED = refuse('Confirmação cancelada.');
const USER_NOT_FOUND = refuse('Usuário não encontrado.');

export interface ExceptionRequest {
  userId: string;
  permissionCode: PermissionCode;
  effect: 'allow' | 'deny';
  reason: string;
}

/** What the signed-in user may do with the accounts, and the doing. */
export function useUserAdministration() {
  const { user, userId } = useCurrentUser();
  const requireStepUp = useStepUp();
  const canManage = can(user, 'usuarios.user.create');
  const canManageExceptions = can(user, 'usuarios.user.manage-exception');
  const canResetTotp = can(user, 'usuarios.totp.reset');

  /** Null once saved. Of an account only the changes are saved: it may have been closed while the form was open. */
  async function saveUser(form: UserForm, changes: Partial<UserForm>): Promise<UserFormErrors | null> {
    if (!canManage) return { account: 'Sem permissão para gerenciar usuários.' };
    const errors = validateUserForm(form);
    if (errors) return errors;
    if (!(await requireStepUp(form.id ? 'editar usuário' : 'criar usuário'))) {
      return { account: CANCELLED.message };
    }
    const save = () =>
      form.id ? userAccounts.updateManagedUser(toUserChange(form.id, changes)) : createUser(form);
    const saved = await attempt(save, 'Erro ao salvar usuário.');
    return saved.ok ? null : { account: saved.message };
  }

  async function setActive(targetId: string, isActive: boolean): Promise<Outcome> {
    if (!can(user, 'usuarios.user.activate')) {
      return refuse('Sem permissão para ativar/inativar usuários.');
    }
    if (targetId === userId) return refuse('Não é possível inativar o próprio usuário.');
    if (!(await requireStepUp('ativar/inativar usuário'))) return CANCELLED;
    return attempt(() => userAccounts.setUserActive(targetId, isActive), 'Erro ao atualizar usuário.');
  }

  async function resetUserTotp(targetId: string, password: string): Promise<Outcome> {
    if (!canResetTotp) return refuse('Sem permissão para resetar a verificação em duas etapas.');
    return attempt(() => twoStepVerification.resetUserTotp(targetId, password), 'Não foi possível resetar.');
  }

  async function setUserPermissionException(request: ExceptionRequest): Promise<Outcome> {
    const reason = request.reason.trim();
    if (!canManageExceptions) return refuse('Sem permissão para gerenciar exceções de usuário.');
    if (!reason) return refuse('Informe o motivo da exceção.');
    const failure = 'Erro ao registrar exceção de permissão.';
    return attempt(async () => {
      if (!(await usersRepository.getById(request.userId))) return USER_NOT_FOUND;
      if (!(await requireStepUp('registrar exceção de permissão'))) return CANCELLED;
      return permissionService.setUserException({ ...request, reason });
    }, failure);
  }

  return {
    currentUserId: userId,
    canManage,
    canManageExceptions,
    canResetTotp,
    saveUser,
    setActive,
    resetUserTotp,
    setUserPermissionException,
  };
}

export type UserAdministration = ReturnType<typeof useUserAdministration>;

async function createUser(form: UserForm): Promise<Outcome> {
  const creation = toUserCreation(form);
  const created = await userAccounts.createManagedUser(creation);
  if (!created.ok || form.isActive) return created;
  const account = await usersRepository.getByLoginNormalized(creation.login);
  if (!account) return refuse('Usuário criado, mas não foi possível concluir a inativação inicial.');
  return userAccounts.setUserActive(account.id, false);
}

/** A failure of the local database must reach the person too. */
async function attempt(operation: () => Promise<Outcome>, failure: string): Promise<Outcome> {
  try {
    return await operation();
  } catch (error) {
    logger.module('users').error(failure, { error: String(error) });
    return refuse(failure);
  }
}
