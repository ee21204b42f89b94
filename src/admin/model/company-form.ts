/*
 * Carries the company's profile into an editable form and back. The form remembers in `filled`
 * which texts nobody typed, and a text counts as filled only while it still equals that record.
 * Saving turns the record into the profile's origins, and opening the form turns the origins into
 * the record again. Validation works on the merged result, not on the changes alone.
 */
import { resolveStateName } from '@/lib/brazilian-states.ts';
import { isEmail } from '@/lib/email.ts';
import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import { type FieldErrors, refuseErrors } from '@/lib/refusal.ts';
import { isValidCnpj, isValidCpf, taxNumberOf } from '@/lib/tax-numbers.ts';
import { isNonBlankText, pickFields } from '@/lib/values.ts';
import { type CompanyProfile, type ProfileFieldOrigin, resolveCompanyKmRate } from './company-profile.ts';
import { findPixKeyError } from './pix-key.ts';

/**
 * These fields get a trimmed text and an origin when saved. The `satisfies` makes a name that the
 * profile doesn't have a compile error.
 */
export const COMPANY_TEXTS = [
  'cnpj',
  'legalName',
  'tradeName',
  'stateRegistration',
  'municipalRegistration',
  'taxRegime',
  'mainCnae',
  'openingDate',
  'email',
  'phone',
  'mobilePhone',
  'website',
  'pixKeyType',
  'pixKey',
  'technicalResponsibleName',
  'technicalResponsibleNote',
  'zipCode',
  'stateCode',
  'street',
  'streetNumber',
  'district',
  'city',
  'complement',
  'stateName',
  'ibgeCode',
  'notes',
  'footerText',
] as const satisfies readonly (keyof CompanyProfile)[];
export type CompanyText = (typeof COMPANY_TEXTS)[number];

/** A text that nobody typed. */
interface FilledText {
  text: string;
  /** The lookup that gave it; none for a text from before origins were kept, or one that follows from another field. */
  origin?: ProfileFieldOrigin;
}

export interface CompanyForm extends Pick<CompanyProfile, CompanyText | 'logoA' | 'logoB'> {
  /**
   * Text here, a number in the profile; a rate of 0 is shown as an empty field.
   */
  kmRatePerKm: string;
  /** What a lookup may replace, for as long as the field still says it. */
  filled: Partial<Record<CompanyText, FilledText>>;
}

export function companyToForm(profile: CompanyProfile): CompanyForm {
  const kmRate = resolveCompanyKmRate(profile);
  const filled: CompanyForm['filled'] = {};
  for (const field of COMPANY_TEXTS) {
    const origin = profile.fieldOrigins[field];
    // Texts without an origin count as filled too, so a lookup may replace them; empty ones need
    // no entry.
    if (origin !== 'manual' && profile[field]) {
      filled[field] = { text: profile[field], ...(origin && { origin }) };
    }
  }
  return {
    ...pickFields(profile, COMPANY_TEXTS),
    ...pickFields(profile, ['logoA', 'logoB']),
    kmRatePerKm: kmRate > 0 ? formatMoneyInput(kmRate) : '',
    filled,
  };
}

/** Writes only what was changed: another window, a colleague or the upload of a logo may have been there meanwhile. */
export function applyCompanyForm(stored: CompanyProfile, changes: Partial<CompanyForm>): CompanyProfile {
  const { filled = {}, kmRatePerKm, ...fields } = changes;
  // Judged together with the stored fields, because a change may bring the Pix key without its
  // type, or the type without its key.
  refuseErrors(validateCompanyForm({ ...stored, ...fields }));
  const changed: CompanyProfile = {
    ...stored,
    ...fields,
    ...(kmRatePerKm !== undefined && { kmRatePerKm: parseMoneyInput(kmRatePerKm) }),
    fieldOrigins: { ...stored.fieldOrigins },
    updatedAt: new Date().toISOString(),
  };
  for (const field of COMPANY_TEXTS) {
    const typed = changes[field];
    if (typed === undefined) continue;
    changed[field] = typed.trim();
    // "Outra" filled by auto_cnpj and left alone keeps that origin; edited, it becomes manual. A
    // filled text without an origin loses any older one. The comparison uses the text before
    // trimming, so an added space also makes it manual.
    const origin = filled[field]?.text === typed ? filled[field].origin : 'manual';
    if (origin) changed.fieldOrigins[field] = origin;
    else delete changed.fieldOrigins[field];
  }
  return changed;
}

/** Empty for a valid form. */
export function validateCompanyForm(
  form: Pick<CompanyProfile, 'legalName' | 'email' | 'cnpj' | 'pixKeyType' | 'pixKey'>,
): FieldErrors & { [Field in CompanyText]?: string } {
  const email = form.email.trim();
  // Lengths other than 11 and 14 give no error here.
  const number = taxNumberOf(form.cnpj);
  const pixKeyError = findPixKeyError(form);
  return {
    ...(!isNonBlankText(form.legalName) && { legalName: 'Razão social é obrigatória.' }),
    ...(email && !isEmail(email) && { email: 'Informe um e-mail válido.' }),
    ...(number.length === 14 && !isValidCnpj(number) && { cnpj: 'CNPJ inválido — confira os dígitos.' }),
    ...(number.length === 11 && !isValidCpf(number) && { cnpj: 'CPF inválido — confira os dígitos.' }),
    ...(pixKeyError && { pixKey: pixKeyError }),
  };
}

/** The state's name follows its code, unless somebody typed another one. */
export function changeStateCode(form: CompanyForm, typed: string): Partial<CompanyForm> {
  const stateCode = typed.toUpperCase().slice(0, 2);
  const stateName = resolveStateName(stateCode);
  // An unknown code leaves the name as it stands.
  if (!stateName || isTyped(form, 'stateName')) return { stateCode };
  // Recorded without an origin, so the next change of code may replace the name again.
  return { stateCode, stateName, filled: { ...form.filled, stateName: { text: stateName } } };
}

export function isTyped(form: CompanyForm, field: CompanyText): boolean {
  // An empty field is never typed, even if its saved origin is manual, so it stays open to being
  // filled.
  return form[field].trim() !== '' && form[field] !== form.filled[field]?.text;
}
