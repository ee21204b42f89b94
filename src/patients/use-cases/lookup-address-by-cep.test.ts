import { expect, it } from 'vitest';
import { createEmptyClientForm } from '../model/client-form.ts';
import { fillAddress } from '../model/postal-address.ts';
import { LookupAddressByCepUseCase } from './lookup-address-by-cep.ts';

const service = (answer: () => Response) => new LookupAddressByCepUseCase(async () => answer());
const fail = () => {
  throw new TypeError('Failed to fetch');
};

it.each<[string, string, () => Response, string]>([
  ['half a code', '01310', () => Response.json({}), 'invalid'],
  ['an unknown code', '01310-100', () => Response.json({ erro: true }), 'not_found'],
  ['an unknown code, in the words of today', '01310-100', () => Response.json({ erro: 'true' }), 'not_found'],
  ['a list', '01310-100', () => Response.json([]), 'not_found'],
  ['a refusal', '01310-100', () => new Response('', { status: 503 }), 'error'],
  ['the sign-in page of a hotel', '01310-100', () => new Response('<html>'), 'error'],
  ['no network', '01310-100', fail, 'error'],
])('%s is no address', async (_case, cep, answer, status) => {
  expect(await service(answer).execute(cep)).toMatchObject({ status });
});

it('fills in what the service knows, and keeps the complement that was typed', async () => {
  const form = { ...createEmptyClientForm(), complement: 'Baia 3', district: 'Centro' };
  const reply = {
    cep: '01310-100',
    logradouro: 'Avenida Paulista',
    complemento: 'lado par',
    bairro: ' ',
    localidade: 'São Paulo',
    uf: 'sp',
    ibge: '3550308',
  };
  const result = await service(() => Response.json(reply)).execute('01310-100');
  // The street was typed while the service was asked.
  const typed = { ...form, street: 'Estrada do Capim, km 5' };
  expect(result.status === 'found' && fillAddress(typed, result.address, form).street).toBe(typed.street);
  expect(result.status === 'found' && fillAddress(form, result.address, form)).toMatchObject({
    zipCode: '01310-100',
    street: 'Avenida Paulista',
    complement: 'Baia 3',
    district: 'Centro',
    city: 'São Paulo',
    stateCode: 'SP',
    ibgeCode: '3550308',
  });
});

it('drops an answer that the user no longer waits for', async () => {
  const result = await service(() => Response.json({ cep: '01310100' })).execute(
    '01310100',
    AbortSignal.abort(),
  );
  expect(result.status).toBe('aborted');
});
