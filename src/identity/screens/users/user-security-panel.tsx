/*
 * Shows which critical actions one user may perform, and the roles and exceptions recorded for
 * them. Everything displayed comes from a single authorization detail: its set of effective codes
 * decides the status of each row, while its assignments and exceptions feed two lists below.
 * Nothing is stored here; a click passes user, code and effect to the handler from outside. Rows,
 * button labels and the exception list share one lookup that turns codes into text.
 */
import {
  ACTION_PERMISSION_CODES,
  PERMISSION_CATALOG,
  type PermissionCode,
} from '@/identity/model/permission-catalog.ts';
import type { UserPermissionException, UserRoleAssignment } from '@/identity/model/permission-rows.ts';
import { SYSTEM_ROLES } from '@/identity/model/permissions.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { Badge, Button, InlineEmptyState, LoadingWorkspace, StatusMark, SurfaceCard } from '@/ui/index.ts';
import type { AuthorizationDetail } from './use-authorization-detail.ts';

/**
 * Derived from the stored row, so the buttons and the dialog state accept the same effects as a
 * recorded exception.
 */
export type PermissionEffect = UserPermissionException['effect'];

interface UserSecurityPanelProps {
  /**
   * Undefined shows the loading notice. A user without roles or exceptions needs a detail with
   * empty lists instead.
   */
  detail: AuthorizationDetail | undefined;
  /** Absent for somebody who may not grant exceptions. */
  onGrantException: ((userId: string, code: PermissionCode, effect: PermissionEffect) => void) | false;
}

/**
 * Rows come from ACTION_PERMISSION_CODES and not from the user's own codes, so an action the user
 * lacks still has a row to grant it from. The status is the effective right, whereas the buttons
 * ask for an exception: both appear whatever the status says. With `onGrantException` false the
 * pair is left out and the panel only reads.
 */
export function UserSecurityPanel({ detail, onGrantException }: UserSecurityPanelProps) {
  if (!detail) {
    return (
      <LoadingWorkspace
        title="Carregando segurança do usuário"
        description="O ERP está reunindo papéis, permissões efetivas e exceções ativas."
      />
    );
  }
  return (
    <>
      <SurfaceCard
        title="Permissões críticas"
        eyebrow="Segurança de operação"
        description="Exceções ao perfil deste usuário. Valem só neste aparelho, a partir do próximo acesso dele."
      >
        <ul className="erp-permissions">
          {ACTION_PERMISSION_CODES.map((code) => (
            <li key={code}>
              <span>{describePermission(code)}</span>
              {detail.permissionCodes.has(code) ? (
                <StatusMark tone="success">Permitido</StatusMark>
              ) : (
                <StatusMark tone="neutral" className="muted">
                  Não permitido
                </StatusMark>
              )}
              {onGrantException && (
                <span>
                  <Button
                    size="sm"
                    aria-label={`Permitir: ${describePermission(code)}`}
                    onClick={() => onGrantException(detail.userId, code, 'allow')}
                  >
                    Permitir
                  </Button>
                  <Button
                    size="sm"
                    aria-label={`Negar: ${describePermission(code)}`}
                    onClick={() => onGrantException(detail.userId, code, 'deny')}
                  >
                    Negar
                  </Button>
                </span>
              )}
            </li>
          ))}
        </ul>
      </SurfaceCard>
      <SurfaceCard
        title="Histórico de segurança"
        eyebrow="Papéis e exceções"
        description="Rastreabilidade das concessões de papéis e exceções registradas para este usuário."
      >
        <div className="erp-security-history">
          <section>
            <h4>Papéis atribuídos</h4>
            <Assignments assignments={detail.roleAssignments} />
          </section>
          <section>
            <h4>Exceções registradas</h4>
            <Exceptions exceptions={detail.exceptions} />
          </section>
        </div>
      </SurfaceCard>
    </>
  );
}

/**
 * Gives the code itself when the catalog has no entry, so a recorded exception with an unlisted
 * code remains identifiable. The parameter is a plain string for the same lookup to take such
 * codes.
 */
export function describePermission(code: string): string {
  return PERMISSION_CATALOG.find((permission) => permission.code === code)?.description ?? code;
}

/**
 * Keeps the order it is given. A role that isn't among SYSTEM_ROLES appears under its code.
 */
function Assignments({ assignments }: { assignments: readonly UserRoleAssignment[] }) {
  if (assignments.length === 0) {
    return <InlineEmptyState>Nenhum papel atribuído fora do perfil base.</InlineEmptyState>;
  }
  return (
    <ul>
      {assignments.map(({ id, roleCode, reason, createdAt }) => (
        <li key={id}>
          {SYSTEM_ROLES.find(({ code }) => code === roleCode)?.name ?? roleCode} • {reason} •{' '}
          {formatDateTimeBR(createdAt)}
        </li>
      ))}
    </ul>
  );
}

/**
 * Only 'allow' reads as "Permite"; whatever else the effect holds falls to "Nega" with the warning
 * tone.
 */
function Exceptions({ exceptions }: { exceptions: readonly UserPermissionException[] }) {
  if (exceptions.length === 0) return <InlineEmptyState>Nenhuma exceção registrada.</InlineEmptyState>;
  return (
    <ul>
      {exceptions.map(({ id, effect, permissionCode, reason, createdAt }) => (
        <li key={id}>
          <Badge size="sm" tone={effect === 'allow' ? 'success' : 'warning'}>
            {effect === 'allow' ? 'Permite' : 'Nega'}
          </Badge>{' '}
          {describePermission(permissionCode)} • {reason} • {formatDateTimeBR(createdAt)}
        </li>
      ))}
    </ul>
  );
}
