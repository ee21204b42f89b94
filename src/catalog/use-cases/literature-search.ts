/*
 * Turns a question about an active ingredient into one request to the index, and its JSON reply
 * into sorted hits with a total. `execute` checks the question and the connection, `ask` does the
 * request, and the literature model builds the query and reads each record. A refusal from any of
 * these steps reaches the caller as the result of `answer`.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import { readRecords } from '@/lib/stored-values.ts';
import { asPlainObject, isFiniteNumber, type PlainObject } from '@/lib/values.ts';
import type { httpFetch } from '@/platform/http.ts';
import {
  buildLiteratureQuery,
  compareLiteratureHits,
  type LiteratureAnswer,
  type LiteratureQuestion,
  readLiteratureHit,
} from '../model/literature.ts';

/** Europe PMC, a public index of the life sciences. */
const SEARCH_ADDRESS = 'https://www.ebi.ac.uk/europepmc/webservices/rest/search';
const WORK_ADDRESSES = { doi: 'https://doi.org', article: 'https://europepmc.org/article' };
const PAGE_SIZE = 12;

/** Finds works that a dose can be based on. */
export class LiteratureSearch {
  private readonly fetch: typeof httpFetch;
  private readonly isOnline: () => boolean;

  constructor(fetch: typeof httpFetch, isOnline: () => boolean) {
    this.fetch = fetch;
    this.isOnline = isOnline;
  }

  execute({ activeIngredient, species, minYear }: LiteratureQuestion) {
    return answer(async (): Promise<LiteratureAnswer> => {
      // Stands before the connection check, so a blank ingredient gives an empty answer even when
      // offline.
      if (!activeIngredient.trim()) return { totalHits: 0, hits: [] };
      if (!this.isOnline()) {
        refuse('A busca na literatura precisa de conexão com a internet.', { code: 'OFFLINE' });
      }
      const reply = await this.ask(buildLiteratureQuery(activeIngredient, species, minYear));
      const found = readRecords(asPlainObject(reply['resultList'])['result'], (record) =>
        readLiteratureHit(record, WORK_ADDRESSES),
      );
      // The index counts all its matches, while one page brings at most 12: the total may be 31
      // with 12 hits. A count that is no finite number becomes 0.
      const totalHits = reply['hitCount'];
      return {
        totalHits: isFiniteNumber(totalHits) ? totalHits : 0,
        hits: found.sort(compareLiteratureHits),
      };
    });
  }

  private async ask(query: string): Promise<PlainObject> {
    // Each value is encoded, since a space or `&` in the query would otherwise break the address.
    // The `sort` here decides which 12 works come back; `compareLiteratureHits` only orders those.
    const asked = Object.entries({
      query,
      format: 'json',
      resultType: 'core',
      pageSize: PAGE_SIZE,
      sort: 'P_PDATE_D desc',
    }).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
    // The catch covers a request that rejects. A reply such as 503 resolves, so `ok` is checked
    // separately below.
    const response = await this.fetch(`${SEARCH_ADDRESS}?${asked.join('&')}`, {
      headers: { Accept: 'application/json' },
    }).catch(() =>
      refuse('Não foi possível consultar a base científica agora. Tente novamente em instantes.'),
    );
    if (!response.ok) {
      refuse(`A base científica respondeu ${response.status}. Tente novamente em instantes.`);
    }
    return asPlainObject(await response.json());
  }
}
