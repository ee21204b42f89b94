import { maskPhoneInput } from '@/lib/input-masks.ts';
import { findsWords, putNamedFirst } from '@/lib/search-text.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { type Client, hasClientName } from './client.ts';
import { clientSearchText } from './client-form.ts';

/** A client with its texts folded. */
export interface SearchableClient {
  readonly client: Client;
  readonly text: string;
  /** Of the document and of the phone, with a blank between them. */
  readonly digits: string;
}

/** Each is folded once: folding all five thousand whenever one of them is saved would be felt. */
const prepared = new WeakMap<Client, SearchableClient>();

/** The clients that the list shows; those without any name stay out. */
export function prepareClientSearch(clients: readonly Client[]): SearchableClient[] {
  return clients.filter(hasClientName).map((client) => {
    const known = prepared.get(client) ?? toSearchable(client);
    prepared.set(client, known);
    return known;
  });
}

function toSearchable(client: Client): SearchableClient {
  const digits = `${onlyDigits(client.document)} ${onlyDigits(client.phone)}`;
  return { client, text: clientSearchText(client), digits };
}

/**
 * A number typed with its punctuation also finds the document or phone that is stored without, and one copied from a message,
 * "+55 34 ...", its client: not found, whoever writes was registered a second time.
 */
export function searchClients(clients: readonly SearchableClient[], search: string): Client[] {
  const isFound = findsWords(search);
  const digits = /\p{L}/u.test(search) ? '' : onlyDigits(search);
  const phone = onlyDigits(maskPhoneInput(search)) || digits;
  const hasNumber = (entry: SearchableClient) =>
    entry.digits.includes(digits) || entry.digits.endsWith(` ${phone}`);
  return clients
    .filter((entry) => isFound(entry.text) || (digits !== '' && hasNumber(entry)))
    .map(({ client }) => client);
}

/** More would only be scrolled past. */
const OFFERED_CLIENTS = 8;

/** What a picker offers: a farm comes before the clients of a town that is called so. */
export function offerClients(clients: readonly SearchableClient[], search: string): Client[] {
  return putNamedFirst(searchClients(clients, search), search).slice(0, OFFERED_CLIENTS);
}

export interface ClientMetrics {
  total: number;
  active: number;
  withDocument: number;
}

export function countClients(clients: readonly SearchableClient[]): ClientMetrics {
  return {
    total: clients.length,
    active: clients.filter(({ client }) => client.status === 'ativo').length,
    withDocument: clients.filter(({ client }) => isNonBlankText(client.document)).length,
  };
}
