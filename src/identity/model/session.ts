/*
 * Builds and renews the sign-in session, a plain record that carries the rights resolved for it
 * and its own deadlines. The functions return new objects and store nothing, so a renewed or
 * elevated session counts only once the caller keeps it. On the way out, toAuthContext turns the
 * frozen rights back into the user snapshot.
 */
import { createId } from '@/lib/ids.ts';
import { deadlineIn, isAhead } from './deadline.ts';
import type { AuthorizationResolution } from './permission-checks.ts';
import { type AuthContext, type AuthSession, SESSION_SCHEMA_VERSION, type User } from './user.ts';
import { toUserSnapshot } from './user-snapshot.ts';

/**
 * 720 hours are 30 days, counted anew from each renewal or elevation and not from issuedAt.
 */
export const SESSION_TTL_MS = 720 * 60 * 60 * 1000;
export const REAUTH_WINDOW_MS = 300_000;

export function createSession(user: User, authorization: AuthorizationResolution): AuthSession {
  return {
    id: createId('session'),
    schemaVersion: SESSION_SCHEMA_VERSION,
    userId: user.id,
    ...frozenRights(user, authorization),
    issuedAt: new Date().toISOString(),
    ...activeNow(),
    elevatedUntil: null,
    invalidatedAt: null,
  };
}

/** The rights as they are today, and another thirty days. */
export function renewSession(
  session: AuthSession,
  user: User,
  authorization: AuthorizationResolution,
): AuthSession {
  // The later spreads overwrite the old rights and deadline; id, issuedAt and elevatedUntil stay
  // as they were.
  return { ...session, ...frozenRights(user, authorization), ...activeNow() };
}

/** The person has just proved again who they are. */
export function elevateSession(session: AuthSession): AuthSession {
  return { ...session, ...activeNow(), elevatedUntil: deadlineIn(REAUTH_WINDOW_MS) };
}

export function isExpired(session: AuthSession): boolean {
  return !isAhead(session.expiresAt);
}

/**
 * Permissions and scopes come from the session, but name, role and registration from the user
 * record: a changed role shows here before the permissions follow.
 */
export function toAuthContext(session: AuthSession, user: User): AuthContext {
  const authorization: AuthorizationResolution = {
    roleCodes: session.roleCodes,
    permissionCodes: session.permissionSnapshot,
    scopes: session.scopeSnapshot,
    policyVersion: session.policyVersion,
  };
  return { session, user: { ...toUserSnapshot(user, authorization), sessionId: session.id } };
}

function frozenRights(user: User, authorization: AuthorizationResolution) {
  return {
    roleSnapshot: user.role,
    roleCodes: authorization.roleCodes,
    permissionSnapshot: authorization.permissionCodes,
    scopeSnapshot: authorization.scopes,
    policyVersion: authorization.policyVersion,
  };
}

function activeNow() {
  return { lastActivityAt: new Date().toISOString(), expiresAt: deadlineIn(SESSION_TTL_MS) };
}
