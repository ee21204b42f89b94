import type { AuditActor, AuditCaptureInput } from '@/audit/model/event.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { User, UserSnapshot } from './user.ts';

export interface SecurityEvent
  extends Pick<AuditCaptureInput, 'actor' | 'payload' | 'before' | 'after' | 'outcome'> {
  eventType: `security.${string}`;
  /** The user concerned, as a rule. */
  entityId: string;
}

export function toAuditEntry(event: SecurityEvent): AuditCaptureInput {
  return {
    ...event,
    // An entry without a number is numbered after its whole stream was read. Here that is every sign-in of ten
    // years, and reading it would take longer than checking the password.
    revision: String(Date.now()),
    entityName: 'security',
    module: 'usuarios',
    sensitivity: 'restricted',
    retentionClass: 'regulated',
  };
}

export function actorOf({ id, login, role, sessionId }: ActingUser): AuditActor {
  return { id, login, role, sessionId };
}

type ActingUser = Pick<UserSnapshot, 'id' | 'login' | 'role' | 'sessionId'>;

/** Field by field: the trail is read, synced and backed up, and a password hash must not be in it. */
export function userAuditImage(user: User): PlainObject {
  const { id, fullName, login, role, roleCodes, isActive, mustChangePassword, deactivatedAt } = user;
  return { id, fullName, login, role, roleCodes, isActive, mustChangePassword, deactivatedAt };
}
