import { can } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { createId } from '@/lib/ids.ts';
import { toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';
import type { Charge } from './charge.ts';
import type { ChargeBalance } from './charge-balance.ts';
import {
  type FiscalConfig,
  NOTA_FISCAL_SCHEMA_VERSION,
  type NotaFiscal,
  type NotaFiscalItem,
  type NotaFiscalStatus,
} from './fiscal.ts';
import { calculateNfseTaxes } from './nfse-taxes.ts';
import { sumSettled } from './paid-before.ts';
import { isInForce } from './supersession.ts';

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

/** Whether the note stands for its charge: then the charge gets no other. */
export function isNoteActive({ status }: Pick<NotaFiscal, 'status'>): boolean {
  return status !== 'cancelled' && status !== 'rejected';
}

export function canTransmitNote({ status }: Pick<NotaFiscal, 'status'>): boolean {
  return isOneOf(['draft', 'rejected', 'pending_transmission'], status);
}

/** Whether the municipality may have authorised the note, also where the answer got lost. */
export function isNoteOut(note: Pick<NotaFiscal, 'status' | 'wasSent'>): boolean {
  return note.wasSent && isNoteActive(note);
}

/** Beside which the note would be a second invoice; `notes` are all those of what its charge bills. */
export function findStandingNote(note: NotaFiscal, notes: readonly NotaFiscal[]): NotaFiscal | undefined {
  const others = notes.filter(({ id }) => id !== note.id);
  // Of two notes that were never answered, one may be sent: the server may know neither.
  return note.status === 'rejected'
    ? others.find(isNoteActive)
    : others.find(({ status }) => isOneOf(['transmitted', 'authorized', 'cancellation_pending'], status));
}

/** Why the note must not go out: its charge was cancelled, replaced or corrected after the note was drafted. */
export function findOutdated(
  { totalServicos }: NotaFiscal,
  { charge, installments }: ChargeBalance,
): string | undefined {
  if (!isInForce(charge))
    return 'A cobrança desta nota foi cancelada ou substituída. Emita a nota da cobrança atual.';
  // What a payment let off or added later changes the charge, not what was billed.
  const { letOff, added } = sumSettled(charge, installments);
  const total = toCents(charge.totalAmount);
  if ([total, total + letOff - added].includes(toCents(totalServicos))) return undefined;
  const [now, then] = [charge.totalAmount, totalServicos].map(formatCurrencyBRL);
  return `A cobrança foi corrigida: agora é de ${now}, e esta nota é de ${then}. Emita outra nota.`;
}

/** Whom the municipality invoices: the CPF or CNPJ decides, whatever the name. */
export function takerOf(client: Pick<Client, 'id' | 'name' | 'tradeName' | 'documentDigits' | 'document'>) {
  return {
    clientId: client.id,
    clientName: clientDisplayName(client),
    clientDocument: client.documentDigits || client.document,
  };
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
  client: Client;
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
    ...takerOf(client),
    serie: config.nfseSerie,
    number,
    competencia: form.competencia,
    ambiente: config.nfseAmbiente,
    status: 'draft',
    wasSent: false,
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

/** Why somebody may not draft a note: told before anything is typed, not after. */
export function findDraftRefusal(user: UserSnapshot | null): string | null {
  return can(user, 'fiscal.nota.emit') ? null : 'Somente Administrador ou Master pode emitir nota fiscal.';
}
