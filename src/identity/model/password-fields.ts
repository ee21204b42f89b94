import type { User } from './user.ts';

export const PASSWORD_HASH_ITERATIONS = 600_000;
export const PASSWORD_HASH_ALGORITHM = 'pbkdf2-sha256-v1';
export const MINIMUM_PASSWORD_LENGTH = 8;

export type PasswordFields = Pick<
  User,
  'passwordHash' | 'passwordSalt' | 'passwordIterations' | 'passwordHashAlgorithm'
>;

/** Hashes made by earlier versions still open the account and are replaced when they do. */
export function needsPasswordRehash(user: PasswordFields): boolean {
  return (
    user.passwordHashAlgorithm !== PASSWORD_HASH_ALGORITHM ||
    user.passwordIterations !== PASSWORD_HASH_ITERATIONS
  );
}

/** Counts what was typed, blanks included: a password is never trimmed. */
export function passwordProblem(password: string): string | null {
  return password.length < MINIMUM_PASSWORD_LENGTH ? 'Senha deve ter pelo menos 8 caracteres.' : null;
}
