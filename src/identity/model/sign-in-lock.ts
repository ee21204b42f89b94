/*
 * Counts failed sign-ins and sets a five-minute lock from the fifth on. The functions only compute
 * fields, which the caller has to merge into the user record.
 */
import { deadlineIn, isAhead } from './deadline.ts';
import type { User } from './user.ts';

const FAILURES_THAT_LOCK = 5;
const LOCK_MS = 300_000;

export const LOCKED_MESSAGE = 'Usuário temporariamente bloqueado. Tente novamente em alguns minutos.';

export type FailedAttempts = Pick<User, 'failedLoginCount' | 'lastFailedLoginAt' | 'lockedUntil'>;

/**
 * Resets the count along with the lock: with lockedUntil cleared alone, a count of 5 would lock
 * again at the next failure.
 */
export const NO_FAILED_ATTEMPTS: Readonly<FailedAttempts> = {
  failedLoginCount: 0,
  lastFailedLoginAt: null,
  lockedUntil: null,
};

export function isLocked(user: FailedAttempts): boolean {
  return isAhead(user.lockedUntil);
}

/** The count outlives the lock: after the fifth failure each further one locks again at once. */
export function countFailedAttempt(user: FailedAttempts): FailedAttempts {
  const failedLoginCount = user.failedLoginCount + 1;
  // A stored count of 3 becomes 4 and leaves lockedUntil null; a stored 4 becomes 5 and locks.
  return {
    failedLoginCount,
    lastFailedLoginAt: new Date().toISOString(),
    lockedUntil: failedLoginCount >= FAILURES_THAT_LOCK ? deadlineIn(LOCK_MS) : null,
  };
}
