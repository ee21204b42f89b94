import type { Refusal } from './outcome.ts';
import {
  type AuthContext,
  formatCrmv,
  isTwoStepKnownToServerOnly,
  type User,
  userDisplayName,
} from './user.ts';

export interface SignInRefusal extends Refusal {
  /** What is missing is the authenticator's code, or a right one. */
  readonly requiresTotp?: true;
}

export type SignInOutcome = { readonly ok: true; readonly context: AuthContext } | SignInRefusal;

/** Somebody whom the sign-in screen offers. */
export interface LoginUserOption
  extends Pick<User, 'id' | 'fullName' | 'login' | 'role' | 'roleCodes' | 'isActive' | 'crmv'> {
  isServerAskedFirst: boolean;
}

export function toLoginUserOption(user: User): LoginUserOption {
  const { id, login, role, roleCodes, isActive } = user;
  const crmv = formatCrmv(user.crmvUf, user.crmvNumber, user.crmv);
  const isServerAskedFirst = isTwoStepKnownToServerOnly(user);
  return { id, fullName: userDisplayName(user), login, role, roleCodes, isActive, crmv, isServerAskedFirst };
}

/** A login can be on more than one record: somebody known from the clinic's list alone has no password here. */
export function selectSignInUser(users: readonly User[]): User | undefined {
  const active = users.filter((user) => user.isActive);
  return active.find((user) => user.passwordHash) ?? active[0];
}
