import type { AuditActor } from '@/audit/model/event.ts';
import { refuse } from '@/lib/refusal.ts';
import { isAhead } from '../model/deadline.ts';
import type { PermissionCode } from '../model/permission-catalog.ts';
import { can, requiresReauth } from '../model/permission-checks.ts';
import { actorOf } from '../model/security-event.ts';
import type { AuthContext, UserSnapshot } from '../model/user.ts';

/** Who is signed in, as this tab knows it. */
export class CurrentSession {
  context: AuthContext | null = null;

  get user(): UserSnapshot | null {
    return this.context?.user ?? null;
  }

  /** The person has proved within the last minutes who they are. */
  get isElevated(): boolean {
    return isAhead(this.context?.session.elevatedUntil ?? null);
  }

  hasFreshReauth(code: PermissionCode): boolean {
    return !requiresReauth(code) || this.isElevated;
  }

  /** The acting user, once nothing is missing that the operation needs. */
  authorize(...codes: readonly PermissionCode[]): AuditActor {
    const { user } = this;
    if (!user || !codes.every((code) => can(user, code))) refuse('Permissão insuficiente.');
    if (!codes.every((code) => this.hasFreshReauth(code))) {
      refuse('Confirme sua senha novamente para concluir esta ação.');
    }
    return actorOf(user);
  }
}
