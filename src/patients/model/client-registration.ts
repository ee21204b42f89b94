import type { Client } from './client.ts';
import { findSameClient } from './client-duplicates.ts';
import { clientSearchText } from './client-form.ts';

/**
 * A new client as it is to be stored. One that the clinic already has is updated instead, with nothing lost
 * that was left out this time.
 */
export function registerClient(entered: Client, clients: readonly Client[]): Client {
  const known = findSameClient(clients, entered);
  if (!known) return entered;
  const { id: _id, createdAt: _createdAt, ...details } = entered;
  const given = Object.entries(details).filter(([, value]) => Boolean(value));
  const client: Client = { ...known, ...Object.fromEntries(given) };
  return { ...client, normalizedSearch: clientSearchText(client) };
}
