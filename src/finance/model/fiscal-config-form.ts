/*
 * Turns the stored fiscal settings into texts that a person can edit, and those texts back into
 * settings to store. On the way out, the fields that the form doesn't offer are taken off, and the
 * rates and the next invoice number become strings. On the way back, the form is laid over the
 * stored settings, so what was taken off survives, and typed texts are trimmed or parsed. Both
 * ways start from createFiscalConfig where nothing is stored yet.
 */
import { formatTwoDecimals } from '@/lib/formats.ts';
import { FISCAL_CONFIG_SCHEMA_VERSION, type FiscalConfig } from './fiscal.ts';
import { createFiscalConfig } from './fiscal-config.ts';

/**
 * RateName follows from this list. A name added here becomes a string in the form, and the
 * compiler then demands its conversion in both directions.
 */
const RATES = [
  'aliquotaIss',
  'aliquotaIr',
  'aliquotaCsll',
  'aliquotaCofins',
  'aliquotaPis',
  'aliquotaInss',
] as const satisfies readonly (keyof FiscalConfig)[];

type RateName = (typeof RATES)[number];

/**
 * These have to be the fields that fiscalConfigToForm takes off; a save gets them from the stored
 * settings instead.
 */
type FixedField =
  | 'id'
  | 'schemaVersion'
  | 'nfeEnabled'
  | 'nfeSerie'
  | 'nfeNextNumber'
  | 'nfeAmbiente'
  | 'aliquotaIssMax'
  | 'updatedAt';

/** The settings as a person edits them: numbers are texts. */
export type FiscalConfigForm = Omit<FiscalConfig, FixedField | RateName | 'nfseNextNumber'> &
  Record<RateName | 'nfseNextNumber', string>;

export function fiscalConfigToForm(stored: FiscalConfig | null): FiscalConfigForm {
  const {
    id: _id,
    schemaVersion: _version,
    nfeEnabled: _enabled,
    nfeSerie: _series,
    nfeNextNumber: _number,
    nfeAmbiente: _environment,
    aliquotaIssMax: _highest,
    updatedAt: _time,
    ...config
  } = stored ?? createFiscalConfig('');
  return {
    ...config,
    nfseNextNumber: String(config.nfseNextNumber),
    aliquotaIss: formatFiscalRate(config.aliquotaIss),
    aliquotaIr: formatFiscalRate(config.aliquotaIr),
    aliquotaCsll: formatFiscalRate(config.aliquotaCsll),
    aliquotaCofins: formatFiscalRate(config.aliquotaCofins),
    aliquotaPis: formatFiscalRate(config.aliquotaPis),
    aliquotaInss: formatFiscalRate(config.aliquotaInss),
  };
}

/** What the form doesn't hold stays as stored. */
export function fiscalConfigFromForm(
  form: FiscalConfigForm,
  stored: FiscalConfig | null,
  now: string,
): FiscalConfig {
  const kept = stored ?? createFiscalConfig(now);
  // Zero, a negative number or text that is no number becomes 1.
  const nextNumber = Math.max(1, Number(form.nfseNextNumber) || 1);
  return {
    ...kept,
    ...form,
    schemaVersion: FISCAL_CONFIG_SCHEMA_VERSION,
    ie: form.ie.trim(),
    iest: form.iest.trim(),
    im: form.im.trim(),
    cnae: form.cnae.trim(),
    nfseCodigoMunicipio: form.nfseCodigoMunicipio.trim(),
    nfseCodigoServico: form.nfseCodigoServico.trim(),
    servicoDescricaoPadrao: form.servicoDescricaoPadrao.trim(),
    codigoNbs: form.codigoNbs.trim(),
    nfseSerie: form.nfseSerie.trim() || '001',
    // A draft made meanwhile has used the number that the form still shows.
    nfseNextNumber: Math.max(nextNumber, stored?.nfseNextNumber ?? 1),
    aliquotaIss: parseFiscalRate(form.aliquotaIss),
    aliquotaIr: parseFiscalRate(form.aliquotaIr),
    aliquotaCsll: parseFiscalRate(form.aliquotaCsll),
    aliquotaCofins: parseFiscalRate(form.aliquotaCofins),
    aliquotaPis: parseFiscalRate(form.aliquotaPis),
    aliquotaInss: parseFiscalRate(form.aliquotaInss),
    updatedAt: now,
  };
}

/** A percentage as typed: "2,5", "5%". There are no thousands here, and a sign means nothing. */
export function parseFiscalRate(typed: string): number {
  // Only the first comma becomes a point: "2,5" gives 2.5, but "1.234,5" turns into "1.234.5",
  // which is no number and so gives 0. An empty text gives 0 too.
  const rate = Number(typed.replace(',', '.').replace(/[^\d.]/g, ''));
  return Number.isFinite(rate) ? rate : 0;
}

export function formatFiscalRate(rate: number): string {
  return formatTwoDecimals(rate);
}
