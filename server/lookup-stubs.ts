/*
 * Answers the client's lookups of postal codes, companies, articles and the latest app version
 * from fixed data. The request's path is tried against a table of patterns, and the digits
 * captured from it go to the matching function. A function that finds nothing returns null, which
 * leads to the 404 at the end.
 */
import { isValidCnpj } from '@/lib/tax-numbers.ts';

/**
 * Only these two postal codes are found. The first address also serves as that of the example
 * company, so changing it changes both answers.
 */
const ADDRESSES = [
  {
    cep: '01310100',
    logradouro: 'Avenida Paulista',
    complemento: '',
    bairro: 'Bela Vista',
    localidade: 'São Paulo',
    uf: 'SP',
    ibge: '3550308',
  },
  {
    cep: '13087000',
    logradouro: 'Rua dos Haras',
    complemento: '',
    bairro: 'Sousas',
    localidade: 'Campinas',
    uf: 'SP',
    ibge: '3509502',
  },
];

/**
 * Every search returns both articles, whatever its query says, because only the path is looked at.
 */
const ARTICLES = [
  {
    id: '900001',
    source: 'MED',
    title: 'Example trial of an anti-inflammatory drug in <i>horses</i>',
    authorString: 'Example A, Example B.',
    journalInfo: { journal: { title: 'Example Veterinary Journal' } },
    pubYear: '2025',
    pubTypeList: { pubType: ['Randomized Controlled Trial'] },
    abstractText:
      'Ten horses were treated. The dose was 1.1 mg/kg every 12 hours. No horse showed side effects.',
    isOpenAccess: 'Y',
  },
  {
    id: '900002',
    source: 'MED',
    title: 'Example systematic review of pain relief',
    authorString: 'Example C.',
    journalInfo: { journal: { title: 'Example Reviews' } },
    pubYear: '2023',
    pubTypeList: { pubType: ['Systematic Review'] },
    abstractText: 'Twelve trials were compared.',
    isOpenAccess: 'N',
  },
];

/** Stand-ins for the public services that the client asks, so that development and tests need no internet. */
const LOOKUPS: [path: RegExp, answer: (value: string) => object | null][] = [
  [/^\/api\/cep\/v1\/(\d{8})$/, describeAddress],
  [/^\/ws\/(\d{8})\/json\/$/, (cep) => findAddress(cep) ?? { erro: true }],
  [/^\/api\/cnpj\/v1\/(\d{14})$/, findCompany],
  [
    /^\/europepmc\/webservices\/rest\/search$/,
    () => ({ hitCount: ARTICLES.length, resultList: { result: ARTICLES } }),
  ],
  [
    /^\/downloads\/latest\.json$/,
    () => ({ versionCode: 1, versionName: '1.0', apkUrl: 'https://example.com/app.apk' }),
  ],
];

export async function answerLookup(request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  for (const [pattern, answer] of LOOKUPS) {
    const match = pattern.exec(pathname);
    // Patterns without a group capture nothing, so their function gets an empty string and ignores
    // it.
    const found = match && answer(match[1] ?? '');
    // A null lets the loop go on. The postal code 99999999 therefore ends in a 404 under
    // /api/cep/v1/, but under /ws/ it gets a normal reply with erro set to true, since that entry
    // never returns null.
    if (found) return Response.json(found);
  }
  return Response.json({ message: 'Não encontrado.' }, { status: 404 });
}

function findAddress(cep: string) {
  // Compares the bare eight digits, as the patterns capture them; they let no hyphen through.
  return ADDRESSES.find((address) => address.cep === cep) ?? null;
}

/** The other service of postal codes has words of its own. */
function describeAddress(cep: string): object | null {
  const address = findAddress(cep);
  if (!address) return null;
  // Renames the Portuguese fields: 01310100 gives the state SP, the city São Paulo and the street
  // Avenida Paulista.
  const { logradouro: street, bairro: neighborhood, localidade: city, uf: state } = address;
  return { cep, state, city, neighborhood, street };
}

function findCompany(cnpj: string): object | null {
  const [address] = ADDRESSES;
  // Any number that passes isValidCnpj gets the same company, with the requested number in it. An
  // invalid one gives null and so a 404, though it has 14 digits.
  if (!(isValidCnpj(cnpj) && address)) return null;
  const { cep, logradouro, bairro, localidade: municipio, uf } = address;
  return {
    cnpj,
    razao_social: 'Clínica Exemplo Ltda',
    nome_fantasia: 'Clínica Exemplo',
    cnae_fiscal: 7500100,
    data_inicio_atividade: '2015-03-20',
    ddd_telefone_1: '1133334444',
    email: 'contato@example.com',
    cep,
    logradouro,
    numero: '100',
    bairro,
    municipio,
    uf,
  };
}
