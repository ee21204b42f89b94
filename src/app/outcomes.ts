import { failureText } from '@/lib/failures.ts';
import { type FieldErrors, readRefusal } from '@/lib/refusal.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { FULL_DISK_MESSAGE, isDiskFull } from '@/platform/full-disk.ts';
import { logger } from '@/platform/log.ts';
import { keepServerWords } from '@/sync/model/server-words.ts';
import { showToast, showUndoToast } from '@/ui/index.ts';

/** Most operations refuse with `refuse`; others have results of their own, which say the same. */
type Refused = { readonly success: false } | { readonly ok: false };

/** A result without its refusals. */
export type Done<Result> = Exclude<Result, Refused>;

/** What to tell when an operation fails; a function is given the reason. */
export type FailureText = string | ((reason: string) => string);

export interface UndoableChange<Result extends object> {
  change: () => Promise<Result>;
  failed: FailureText;
  /** "Cliente excluído." */
  done: string;
  undo: (result: Done<Result>) => Promise<object>;
  undoFailed: FailureText;
}

/** A reason takes longer to read than a success. */
const REFUSAL_MS = 8000;

const log = logger.module('outcomes');

/**
 * Does what the user asked for. A refusal or failure becomes a message of its own, and gives null. A dialog that stays
 * open can `show` it itself.
 */
export async function attempt<Result extends object>(
  operation: () => Promise<Result>,
  failed: FailureText,
  showErrors?: (errors: FieldErrors) => void,
  show = showRefusal,
): Promise<Done<Result> | null> {
  try {
    const result = await operation();
    if (isDone(result)) return result;
    tellRefusal(result, failed, showErrors, show);
  } catch (error) {
    const refusal = readRefusal(error);
    if (refusal) tellRefusal(refusal, failed, showErrors, show);
    else tellFailure(error, failed, show);
  }
  return null;
}

/** Does what the user may take back for as long as the message about it shows. */
export async function changeWithUndo<Result extends object>(
  undoable: UndoableChange<Result>,
): Promise<Done<Result> | null> {
  const result = await attempt(undoable.change, undoable.failed);
  if (result) {
    showUndoToast(undoable.done, () => attempt(() => undoable.undo(result), undoable.undoFailed));
  }
  return result;
}

export function showRefusal(message: string): void {
  showToast(keepServerWords(message), 'danger', REFUSAL_MS);
}

function isDone<Result extends object>(result: Result): result is Done<Result> {
  return !('success' in result && result.success === false) && !('ok' in result && result.ok === false);
}

function tellRefusal(
  refusal: { message?: unknown; error?: unknown; errors?: FieldErrors },
  failed: FailureText,
  showErrors: ((errors: FieldErrors) => void) | undefined,
  show: (message: string) => void,
): void {
  const { message, error, errors } = refusal;
  // Written for people, unlike a failure. Some results name only a code.
  const reason = firstNonBlankText(message, error);
  // A form says beside its fields what is wrong with them.
  if (errors && showErrors) showErrors(errors);
  else if (typeof failed === 'string') show(reason || failed);
  else show(failed(reason || 'operação recusada.'));
}

function tellFailure(error: unknown, failed: FailureText, show: (message: string) => void): void {
  const isFull = isDiskFull(error);
  const reason = isFull ? FULL_DISK_MESSAGE : failureText(error);
  // Other reasons are for programmers; this one only the user can do something about.
  const text = typeof failed === 'function' ? failed(reason) : isFull ? reason : failed;
  log.error(text, { error: reason });
  show(text);
}
