/*
 * Turns a typed postal code into an address, or into a status with a message for the user.
 * `execute` rejects codes of the wrong length and has the last word on cancellation, while `ask`
 * makes the request and turns each failure into a result. Callers therefore branch on `status` and
 * need no catch.
 */
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { isPlainObject } from '@/lib/values.ts';
import type { httpFetch } from '@/platform/http.ts';
import { mapCepReply, type PostalAddress } from '../model/postal-address.ts';

/** A public register of postal codes that, unlike others, also knows the municipality's IBGE code. */
const POSTAL_CODE_ORIGIN = 'https://viacep.com.br';
const TIME_LIMIT_MS = 15_000;

/** `aborted`: the user typed on; the answer is nobody's any more. */
export type CepLookupResult =
  | { status: 'found'; message: string; address: PostalAddress }
  | { status: 'invalid' | 'error' | 'not_found' | 'aborted'; message: string };

export class LookupAddressByCepUseCase {
  private readonly fetch: typeof httpFetch;

  constructor(fetch: typeof httpFetch) {
    this.fetch = fetch;
  }

  /** Never fails: without a network the address is typed by hand. */
  async execute(text: string, signal = new AbortController().signal): Promise<CepLookupResult> {
    const digits = onlyDigits(text);
    // "01310-100" leaves eight digits and goes on; "01310" leaves five and ends here without a
    // request.
    if (digits.length !== 8) return { status: 'invalid', message: 'Informe um CEP com 8 dígitos.' };
    const result = await this.ask(digits, signal);
    // An abort by the caller surfaces in `ask` as an ordinary error, or comes too late to stop a
    // reply, so the signal is read again here. A timeout doesn't abort this signal and stays an
    // error.
    return signal.aborted ? { status: 'aborted', message: '' } : result;
  }

  private async ask(digits: string, signal: AbortSignal): Promise<CepLookupResult> {
    try {
      const response = await this.fetch(`${POSTAL_CODE_ORIGIN}/ws/${digits}/json/`, {
        headers: { Accept: 'application/json' },
        signal: AbortSignal.any([signal, AbortSignal.timeout(TIME_LIMIT_MS)]),
      });
      if (!response.ok) return { status: 'error', message: 'Não foi possível consultar o CEP agora.' };
      const reply: unknown = await response.json();
      // The comparison as text accepts both true and "true" as the mark of an unknown code.
      if (!isPlainObject(reply) || String(reply['erro']) === 'true') return NOT_FOUND;
      const address = mapCepReply(reply, digits);
      return { status: 'found', message: 'Endereço preenchido pelo CEP.', address };
    } catch {
      return {
        status: 'error',
        message: 'Não foi possível consultar o CEP agora. Preencha manualmente.',
      };
    }
  }
}

/**
 * Declared below the class that uses it, which works because `ask` runs only after the module has
 * loaded. Every unknown code gets this same object.
 */
const NOT_FOUND: CepLookupResult = {
  status: 'not_found',
  message: 'CEP não encontrado. Confira o número ou preencha manualmente.',
};
