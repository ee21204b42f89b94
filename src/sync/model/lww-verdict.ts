import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { textOr } from '@/lib/stored-values.ts';
import { isPlainObject } from '@/lib/values.ts';
import { isOnServer, isSameFile } from './attachment-upload.ts';
import { isSurfaceableConflictType } from './conflict.ts';
import type { SyncConflictOutcome } from './dispatch.ts';
import type { OutboxItem } from './outbox.ts';
import { readOutboxRecordUpdatedAt } from './outbox-change.ts';

export type LwwVerdict = 'equal' | 'local-newer' | 'held' | 'remote-wins';

/** Whose version stands when this device's change and the server's have crossed. */
export function judgeConflict(item: OutboxItem, outcome: SyncConflictOutcome): LwwVerdict {
  const localTime = readOutboxRecordUpdatedAt(item.payload);
  const remoteTime = readRemoteUpdatedAt(outcome);
  const canResend = outcome.remoteRevision !== undefined;
  if (localTime !== '' && localTime === remoteTime) {
    return canResend && knowsMoreFiles(item, outcome) ? 'local-newer' : 'equal';
  }
  if (canResend && (remoteTime === '' || localTime > remoteTime)) return 'local-newer';
  return isSurfaceableConflictType(item.aggregateType) ? 'held' : 'remote-wins';
}

export function readRemoteUpdatedAt({ remoteRecord }: SyncConflictOutcome): string {
  return textOr(remoteRecord?.['updatedAt']);
}

/** An upload adds the server's keys to an encounter without changing its time. */
function knowsMoreFiles(
  { aggregateType, payload }: OutboxItem,
  { remoteRecord }: SyncConflictOutcome,
): boolean {
  if (aggregateType !== 'encounters' || !isPlainObject(payload.record)) return false;
  const [own, remote] = [payload.record, remoteRecord].map(
    (record) => normalizeEncounter(record).attachments,
  );
  const isMissing = (file: EncounterAttachment) =>
    isOnServer(file) && !remote?.some((sent) => isSameFile(sent, file) && isOnServer(sent));
  return own?.some(isMissing) ?? false;
}
