/*
 * Removes a leftover guard entry from persistent string storage and logs the reason that it held.
 * An entry that isn't marked active stays where it is.
 */
import { parseJson } from '@/lib/stored-values.ts';
import { asPlainObject, optionalString } from '@/lib/values.ts';
import { readPersistentString, removePersistentString } from '@/platform/string-store.ts';
import { bootstrapLogger } from './bootstrap-log.ts';

const LEGACY_SAFE_MODE_KEY = 'ost:safe-mode';

/** Earlier versions locked themselves up after a failed start; once the database opens, that is over. */
export function clearLegacySafeModeGuard(): void {
  const { active, reason } = readGuard();
  // Only the boolean true counts as active, and nothing is logged unless the removal reports
  // success.
  if (active !== true || !removePersistentString(LEGACY_SAFE_MODE_KEY)) return;
  bootstrapLogger.info('Guard legado de safe mode removido após inicialização válida do banco local.', {
    storageKey: LEGACY_SAFE_MODE_KEY,
    reason: optionalString(reason) ?? 'unknown',
  });
}

/**
 * Both fields stay unknown because stored JSON can hold values of any type.
 */
function readGuard(): { active?: unknown; reason?: unknown } {
  return asPlainObject(parseJson(readPersistentString(LEGACY_SAFE_MODE_KEY) ?? ''));
}
