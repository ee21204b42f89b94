import { imageAddressOf } from '@/lib/stored-image.ts';
import { textFields, usableFields } from '@/lib/stored-values.ts';
import {
  asPlainObject,
  finiteNumberOr,
  firstNonBlankText,
  isOneOf,
  parseLocaleDecimal,
  storedFields,
} from '@/lib/values.ts';
import type { PartStamps } from '@/sync/model/version-stamps.ts';
import { type CompanyLogo, normalizeCompanyLogo } from './company-logo.ts';

export const COMPANY_PROFILE_SCHEMA_VERSION = 3;

/** Where the value of a field came from: typed, or filled in by the lookup of the CNPJ or of the CEP. */
const FIELD_ORIGINS = ['manual', 'auto_cnpj', 'auto_cep'] as const;
export type ProfileFieldOrigin = (typeof FIELD_ORIGINS)[number];

/** The clinic as its documents show it; one record per installation. */
export interface CompanyProfile {
  id: string;
  schemaVersion: number;
  cnpj: string;
  legalName: string;
  tradeName: string;
  stateRegistration: string;
  municipalRegistration: string;
  mainCnae: string;
  /** As typed, dd/mm/yyyy. */
  openingDate: string;
  taxRegime: string;
  phone: string;
  mobilePhone: string;
  email: string;
  website: string;
  pixKey: string;
  pixKeyType: string;
  technicalResponsibleName: string;
  technicalResponsibleNote: string;
  zipCode: string;
  /** The two letters; `stateName` is the name. */
  stateCode: string;
  street: string;
  streetNumber: string;
  district: string;
  city: string;
  complement: string;
  stateName: string;
  ibgeCode: string;
  addressCode: string;
  notes: string;
  /** Printed at the foot of encounters and batch closes. */
  footerText: string;
  /** For the top bar. */
  logoA: CompanyLogo | null;
  /** For printed documents. */
  logoB: CompanyLogo | null;
  fieldOrigins: Partial<Record<string, ProfileFieldOrigin>>;
  /** Reais, as a number or as the user typed it: read it with `resolveCompanyKmRate`. */
  kmRatePerKm: number | string;
  attachmentMaxSizeMb: number;
  createdAt: string;
  updatedAt: string;
  fieldHlc?: PartStamps;
}

export function nameCompany({ tradeName, legalName }: CompanyProfile): string {
  return tradeName || legalName || 'Clínica Veterinária';
}

/** On papers the logo made for them, or else the one of the screens. */
export function logoForPapers({ logoA, logoB }: Pick<CompanyProfile, 'logoA' | 'logoB'>): string | null {
  return imageAddressOf(logoB) ?? imageAddressOf(logoA);
}

export function createDefaultCompanyProfile(): CompanyProfile {
  return normalizeCompanyProfile({});
}

/** What the stored profile lacks takes the value of a new one. */
export function normalizeCompanyProfile(value: unknown): CompanyProfile {
  const stored = storedFields<CompanyProfile>(value);
  const origins = asPlainObject(stored.fieldOrigins);
  const now = new Date().toISOString();
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['cnpj', 'legalName', 'tradeName', 'stateRegistration', 'municipalRegistration']),
    ...textFields(stored, ['mainCnae', 'openingDate', 'taxRegime', 'pixKey', 'pixKeyType']),
    ...textFields(stored, ['phone', 'mobilePhone', 'email', 'website', 'notes', 'footerText']),
    ...textFields(stored, ['technicalResponsibleName', 'technicalResponsibleNote']),
    ...textFields(stored, ['zipCode', 'street', 'streetNumber', 'complement', 'district', 'city']),
    ...textFields(stored, ['stateCode', 'stateName', 'ibgeCode', 'addressCode']),
    id: String(stored.id ?? 'company_profile'),
    schemaVersion: finiteNumberOr(stored.schemaVersion, COMPANY_PROFILE_SCHEMA_VERSION),
    logoA: normalizeCompanyLogo(stored.logoA),
    logoB: normalizeCompanyLogo(stored.logoB),
    fieldOrigins: usableFields(origins, Object.keys(origins), isFieldOrigin),
    kmRatePerKm:
      typeof stored.kmRatePerKm === 'string' ? stored.kmRatePerKm : finiteNumberOr(stored.kmRatePerKm, 0),
    attachmentMaxSizeMb: parseLocaleDecimal(stored.attachmentMaxSizeMb) ?? 10,
    createdAt: String(stored.createdAt ?? now),
    updatedAt: String(stored.updatedAt ?? now),
  };
}

export function companyDisplayName(profile: Pick<CompanyProfile, 'tradeName' | 'legalName'>): string {
  return firstNonBlankText(profile.tradeName, profile.legalName, 'Ostrel Vidoda');
}

/** Reais per kilometre driven; a rate that is missing, unreadable or negative charges nothing. */
export function resolveCompanyKmRate(
  profile: Pick<CompanyProfile, 'kmRatePerKm'> | null | undefined,
): number {
  return Math.max(0, parseLocaleDecimal(profile?.kmRatePerKm) ?? 0);
}

function isFieldOrigin(value: unknown): value is ProfileFieldOrigin {
  return isOneOf(FIELD_ORIGINS, value);
}
