/*
 * Offers the signed-in user's operations on accounts: saving, opening or closing, resetting
 * two-step verification and registering permission exceptions. Each one checks the right before
 * anything else and calls its service last, so a refusal on the way leaves nothing written.
 * `saveUser` lets its refusals through to the form that called it, sorted by field, while the
 * other three run inside `attempt` with a general failure text. The flags returned beside them let
 * the screen hide what would be refused anyway.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { permissionService, twoStepVerification, userAccounts, usersRepository } from '@/container/index.ts';
import type { Outcome } from '@/identity/model/outcome.ts';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { User } from '@/identity/model/user.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { refuse, refuseErrors } from '@/lib/refusal.ts';
import { keepServerWords } from '@/sync/model/server-words.ts';
import { toUserChange, toUserCreation, type UserForm, userToForm, validateUserForm } from './user-form.ts';

const USER_NOT_FOUND = 'Usuário não encontrado.';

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

  // Turns a cancelled confirmation into a refusal, so that the lines after the call run only for a
  // confirmed person.
  async function confirmIdentity(reason: string): Promise<void> {
    if (!(await requireStepUp(reason))) refuse('Confirmação cancelada.');
  }

  /** For the form's own `save`. What is wrong with no field of its own stands under "id". */
  async function saveUser(edited: User | undefined, changes: Partial<UserForm>): Promise<Outcome> {
    if (!canManage) refuseAccount('Sem permissão para gerenciar usuários.');
    // Validation needs the whole form, so the changes are laid over the account's values. They
    // also go along separately, to show which fields were really typed.
    const form = { ...userToForm(edited), ...changes };
    // The validator gives null for a sound form; the empty object then stands for no errors.
    refuseErrors(validateUserForm(form, changes) ?? {});
    // Asked after validation, so that nobody confirms their identity for a form that is turned
    // back.
    if (!(await requireStepUp(edited ? 'editar usuário' : 'criar usuário'))) {
      refuseAccount('Confirmação cancelada.');
    }
    // Only the changes: the account may have been closed while the form was open.
    const saved = edited
      ? await userAccounts.updateManagedUser(toUserChange(edited.id, changes))
      : await createUser(form);
    // A failed outcome becomes a refusal too, so what this method returns has `ok` set.
    return saved.ok ? saved : refuseAccount(saved.message);
  }

  /** Null when it wasn't done, which a message then says; the same of the next two. */
  function setActive(targetId: string, isActive: boolean) {
    return attempt(async () => {
      if (!can(user, 'usuarios.user.activate')) refuse('Sem permissão para ativar/inativar usuários.');
      // Holds in both directions and comes before the confirmation: one's own account can't be
      // switched at all here.
      if (targetId === userId) refuse('Não é possível inativar o próprio usuário.');
      await confirmIdentity('ativar/inativar usuário');
      return userAccounts.setUserActive(targetId, isActive);
    }, 'Erro ao atualizar usuário.');
  }

  // Takes a password where the others ask for a step-up, and hands it to the service together with
  // the account.
  function resetUserTotp(targetId: string, password: string) {
    return attempt(async () => {
      if (!canResetTotp) refuse('Sem permissão para resetar a verificação em duas etapas.');
      return twoStepVerification.resetUserTotp(targetId, password);
    }, 'Não foi possível resetar.');
  }

  function setUserPermissionException(request: ExceptionRequest) {
    return attempt(async () => {
      // Trimmed before the check, so a reason made of blanks counts as none.
      const reason = request.reason.trim();
      if (!canManageExceptions) refuse('Sem permissão para gerenciar exceções de usuário.');
      if (!reason) refuse('Informe o motivo da exceção.');
      if (!(await usersRepository.getById(request.userId))) refuse(USER_NOT_FOUND);
      await confirmIdentity('registrar exceção de permissão');
      // `reason` stands after the spread, so that the trimmed text replaces the one in the
      // request.
      return permissionService.setUserException({ ...request, reason });
    }, 'Erro ao registrar exceção de permissão.');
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

/**
 * The creation carries no active flag, so an account wanted as inactive is first created and then
 * closed in a second call. It is found again by the normalized login that was just sent. When the
 * second part fails, the account already exists.
 */
async function createUser(form: UserForm): Promise<Outcome> {
  const creation = toUserCreation(form);
  const created = await userAccounts.createManagedUser(creation);
  if (!created.ok || form.isActive) return created;
  const account = await usersRepository.getByLoginNormalized(creation.login);
  if (!account) refuseAccount('Usuário criado, mas não foi possível concluir a inativação inicial.');
  return userAccounts.setUserActive(account.id, false);
}

/**
 * The `never` matters to the callers: after `if (!account) refuseAccount(...)`, TypeScript knows
 * that `account` is there.
 */
function refuseAccount(message: string): never {
  refuse(message, { errors: { id: keepServerWords(message) } });
}
