/*
 * Reads how many records name a client and turns the counts into a weight and a text for merging.
 * Counts that are undefined have not been read yet; the text then says so.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { clientsUseCases } from '@/container/patients.ts';
import { joinPresent } from '@/lib/formats.ts';
import { formatDocument } from '@/lib/input-masks.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';
import { describeClient } from '@/patients/model/client-contact.ts';
import type { ClientLinkCounts } from '@/patients/model/client-links.ts';

/** A client with the records that name it; without counts until these are read. */
export interface CountedClient {
  client: Client;
  counts: ClientLinkCounts | undefined;
}

/**
 * Accepts a missing id, so it can be called before a second entry is chosen; nothing is counted
 * then. The query function stays the same until the id changes.
 */
export function useLinkCounts(clientId: string | undefined): ClientLinkCounts | undefined {
  return useLiveQuery(
    useCallback(
      async () => (clientId ? clientsUseCases.countClientLinks.execute(clientId) : undefined),
      [clientId],
    ),
  ).result;
}

/** The entry with more of these is the one that people work with. */
export function clientMergeWeight(counts: ClientLinkCounts | undefined): number {
  // For example, 3 animals and 12 charges weigh 15. Unread counts weigh 0, just like a client with
  // no records.
  return counts ? counts.animals + counts.charges : 0;
}

export function describeMergeImpact({ client, counts }: CountedClient): string {
  const document = formatDocument(client.document, client.type);
  return joinPresent([
    ...(counts ? [`${counts.animals} animais`, `${counts.charges} cobranças`] : ['Contando os vínculos…']),
    document ? `CPF/CNPJ ${document}` : describeClient(client),
  ]);
}

export function nameOf(client: Client): string {
  return clientDisplayName(client) || '—';
}
