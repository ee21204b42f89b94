import { failureMessage } from '@/lib/failures.ts';
import { answer, refuse } from '@/lib/refusal.ts';

/** Callers go by these words: receivables and payables name a failure of the store differently. */
export type FinanceCode =
  | 'NOT_FOUND'
  | 'INVALID_OPERATION'
  | 'VALIDATION_ERROR'
  | 'OVERPAYMENT_REQUIRES_DECISION'
  | 'PERSISTENCE_ERROR'
  | 'PERSIST_ERROR';

/** Answers a failure of the store too: in its own words, where it has any. */
export function answerStored<Result extends object>(
  failed: string,
  code: FinanceCode,
  operation: () => Promise<Result>,
) {
  return answer(operation, (error) => ({ code, message: failureMessage(error) || failed }));
}

export function refuseWith(code: FinanceCode, message: string, metadata?: Record<string, number>): never {
  return refuse(message, { code, ...(metadata && { metadata }) });
}

/** For a form that can't be taken as it is. */
export function refuseInvalid(errors: Readonly<Record<string, string | undefined>>): void {
  const [first] = Object.values(errors).filter(Boolean);
  if (first) refuse(first, { code: 'VALIDATION_ERROR' satisfies FinanceCode, errors });
}
