import { expect, it } from 'vitest';
import { createEmptyClientForm } from '../model/client-form.ts';
import { fillAddress } from '../model/postal-address.ts';
import { LookupAddressByCepUseCase } from './lookup-address-by-cep.ts';

const answer = (reply: object | Error) =>
  new LookupAddressByCepUseCase(async () => {
    if (reply instanceof Error) throw reply;
    return { ...reply };
  });

it.each([
  ['01310', {}, 'invalid'],
  ['01310-100', { erro: true }, 'not_found'],
  ['01310-100', new Error('HTTP 404 em /api/cep/v1/01310100'), 'not_found'],
  ['01310-100', new Error('Timeout ao acessar /api/cep/v1/01310100'), 'error'],
])('%s answered with %s: %s', async (cep, reply, status) => {
  expect(await answer(reply).execute(cep)).toMatchObject({ status });
});

it('fills in what the service knows, whatever it calls the fields', async () => {
  const form = { ...createEmptyClientForm(), complement: 'Baia 3', district: 'Centro' };
  const replies = [
    {
      cep: '01310100',
      logradouro: 'Avenida Paulista',
      localidade: 'São Paulo',
      uf: 'SP',
      complemento: 'lado par',
    },
    { cep: '01310100', street: 'Avenida Paulista', city: 'São Paulo', state: 'SP' },
  ];
  for (const reply of replies) {
    const result = await answer(reply).execute('01310-100');
    expect(result.status === 'found' && fillAddress(form, result.address)).toMatchObject({
      zipCode: '01310-100',
      street: 'Avenida Paulista',
      complement: 'Baia 3',
      district: 'Centro',
      city: 'São Paulo',
      stateCode: 'SP',
    });
  }
});

it('drops an answer that the user no longer waits for', async () => {
  const result = await answer({ cep: '01310100' }).execute('01310100', AbortSignal.abort());
  expect(result.status).toBe('aborted');
});
