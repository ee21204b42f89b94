import { addStamp, hasSeen, hasSeenAllOf, hasSeenAny } from '@/sync/model/version-stamps.ts';
import { anonymizeClientRecord, isAnonymizedClient } from './anonymized-client.ts';
import type { Client } from './client.ts';
import { CLIENT_MERGE_BACKFILL_FIELDS } from './client-merge.ts';

type Versions = Readonly<Record<'own' | 'servers', Client>>;

/** Whether one of two people ended the client in this way, and the other didn't know of it. */
function isEndedBlindly({ own, servers }: Versions, isEnded: (client: Client) => boolean): boolean {
  return (isEnded(own) && !hasSeenAllOf(servers, own)) || (isEnded(servers) && !hasSeenAllOf(own, servers));
}

/** Nobody decides between an erased client and what a colleague wrote meanwhile. */
export function isErasedBlindly(versions: Versions): boolean {
  return isEndedBlindly(versions, isAnonymizedClient);
}

/** What stands of a client whom one person erased or merged while another one worked on the record. */
export function joinClientVersions(merged: Client, versions: Versions): Client {
  if (isErasedBlindly(versions)) return anonymizeClientRecord(merged);
  const { own, servers } = versions;
  // Whatever was written goes to the client who stays.
  if (!merged.mergedIntoId) return merged;
  return { ...stampUnread(merged, versions), deletedAt: servers.deletedAt ?? own.deletedAt ?? null };
}

/**
 * What whoever merged the client hadn't heard of counts as written after the merge. By its own time, the notes that the
 * merge put together would be the later ones, and a gate's code noted in the stable that morning was gone.
 */
function stampUnread(merged: Client, { own, servers }: Versions): Client {
  const { fieldHlc = {} } = merged;
  const mergedAt = fieldHlc['mergedIntoId'];
  const merging = own.mergedIntoId ? own : servers;
  // Earlier programs don't say what they had heard of: all of the archived entry would replace what stands.
  if (!mergedAt || (own.mergedIntoId && servers.mergedIntoId) || !hasSeenAny(merging)) return merged;
  const unread = CLIENT_MERGE_BACKFILL_FIELDS.filter((field) => {
    const writtenAt = fieldHlc[field] ?? '';
    return writtenAt < mergedAt && !hasSeen(merging.fieldHlc ?? {}, writtenAt);
  });
  return unread.length > 0 ? { ...merged, fieldHlc: addStamp(fieldHlc, `${mergedAt}+`, unread) } : merged;
}
