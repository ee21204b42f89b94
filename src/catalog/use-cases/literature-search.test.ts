/*
 * Runs the search against a stubbed fetch and a switchable connection, so the outgoing query, the
 * offline refusal and the failure messages are checked without a network.
 */
import { expect, it, vi } from 'vitest';
import { LiteratureSearch } from './literature-search.ts';

const question = { activeIngredient: 'Flunixin', species: 'Equino', minYear: 2021 };

it('asks the index for works, and for nothing without a connection', async () => {
  const reply = { hitCount: 31, resultList: { result: [{ id: '1', title: 'A <i>dose</i>' }] } };
  const fetch = vi.fn(async (_address: string) => Response.json(reply));
  // Both runs share one spy, so checking it between them proves that the offline run sent nothing.
  const search = (isOnline: boolean) => new LiteratureSearch(fetch, () => isOnline).execute(question);
  expect(await search(false)).toMatchObject({ code: 'OFFLINE' });
  expect(fetch).not.toHaveBeenCalled();
  expect(await search(true)).toMatchObject({ totalHits: 31, hits: [{ title: 'A dose' }] });
  // Reading the parameter through `URL` undoes the percent-encoding, so the query is compared as
  // plain text.
  expect(new URL(fetch.mock.calls[0]?.[0] ?? '').searchParams.get('query')).toContain('(Flunixin) AND');
});

// An error status and a rejected request take separate paths in the search, each with its own
// message.
it.each([
  [
    async () => new Response('', { status: 503 }),
    'A base científica respondeu 503. Tente novamente em instantes.',
  ],
  [
    async () => Promise.reject(new TypeError('Failed to fetch')),
    'Não foi possível consultar a base científica agora. Tente novamente em instantes.',
  ],
])('says so when the index does not answer', async (fetch, message) => {
  expect(await new LiteratureSearch(fetch, () => true).execute(question)).toMatchObject({ message });
});
