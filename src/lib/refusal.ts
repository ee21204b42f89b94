/** What an operation answers when it did nothing, in words for the person who asked for it. */
export interface Refusal<Code extends string = string> {
  success: false;
  message: string;
  code?: Code;
  /** What is wrong with each field of a form. */
  errors?: Readonly<Record<string, string | undefined>>;
  /** Figures that the person needs for deciding how to go on. */
  metadata?: Readonly<Record<string, number>>;
}

class Refused extends Error {
  readonly details: Omit<Refusal, 'success' | 'message'>;

  constructor(message: string, details: Omit<Refusal, 'success' | 'message'>) {
    super(message);
    this.details = details;
  }
}

/** Ends the operation from anywhere inside it. A transaction around it then leaves nothing behind. */
export function refuse(message: string, details: Omit<Refusal, 'success' | 'message'> = {}): never {
  throw new Refused(message, details);
}

/** For a form that can't be saved as it is. Without errors it does nothing. */
export function refuseErrors(errors: Readonly<Record<string, string | undefined>>): void {
  const [first] = Object.values(errors).filter(Boolean);
  if (first) refuse(first, { errors });
}

/** Runs an operation that may refuse. Any other failure is thrown on. */
export async function answer<Result extends object>(
  operation: () => Promise<Result>,
): Promise<({ success: true } & Result) | Refusal> {
  try {
    return { success: true, ...(await operation()) };
  } catch (error) {
    if (error instanceof Refused) return { success: false, message: error.message, ...error.details };
    throw error;
  }
}
