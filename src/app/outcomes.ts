import type { Refusal } from '@/lib/refusal.ts';
import { logger } from '@/platform/log.ts';
import { showToast, showUndoToast } from '@/ui/index.ts';

export type { Refusal };

/** What to tell when an operation fails; a function is given the failure's own message. */
export type FailureText = string | ((message: string) => string);

export interface UndoableChange<Result extends object> {
  change: () => Promise<Result | Refusal>;
  failed: FailureText;
  /** "Cliente excluído." */
  done: string;
  undo: (result: Result) => Promise<object>;
  undoFailed: FailureText;
}

/** A reason takes longer to read than a success. */
const REFUSAL_MS = 8000;

const log = logger.module('outcomes');

/** Does what the user asked for. A refusal or failure becomes a message of its own, and gives null. */
export async function attempt<Result extends object>(
  operation: () => Promise<Result | Refusal>,
  failed: FailureText,
  showErrors?: (errors: NonNullable<Refusal['errors']>) => void,
): Promise<Result | null> {
  try {
    const result = await operation();
    if (!isRefusal(result)) return result;
    // A form says beside its fields what is wrong with them.
    if (result.errors && showErrors) showErrors(result.errors);
    else showRefusal(result.message);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    const text = typeof failed === 'string' ? failed : failed(message);
    log.error(text, { error: message });
    showRefusal(text);
  }
  return null;
}

/** Does what the user may take back for as long as the message about it shows. */
export async function changeWithUndo<Result extends object>(
  undoable: UndoableChange<Result>,
): Promise<Result | null> {
  const result = await attempt(undoable.change, undoable.failed);
  if (result) {
    showUndoToast(undoable.done, () => attempt(() => undoable.undo(result), undoable.undoFailed));
  }
  return result;
}

export function showRefusal(message: string): void {
  showToast(message, 'danger', REFUSAL_MS);
}

function isRefusal(result: object): result is Refusal {
  return 'success' in result && result.success === false;
}
