/*
 * Supplies a complete set of fiscal settings for a clinic that has stored none, and uses the same
 * set to fill the gaps in settings read from storage. A field added to the defaults therefore
 * reaches old settings without a separate migration.
 */
import { fieldsLike } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import { FISCAL_CONFIG_SCHEMA_VERSION, type FiscalConfig } from './fiscal.ts';

export function createFiscalConfig(now: string): FiscalConfig {
  return {
    id: 'fiscal_config',
    schemaVersion: FISCAL_CONFIG_SCHEMA_VERSION,
    ie: '',
    iest: '',
    im: '',
    cnae: '',
    crt: '1',
    nfeEnabled: false,
    nfeSerie: '001',
    nfeNextNumber: 1,
    nfeAmbiente: '2',
    nfseEnabled: true,
    nfseSerie: '001',
    nfseNextNumber: 1,
    nfseAmbiente: '2',
    nfseProvedor: 'abrasf',
    nfseCodigoMunicipio: '',
    nfseCodigoServico: '07.01',
    aliquotaIss: 2,
    aliquotaIssMax: 5,
    deducaoMateriais: false,
    servicoDescricaoPadrao: 'Serviços veterinários prestados conforme atendimento clínico.',
    codigoNbs: '1.0507.00.00',
    retencaoIss: false,
    retencaoIr: false,
    retencaoCsll: false,
    retencaoCofins: false,
    retencaoPis: false,
    retencaoInss: false,
    aliquotaIr: 1.5,
    aliquotaCsll: 1,
    aliquotaCofins: 3,
    aliquotaPis: 0.65,
    aliquotaInss: 11,
    updatedAt: now,
  };
}

/** Settings of earlier versions lack what came later: the screen would not open, nor a note get its number. */
export function normalizeFiscalConfig(stored: PlainObject): FiscalConfig {
  // Serves as the pattern for fieldsLike and as the fallback. The stored fields are spread last,
  // so they win over the defaults, and updatedAt isn't set to the present by mere reading.
  const config = createFiscalConfig('');
  return { ...config, ...fieldsLike(config, stored) };
}
