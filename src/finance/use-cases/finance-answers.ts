import { can } from '@/identity/model/permission-checks.ts';
import type { PermissionCode } from '@/identity/model/permissions.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { failureMessage } from '@/lib/failures.ts';
import { answer, type Refusal, refuse } from '@/lib/refusal.ts';

/** Callers go by these words: receivables and payables name a failure of the store differently. */
export type FinanceCode =
  | 'ACCESS_DENIED'
  | 'NOT_FOUND'
  | 'INVALID_OPERATION'
  | 'VALIDATION_ERROR'
  | 'OVERPAYMENT_REQUIRES_DECISION'
  | 'PERSISTENCE_ERROR'
  | 'PERSIST_ERROR';

/** Every finance operation answers a failure of the store too; by then it has left nothing behind. */
export async function answerStored<Result extends object>(
  failed: string,
  code: FinanceCode,
  operation: () => Promise<Result>,
): Promise<({ success: true } & Result) | Refusal> {
  try {
    return await answer(operation);
  } catch (error) {
    const message = failureMessage(error) || failed;
    return { success: false, code, message };
  }
}

export function refuseWith(code: FinanceCode, message: string, metadata?: Record<string, number>): never {
  return refuse(message, { code, ...(metadata && { metadata }) });
}

export function requirePermission(user: UserSnapshot | null, code: PermissionCode): void {
  if (!can(user, code)) refuseWith('ACCESS_DENIED', `Acesso negado: permissão "${code}" necessária.`);
}

/** For a form that can't be taken as it is. */
export function refuseInvalid(errors: Readonly<Record<string, string | undefined>>): void {
  const [first] = Object.values(errors).filter(Boolean);
  if (first) refuse(first, { code: 'VALIDATION_ERROR' satisfies FinanceCode, errors });
}
