/*
 * Turns the state of an account into a short label and a tone for its badge. The functions only
 * read the account, so list and record can share them.
 */
import type { LegacyRole } from '@/identity/model/permissions.ts';
import { isTwoStepOn, type User } from '@/identity/model/user.ts';
import type { StatusTone } from '@/ui/index.ts';

interface Status {
  label: string;
  tone: StatusTone;
}

/** A lock that has run out still counts: it says that somebody has been guessing. */
export function userStatus(user: User): Status {
  // The order decides, as only one label is shown: a lock hides a pending password change, and
  // both hide that the account is inactive.
  if (user.lockedUntil) return { label: 'Bloqueado', tone: 'danger' };
  if (user.mustChangePassword) return { label: 'Troca pendente', tone: 'warning' };
  return user.isActive ? { label: 'Estável', tone: 'success' } : { label: 'Inativo', tone: 'neutral' };
}

/**
 * Tells only whether the account is open, which `userStatus` may leave unsaid.
 */
export function userActivity({ isActive }: User): Status {
  return isActive ? { label: 'Ativo', tone: 'success' } : { label: 'Inativo', tone: 'neutral' };
}

export function twoStepState(user: User): Status {
  if (isTwoStepOn(user)) return { label: 'Ativa', tone: 'success' };
  // An empty hash is taken to mean that the person hasn't signed in on this device. The label then
  // says that nothing is known here, not that the verification is off.
  const hasSignedInHere = user.passwordHash !== '';
  return { label: hasSignedInHere ? 'Desativada' : 'Não consta neste aparelho', tone: 'neutral' };
}

/**
 * Typed over all roles, so a new role without a tone fails to compile.
 */
const ROLE_TONES: Readonly<Record<LegacyRole, StatusTone>> = {
  master: 'danger',
  admin: 'warning',
  user: 'neutral',
};

export function legacyRoleTone(role: LegacyRole): StatusTone {
  return ROLE_TONES[role];
}
