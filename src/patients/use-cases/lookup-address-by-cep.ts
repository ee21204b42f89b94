import { onlyDigits } from '@/lib/tax-numbers.ts';
import type { PlainObject } from '@/lib/values.ts';
import { mapCepReply, type PostalAddress } from '../model/postal-address.ts';

/** `aborted`: the user typed on; the answer is nobody's any more. */
export type CepLookupResult =
  | { status: 'found'; message: string; address: PostalAddress }
  | { status: 'invalid' | 'error' | 'not_found' | 'aborted'; message: string };

export class LookupAddressByCepUseCase {
  private readonly lookupCep: (digits: string) => Promise<PlainObject>;

  constructor(lookupCep: (digits: string) => Promise<PlainObject>) {
    this.lookupCep = lookupCep;
  }

  /** Never fails: without a network the address is typed by hand. */
  async execute(text: string, signal?: AbortSignal): Promise<CepLookupResult> {
    const digits = onlyDigits(text);
    if (digits.length !== 8) return { status: 'invalid', message: 'Informe um CEP com 8 dígitos.' };
    const result = await this.ask(digits);
    return signal?.aborted ? { status: 'aborted', message: '' } : result;
  }

  private async ask(digits: string): Promise<CepLookupResult> {
    try {
      const reply = await this.lookupCep(digits);
      if (reply['erro'] === true || reply['erro'] === 'true') return NOT_FOUND;
      const address = mapCepReply(reply, digits);
      return { status: 'found', message: 'Endereço preenchido pelo CEP.', address };
    } catch (error) {
      const isUnknown = error instanceof Error && error.message.startsWith('HTTP 404');
      return isUnknown ? NOT_FOUND : FAILED;
    }
  }
}

const NOT_FOUND: CepLookupResult = {
  status: 'not_found',
  message: 'CEP não encontrado. Confira o número ou preencha manualmente.',
};

const FAILED: CepLookupResult = {
  status: 'error',
  message: 'Não foi possível consultar o CEP agora. Preencha manualmente.',
};
