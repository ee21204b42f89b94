import { readRefusal, refuse } from '@/lib/refusal.ts';

/** What the sign-in and the accounts answer when they did nothing, in words for the person who asked. */
export interface Refusal {
  readonly ok: false;
  readonly message: string;
}

export type Outcome<Success = object> = ({ readonly ok: true } & Success) | Refusal;

export function refused(message: string): Refusal {
  return { ok: false, message };
}

/** `answer`, for these results. */
export async function outcomeOf<Success extends object>(
  operation: () => Promise<Success>,
): Promise<Outcome<Success>> {
  try {
    return { ok: true, ...(await operation()) };
  } catch (error) {
    const refusal = readRefusal(error);
    if (refusal) return refused(refusal.message);
    throw error;
  }
}

/** Goes on with what was done; a refusal ends the operation around it too. */
export function accepted<Success extends { readonly ok: true }>(outcome: Success | Refusal): Success {
  return outcome.ok ? outcome : refuse(outcome.message);
}
