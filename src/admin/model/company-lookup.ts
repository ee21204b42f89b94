import { formatCep, formatPhone } from '@/lib/input-masks.ts';
import { textOr } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import {
  COMPANY_TEXTS,
  type CompanyForm,
  type CompanyText,
  changeStateCode,
  isTyped,
} from './company-form.ts';
import type { ProfileFieldOrigin } from './company-profile.ts';

type FoundTexts = Partial<Record<CompanyText, string>>;

export function mapCnpjLookupToProfile(reply: PlainObject): FoundTexts {
  return {
    legalName: read(reply, 'razao_social'),
    tradeName: read(reply, 'nome_fantasia'),
    mainCnae: read(reply, 'cnae_principal', 'cnae_fiscal'),
    openingDate: formatOpeningDate(read(reply, 'abertura', 'data_inicio_atividade')),
    phone: formatPhone(read(reply, 'telefone', 'ddd_telefone_1')),
    email: read(reply, 'email'),
    streetNumber: read(reply, 'numero'),
    ...mapCepLookupToProfile(reply),
  };
}

export function mapCepLookupToProfile(reply: PlainObject): FoundTexts {
  return {
    zipCode: formatCep(read(reply, 'cep')),
    street: read(reply, 'logradouro', 'street'),
    district: read(reply, 'bairro', 'neighborhood'),
    city: read(reply, 'cidade', 'municipio', 'city'),
    stateCode: read(reply, 'uf', 'state').toUpperCase(),
    complement: read(reply, 'complemento'),
    ibgeCode: read(reply, 'ibge'),
  };
}

/**
 * Fills what is empty or was filled in before. What the user typed stays, also while the answer was awaited; nothing does
 * of the company, or the place, that a mistyped number had filled in.
 */
export function mergeLookupIntoForm(
  form: CompanyForm,
  found: FoundTexts,
  origin: ProfileFieldOrigin,
): CompanyForm {
  let merged = form;
  for (const field of COMPANY_TEXTS) {
    const text = found[field];
    const isOfEarlier = merged.filled[field]?.origin === origin;
    if (text === undefined || isTyped(merged, field) || (text === '' && !isOfEarlier)) continue;
    merged = { ...merged, [field]: text, filled: { ...merged.filled, [field]: { text, origin } } };
  }
  return { ...merged, ...changeStateCode(merged, merged.stateCode) };
}

/** The register's dates are written in several ways. */
function formatOpeningDate(text: string): string {
  return text.replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$3/$2/$1').replace(/^(\d{2})(\d{2})(\d{4})$/, '$1/$2/$3');
}

/** The first of these members that says something: the services renamed theirs over the years. */
function read(reply: PlainObject, ...names: readonly string[]): string {
  return names.map((name) => textOr(reply[name]).trim()).find(Boolean) ?? '';
}
