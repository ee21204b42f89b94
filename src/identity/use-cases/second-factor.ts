import type { TotpFields, User } from '../model/user.ts';
import { verifyTotpCode } from './one-time-codes.ts';
import { spendRecoveryCode } from './recovery-codes.ts';

/**
 * Accepts the authenticator's code or a recovery code. Gives the fields that keep the code from working again,
 * or null.
 */
export async function verifySecondFactor(user: User, typed: string): Promise<Partial<TotpFields> | null> {
  const { totpSecret, totpLastUsedStep } = user;
  const answer = await verifyTotpCode(totpSecret ?? '', typed, { lastUsedStep: totpLastUsedStep });
  if (answer.valid) return { totpLastUsedStep: answer.step };
  const totpRecoveryHashes = await spendRecoveryCode(user, typed);
  return totpRecoveryHashes && { totpRecoveryHashes };
}
