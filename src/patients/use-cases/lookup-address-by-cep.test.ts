/*
 * Runs the postal code lookup against canned replies, then passes what it found to fillAddress.
 * The first table covers the ways to end without an address, and the later tests settle which form
 * fields an answer may overwrite. What the user typed has to survive, both before and during the
 * request.
 */
import { expect, it } from 'vitest';
import { createEmptyClientForm } from '../model/client-form.ts';
import { fillAddress } from '../model/postal-address.ts';
import { LookupAddressByCepUseCase } from './lookup-address-by-cep.ts';

/**
 * The canned fetch ignores the URL and the signal. Because it is async, an answer that throws
 * becomes a rejected promise, as a lost network would.
 */
const service = (answer: () => Response) => new LookupAddressByCepUseCase(async () => answer());
const fail = () => {
  throw new TypeError('Failed to fetch');
};

// The half code ends before any request, so its reply is never used. The hotel page arrives with
// status 200 and fails only when it is parsed as JSON.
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
  // The street differs from the one in `asked`, so it was typed during the request and wins over
  // the reply.
  expect(result.status === 'found' && fillAddress(typed, result.address, { asked: form }).street).toBe(
    typed.street,
  );
  // The blank bairro leaves "Centro" in place, the typed complement beats "lado par", and "sp" is
  // stored in capitals.
  expect(result.status === 'found' && fillAddress(form, result.address, { asked: form })).toMatchObject({
    zipCode: '01310-100',
    street: 'Avenida Paulista',
    complement: 'Baia 3',
    district: 'Centro',
    city: 'São Paulo',
    stateCode: 'SP',
    ibgeCode: '3550308',
  });
});

it('leaves nothing of the address that a mistyped code had filled in', () => {
  const itu = {
    zipCode: '13300-100',
    street: 'Rua Floriano Peixoto',
    complement: 'até 999/1000',
    district: 'Centro',
    city: 'Itu',
    stateCode: 'SP',
    ibgeCode: '3523909',
  };
  const mairinque = { zipCode: '18120-000', city: 'Mairinque', stateCode: 'SP', ibgeCode: '3528403' };
  // One code for the whole town.
  const found = { ...mairinque, street: '', complement: '', district: '' };
  // The form still holds Itu's address under the new code, except for the district, which the user
  // changed. Fields equal to `earlier` are replaced, even by an empty street; the changed district
  // stays.
  const asked = { ...createEmptyClientForm(), ...itu, zipCode: '18120-000', district: 'Três Irmãos' };
  expect(fillAddress(asked, found, { asked, earlier: itu })).toMatchObject({
    ...found,
    district: 'Três Irmãos',
  });
});

// The canned fetch still delivers a usable reply, so the status can come only from the check of
// the signal after the request.
it('drops an answer that the user no longer waits for', async () => {
  const result = await service(() => Response.json({ cep: '01310100' })).execute(
    '01310100',
    AbortSignal.abort(),
  );
  expect(result.status).toBe('aborted');
});
