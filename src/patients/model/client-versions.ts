import { hasSeenAllOf } from '@/sync/model/version-stamps.ts';
import { anonymizeClientRecord, isAnonymizedClient } from './anonymized-client.ts';
import type { Client } from './client.ts';

interface Versions {
  own: Client;
  servers: Client;
  /** Whether both tell whose changes they have seen. */
  areStamped: boolean;
}

/** Whether one of two people ended the client in this way, and the other didn't know of it. */
function isEndedBlindly({ own, servers }: Versions, isEnded: (client: Client) => boolean): boolean {
  return (isEnded(own) && !hasSeenAllOf(servers, own)) || (isEnded(servers) && !hasSeenAllOf(own, servers));
}

/** Nobody decides between an erased client and what a colleague wrote meanwhile. */
export function isErasedBlindly(versions: Versions): boolean {
  return isEndedBlindly(versions, isAnonymizedClient);
}

/** What stands of a client whom one person erased, merged or deleted while another one worked on the record. */
export function joinClientVersions(merged: Client, versions: Versions): Client {
  if (isErasedBlindly(versions)) return anonymizeClientRecord(merged);
  const { own, servers, areStamped } = versions;
  // Whatever was written goes to the client who stays.
  if (merged.mergedIntoId) return { ...merged, deletedAt: servers.deletedAt ?? own.deletedAt ?? null };
  const [deleted, living] = own.deletedAt ? [own, servers] : [servers, own];
  const isMissed = areStamped && deleted.deletedAt && !living.deletedAt && !hasSeenAllOf(deleted, living);
  // Whoever deleted the client didn't know what would be lost.
  return isMissed ? { ...merged, deletedAt: null } : merged;
}
