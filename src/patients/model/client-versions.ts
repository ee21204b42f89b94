import { hasSeenAllOf } from '@/sync/model/version-stamps.ts';
import { anonymizeClientRecord, isAnonymizedClient } from './anonymized-client.ts';
import type { Client } from './client.ts';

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
  return merged.mergedIntoId ? { ...merged, deletedAt: servers.deletedAt ?? own.deletedAt ?? null } : merged;
}
