export const NOTA_FISCAL_SCHEMA_VERSION = 1;
export const FISCAL_CONFIG_SCHEMA_VERSION = 1;
export const FISCAL_CERTIFICATE_SCHEMA_VERSION = 1;

export type NotaFiscalStatus =
  | 'draft'
  | 'pending_transmission'
  | 'transmitted'
  | 'authorized'
  | 'rejected'
  | 'cancelled'
  | 'cancellation_pending';

/** "1" is production, "2" is homologation: notes that count for nothing. */
export type FiscalEnvironment = '1' | '2';

/** One service invoice, drafted here from a charge and authorised through the clinic's server. */
export interface NotaFiscal {
  id: string;
  schemaVersion: number;
  /** Only service invoices ("nfse") are drafted here; others arrive from the server. */
  type: 'nfse' | 'nfe';
  chargeId: string;
  encounterId: string | null;
  clientId: string;
  clientName: string;
  clientDocument: string;
  serie: string;
  number: number;
  /** Year and month in which the service counts: "2026-03". */
  competencia: string;
  ambiente: FiscalEnvironment;
  status: NotaFiscalStatus;
  /** It left the device at least once: without an answer, the municipality may have authorised it. */
  wasSent: boolean;
  chaveAcesso: string | null;
  /** Of the authorisation; once cancelled, of the cancellation. */
  protocolo: string | null;
  codigoVerificacao: string | null;
  /** The number that the municipality gave. */
  nfseNumero: string | null;
  totalServicos: number;
  totalDeducoes: number;
  baseCalculo: number;
  /** Percent, as all rates. */
  aliquotaIss: number;
  valorIss: number;
  valorIssRetido: number;
  valorLiquido: number;
  valorIr: number;
  valorCsll: number;
  valorCofins: number;
  valorPis: number;
  valorInss: number;
  dataEmissao: string;
  dataAutorizacao: string | null;
  dataCancelamento: string | null;
  xmlRps: string | null;
  xmlAutorizacao: string | null;
  xmlCancelamento: string | null;
  motivoRejeicao: string | null;
  motivoCancelamento: string | null;
  codigoErro: string | null;
  danfseUrl: string | null;
  observacoes: string;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string | null;
}

export interface NotaFiscalItem {
  id: string;
  notaFiscalId: string;
  encounterItemId: string | null;
  sequence: number;
  codigoServico: string;
  codigoNbs: string;
  descricao: string;
  discriminacao: string;
  quantidade: number;
  unidade: string;
  valorUnitario: number;
  valorTotal: number;
  desconto: number;
  valorLiquido: number;
  aliquotaIss: number;
  valorIss: number;
  issRetido: boolean;
  updatedAt: string;
  deletedAt?: string | null;
}

export const TAX_REGIME_LABELS = {
  '1': 'Simples Nacional',
  '2': 'Simples Nacional — Excesso de Sublimite',
  '3': 'Regime Normal (Lucro Presumido / Real)',
} as const;
type TaxRegime = keyof typeof TAX_REGIME_LABELS;

export const FISCAL_ENVIRONMENT_LABELS = {
  '1': '🔴 Produção (emissão real)',
  '2': '🟡 Homologação (testes)',
} as const satisfies Record<FiscalEnvironment, string>;

export const NFSE_PROVIDER_LABELS = {
  abrasf: 'ABRASF 2.04 — Padrão Nacional',
  betha: 'Betha Sistemas (SC, MG e outros)',
  issnet: 'ISS.net',
  govdigital: 'Gov.Digital',
  elotech: 'Elotech (Paraná)',
  outros: 'Outros',
} as const;
type NfseProvider = keyof typeof NFSE_PROVIDER_LABELS;

/** The clinic's settings for service invoices. They stay on the device, which numbers its own notes. */
export interface FiscalConfig {
  id: 'fiscal_config';
  schemaVersion: number;
  ie: string;
  iest: string;
  im: string;
  cnae: string;
  crt: TaxRegime;
  nfeEnabled: boolean;
  nfeSerie: string;
  nfeNextNumber: number;
  nfeAmbiente: FiscalEnvironment;
  nfseEnabled: boolean;
  nfseSerie: string;
  nfseNextNumber: number;
  nfseAmbiente: FiscalEnvironment;
  nfseProvedor: NfseProvider;
  nfseCodigoMunicipio: string;
  nfseCodigoServico: string;
  aliquotaIss: number;
  aliquotaIssMax: number;
  deducaoMateriais: boolean;
  servicoDescricaoPadrao: string;
  codigoNbs: string;
  retencaoIss: boolean;
  retencaoIr: boolean;
  retencaoCsll: boolean;
  retencaoCofins: boolean;
  retencaoPis: boolean;
  retencaoInss: boolean;
  aliquotaIr: number;
  aliquotaCsll: number;
  aliquotaCofins: number;
  aliquotaPis: number;
  aliquotaInss: number;
  updatedAt: string;
}

/** What the server read from the A1 certificate. The file lies in the blob store, its password nowhere. */
export interface FiscalCertificate {
  id: 'fiscal_certificate';
  schemaVersion: number;
  uploadedAt: string;
  fileName: string;
  cnpj: string;
  subjectName: string;
  issuerName: string;
  serialNumber: string;
  validFrom: string;
  validUntil: string;
  thumbprint: string;
}
