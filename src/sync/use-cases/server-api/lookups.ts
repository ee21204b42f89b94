/*
 * Looks up postal codes and companies in a public register, after reducing the input to its
 * digits. Passing this origin as the base also keeps the device's key and id out of the headers.
 */
import type { PlainObject } from '@/lib/values.ts';
import { BRASIL_API_ORIGIN, requestSyncApi } from './request.ts';

export async function lookupCep(text: string): Promise<PlainObject> {
  const cep = digitsOf(text, 8, 'CEP inválido. Informe 8 dígitos.');
  return requestSyncApi(`/api/cep/v1/${cep}`, {}, BRASIL_API_ORIGIN);
}

export async function lookupCnpj(text: string): Promise<PlainObject> {
  const cnpj = digitsOf(text, 14, 'CNPJ inválido. Informe 14 dígitos.');
  return requestSyncApi(`/api/cnpj/v1/${cnpj}`, {}, BRASIL_API_ORIGIN);
}

/**
 * `01310-100` becomes `01310100` and passes as 8 digits; `0131` throws, and no request is sent.
 */
function digitsOf(text: string, count: number, refusal: string): string {
  const digits = text.replace(/\D/g, '');
  if (digits.length !== count) throw new Error(refusal);
  return digits;
}
