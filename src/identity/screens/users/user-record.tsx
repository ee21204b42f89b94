/*
 * Draws the record of one account: identity, access state, whatever the caller puts in between,
 * the dates of the entry and the actions at the foot. `UserRecord` deals with the case of no
 * account, so the parts below it can rely on having one. The parts are read-only; editing,
 * activation and the two-step reset are reported through callbacks. Those that depend on a right
 * or on whose account it is aren't drawn when they don't apply.
 */
import type { ReactNode } from 'react';
import { RecordFoot } from '@/app/record-foot.tsx';
import { LEGACY_ROLE_LABELS } from '@/identity/model/permissions.ts';
import { showCrmv, type User } from '@/identity/model/user.ts';
import { formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';
import {
  Badge,
  Button,
  ContentStack,
  EmptyState,
  Fact,
  Facts,
  type MenuItem,
  RecordDetail,
  SurfaceCard,
} from '@/ui/index.ts';
import { legacyRoleTone, twoStepState, userActivity } from './user-labels.ts';
import type { UserActions } from './user-list.tsx';

/** Marks the name of the open record, for `focusScreenFlowAnchor`. */
export const USER_RECORD_SCOPE = 'ficha-usuario';

interface UserRecordProps extends UserActions {
  /**
   * Undefined when there is nothing to select, as when the filters leave no account.
   */
  user: User | undefined;
  /**
   * A right apart from `canManage`: a person may hold one without the other, so the reset button
   * asks only for this one.
   */
  canResetTotp: boolean;
  onResetTotp: (user: User) => void;
  /** Rights and exceptions. */
  children: ReactNode;
}

/**
 * `props` holds the rest, without `user` and `children`. It is spread into the access state and
 * the actions, and each takes from it what it declares.
 */
export function UserRecord({ user, children, ...props }: UserRecordProps) {
  if (!user) {
    return (
      <EmptyState
        title="Selecione um usuário"
        description="Escolha um registro à esquerda para visualizar permissões, segurança e dados cadastrais."
      />
    );
  }
  return (
    <RecordDetail>
      <Identity user={user} />
      <ContentStack className="erp-user-record">
        <AccessState user={user} {...props} />
        {children}
        <Trail user={user} currentUserId={props.currentUserId} />
      </ContentStack>
      <Actions user={user} {...props} />
    </RecordDetail>
  );
}

/**
 * The name carries the anchor made of scope and account id, which is what `focusScreenFlowAnchor`
 * is given when the record opens in a narrow window. `tabIndex={-1}` lets code put the focus there
 * without making the name a stop for the Tab key.
 */
function Identity({ user }: { user: User }) {
  // Only active or inactive: the pending password change has its own fact below, and a lock stands
  // in the access card.
  const activity = userActivity(user);
  return (
    <SurfaceCard
      title={
        <span data-screen-flow-anchor={`${USER_RECORD_SCOPE}:${user.id}`} tabIndex={-1}>
          {user.fullName}
        </span>
      }
      eyebrow="Identidade"
      description={user.login}
    >
      <Facts>
        <Fact label="Perfil">
          <Badge tone={legacyRoleTone(user.role)}>{LEGACY_ROLE_LABELS[user.role]}</Badge>
        </Fact>
        <Fact label="Status">
          <Badge tone={activity.tone}>{activity.label}</Badge>
        </Fact>
        <Fact label="CRMV">{showCrmv(user.crmv) || MISSING_VALUE}</Fact>
        <Fact label="Troca de senha">
          {user.mustChangePassword ? 'Obrigatória no próximo login' : 'Não pendente'}
        </Fact>
      </Facts>
    </SurfaceCard>
  );
}

/**
 * Picked from the record's props, so the types of the two can't drift apart.
 */
type AccessStateProps = Pick<UserRecordProps, 'currentUserId' | 'canResetTotp' | 'onResetTotp'>;

/**
 * A missing date is replaced by words such as 'Nunca acessou'. Only the presence of `lockedUntil`
 * is tested, so a lock that has run out still shows its date, in line with `userStatus`. The reset
 * isn't offered on one's own account.
 */
function AccessState({ user, currentUserId, canResetTotp, onResetTotp }: AccessStateProps & { user: User }) {
  const twoStep = twoStepState(user);
  return (
    <SurfaceCard
      title="Estado de acesso"
      eyebrow="Segurança"
      description="Informações operacionais do acesso local."
    >
      <Facts>
        <Fact label="Último acesso">
          {user.lastLoginAt ? formatDateTimeBR(user.lastLoginAt) : 'Nunca acessou'}
        </Fact>
        <Fact label="Tentativas inválidas">{user.failedLoginCount}</Fact>
        <Fact label="Última falha">
          {user.lastFailedLoginAt ? formatDateTimeBR(user.lastFailedLoginAt) : 'Sem falhas'}
        </Fact>
        <Fact label="Bloqueado até">
          {user.lockedUntil ? formatDateTimeBR(user.lockedUntil) : 'Não bloqueado'}
        </Fact>
        <Fact label="Verificação em duas etapas">
          <Badge tone={twoStep.tone}>{twoStep.label}</Badge>
          {/* It may have been turned on elsewhere: this device hears of that when the person signs in here. */}
          {canResetTotp && user.id !== currentUserId && (
            <Button size="sm" onClick={() => onResetTotp(user)}>
              Resetar 2FA
            </Button>
          )}
        </Fact>
      </Facts>
    </SurfaceCard>
  );
}

/**
 * Of the signature only its presence is told; the signature itself isn't drawn. `currentUserId`
 * serves just to mark the record as the reader's own.
 */
function Trail({ user, currentUserId }: { user: User; currentUserId: string }) {
  return (
    <SurfaceCard
      title="Rastreabilidade"
      eyebrow="Auditoria"
      description="Marcos de criação e atualização do cadastro."
    >
      <Facts>
        <Fact label="Cadastrado em">{formatDateTimeBR(user.createdAt)}</Fact>
        <Fact label="Atualizado em">{formatDateTimeBR(user.updatedAt)}</Fact>
        <Fact label="Assinatura digital">{user.signature ? 'Disponível' : 'Não cadastrada'}</Fact>
        <Fact label="Próprio usuário">{user.id === currentUserId ? 'Sim' : 'Não'}</Fact>
      </Facts>
    </SurfaceCard>
  );
}

function Actions({ user, canManage, currentUserId, onEdit, onToggleActive }: UserActions & { user: User }) {
  // Someone who may not manage accounts gets no foot at all, rather than an empty one.
  if (!canManage) return null;
  // Built for each account but handed on only for those of others: on one's own the list is empty,
  // and just the edit button remains. Only closing bears the danger tone.
  const activation: MenuItem = {
    label: user.isActive ? 'Inativar usuário' : 'Ativar usuário',
    tone: user.isActive ? 'danger' : undefined,
    // Like the entry in the list's menu, this only names the account to the caller, who asks
    // before anything is written.
    onSelect: () => onToggleActive(user),
  };
  return (
    <RecordFoot seldom={user.id === currentUserId ? [] : [activation]}>
      <Button onClick={() => onEdit(user)}>Editar cadastro</Button>
    </RecordFoot>
  );
}
