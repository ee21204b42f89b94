/** What an operation answers when it did nothing, in words for the person who asked for it. */
export interface Refusal<Code extends string = string> {
  success: false;
  message: string;
  code?: Code;
  /** What is wrong with each field of a form. */
  errors?: FieldErrors;
  /** Figures that the person needs for deciding how to go on. */
  metadata?: Readonly<Record<string, number>>;
}

export type FieldErrors = Readonly<Record<string, string | undefined>>;

type Details = Omit<Refusal, 'success' | 'message'>;

class Refused extends Error {
  readonly details: Details;

  constructor(message: string, details: Details) {
    super(message);
    this.details = details;
  }
}

/** Ends the operation from anywhere inside it. A transaction around it then leaves nothing behind. */
export function refuse(message: string, details: Details = {}): never {
  throw new Refused(message, details);
}

/** For a form that can't be saved as it is. Without errors it does nothing. */
export function refuseErrors(errors: FieldErrors): void {
  const [first] = Object.values(errors).filter(Boolean);
  if (first) refuse(first, { errors });
}

/**
 * Runs an operation that may refuse. Any other failure is thrown on, unless the caller has words for it; by then a
 * transaction has left nothing behind.
 */
export async function answer<Result extends object>(
  operation: () => Promise<Result>,
  describeFailure?: (error: unknown) => Pick<Refusal, 'code' | 'message'>,
): Promise<({ success: true } & Result) | Refusal> {
  try {
    return { success: true, ...(await operation()) };
  } catch (error) {
    const refusal = readRefusal(error);
    if (refusal) return refusal;
    if (describeFailure) return { success: false, ...describeFailure(error) };
    throw error;
  }
}

/** Null for a failure, whose words are for programmers. */
export function readRefusal(error: unknown): Refusal | null {
  return error instanceof Refused ? { success: false, message: error.message, ...error.details } : null;
}

/** For an operation within a larger one: its refusal ends, and undoes, that one too. */
export function orRefuse<Result extends object>(result: Result): Exclude<Result, Refusal> {
  if (isRefusal(result)) refuse(result.message, result);
  return result as Exclude<Result, Refusal>;
}

function isRefusal(result: object): result is Refusal {
  return 'success' in result && result.success === false;
}
