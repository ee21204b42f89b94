/*
 * Settles a crossing of two versions by comparing when each was last changed. The result is only a
 * verdict; the row and the server's record stay as they are.
 */
import { textOr } from '@/lib/stored-values.ts';
import type { SyncConflictOutcome } from './dispatch.ts';
import type { OutboxItem } from './outbox.ts';
import { readOutboxRecordUpdatedAt } from './outbox-change.ts';

export type LwwVerdict = 'equal' | 'local-newer' | 'held' | 'remote-wins';

/** Whose version stands when this device's change and the server's have crossed, and nothing merges them. */
export function judgeConflict(item: OutboxItem, outcome: SyncConflictOutcome, canBeHeld = false): LwwVerdict {
  const localTime = readOutboxRecordUpdatedAt(item.payload);
  const remoteTime = readRemoteUpdatedAt(outcome);
  const canResend = outcome.remoteRevision !== undefined;
  // Two missing times both read as empty text and must not pass for equal.
  if (localTime !== '' && localTime === remoteTime) return 'equal';
  // Compared as text, which follows time only while both are ISO strings of the same form and
  // zone. Without a remote revision even a later local change falls through to the last line.
  if (canResend && (remoteTime === '' || localTime > remoteTime)) return 'local-newer';
  return canBeHeld ? 'held' : 'remote-wins';
}

export function readRemoteUpdatedAt({ remoteRecord }: SyncConflictOutcome): string {
  return textOr(remoteRecord?.['updatedAt']);
}
