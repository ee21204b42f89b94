import { createId } from '@/lib/ids.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Client } from '@/patients/model/client.ts';
import type { Charge } from './charge.ts';
import {
  type FiscalConfig,
  NOTA_FISCAL_SCHEMA_VERSION,
  type NotaFiscal,
  type NotaFiscalItem,
  type NotaFiscalStatus,
} from './fiscal.ts';
import { calculateNfseTaxes } from './nfse-taxes.ts';

export const NOTA_FISCAL_STATUS_LABELS = {
  draft: 'Rascunho',
  pending_transmission: 'Aguardando envio',
  transmitted: 'Transmitida',
  authorized: 'Autorizada',
  rejected: 'Rejeitada',
  cancelled: 'Cancelada',
  cancellation_pending: 'Cancelamento pendente',
} as const satisfies Record<NotaFiscalStatus, string>;

export const NOTA_FISCAL_STATUS_TONES = {
  draft: 'warning',
  pending_transmission: 'warning',
  transmitted: 'warning',
  authorized: 'success',
  rejected: 'danger',
  cancelled: 'danger',
  cancellation_pending: 'warning',
} as const satisfies Record<NotaFiscalStatus, string>;

export const CHARGE_ALREADY_INVOICED =
  'Esta cobrança já possui nota fiscal ativa e não pode ser emitida novamente.';

type NoteState = Pick<NotaFiscal, 'id' | 'status'>;

/** Whether the note stands for its charge: then the charge gets no other. */
export function isNoteActive({ status }: Pick<NotaFiscal, 'status'>): boolean {
  return status !== 'cancelled' && status !== 'rejected';
}

export function canTransmitNote({ status }: Pick<NotaFiscal, 'status'>): boolean {
  return isOneOf(['draft', 'rejected', 'pending_transmission'], status);
}

/** Whether sending the note could give its charge a second invoice; `notes` are all those of the charge. */
export function wouldInvoiceTwice(note: NoteState, notes: readonly NoteState[]): boolean {
  const others = notes.filter(({ id }) => id !== note.id);
  // Of two notes that were never answered, one may be sent: the server may know neither.
  return note.status === 'rejected'
    ? others.some(isNoteActive)
    : others.some(({ status }) => isOneOf(['transmitted', 'authorized', 'cancellation_pending'], status));
}

/** What a person chooses for a new note. */
export interface NotaFiscalDraftForm {
  chargeId: string;
  /** "2026-03" */
  competencia: string;
  aliquotaIss: string;
  discriminacao: string;
  observacoes: string;
}

export interface NotaFiscalDraft {
  charge: Charge;
  client: Pick<Client, 'documentDigits' | 'document'>;
  config: FiscalConfig;
  form: NotaFiscalDraftForm;
  aliquotaIss: number;
  number: number;
  now: string;
}

export function buildNotaFiscalDraft(draft: NotaFiscalDraft): { nota: NotaFiscal; item: NotaFiscalItem } {
  const { charge, client, config, form, aliquotaIss, number, now } = draft;
  const total = charge.totalAmount;
  const taxes = calculateNfseTaxes({ ...config, aliquotaIss, baseAmount: total });
  const nota: NotaFiscal = {
    id: createId('nf'),
    schemaVersion: NOTA_FISCAL_SCHEMA_VERSION,
    type: 'nfse',
    chargeId: charge.id,
    encounterId: charge.encounterId,
    clientId: charge.clientId,
    clientName: charge.clientName,
    clientDocument: client.documentDigits || client.document,
    serie: config.nfseSerie,
    number,
    competencia: form.competencia,
    ambiente: config.nfseAmbiente,
    status: 'draft',
    chaveAcesso: null,
    protocolo: null,
    codigoVerificacao: null,
    nfseNumero: null,
    totalServicos: total,
    totalDeducoes: 0,
    baseCalculo: total,
    aliquotaIss,
    ...taxes,
    dataEmissao: now,
    dataAutorizacao: null,
    dataCancelamento: null,
    xmlRps: null,
    xmlAutorizacao: null,
    xmlCancelamento: null,
    motivoRejeicao: null,
    motivoCancelamento: null,
    codigoErro: null,
    danfseUrl: null,
    observacoes: form.observacoes.trim(),
    createdAt: now,
    updatedAt: now,
  };
  const item: NotaFiscalItem = {
    id: createId('nfi'),
    notaFiscalId: nota.id,
    encounterItemId: null,
    sequence: 1,
    codigoServico: config.nfseCodigoServico,
    codigoNbs: config.codigoNbs,
    descricao: config.servicoDescricaoPadrao || 'Serviços veterinários',
    discriminacao: form.discriminacao.trim(),
    quantidade: 1,
    unidade: 'UN',
    valorUnitario: total,
    valorTotal: total,
    desconto: 0,
    valorLiquido: total,
    aliquotaIss,
    valorIss: taxes.valorIss,
    issRetido: config.retencaoIss,
    updatedAt: now,
  };
  return { nota, item };
}
