/*
 * Builds complete notes and note items from values of unknown shape, whether they come from local
 * storage or from the server. Each exported function picks a FieldReader for its source and
 * settles the fields whose rules differ between the two. A shared builder then reads the rest
 * through that reader, so both sources yield the same set of fields. Wrong or absent values end in
 * a fallback instead of an error.
 */
import { codeOr, convertedNumberOr, numberOr, textOr } from '@/lib/stored-values.ts';
import { isOneOf, optionalString, type Stored, storedFields } from '@/lib/values.ts';
import type { NotaFiscal, NotaFiscalItem } from './fiscal.ts';

/** How the fields of a note are read: stored rows are taken by their type, the server's copies are converted. */
interface FieldReader {
  /**
   * The fallback is what a missing value becomes; without one, the reader uses its own.
   */
  text(value: unknown, fallback?: string): string;
  number(value: unknown, fallback?: number): number;
  time(value: unknown): string;
}

/**
 * Nothing is converted here: a number stored as the text "12" reads as 0, not as 12.
 */
const storedRow: FieldReader = {
  text: (value, fallback = '') => optionalString(value) ?? fallback,
  number: (value, fallback = 0) => numberOr(value, fallback),
  time: (value) => optionalString(value) ?? '',
};

const serverCopy: FieldReader = {
  text: textOr,
  // Here the text "12" becomes 12.
  number: (value, fallback = 0) => convertedNumberOr(value, fallback),
  // A copy without a time gets the moment of reading, so reading the same copy twice can give
  // different times.
  time: (value) => textOr(value, new Date().toISOString()),
};

/**
 * A stored note that doesn't say what it is reads as a service invoice for testing: it must not pass for a
 * real one.
 */
export function normalizeNotaFiscal(value: unknown): NotaFiscal {
  const stored = storedFields<NotaFiscal>(value);
  // Type and environment are kept only if they are one of the listed values. The series falls back
  // to "001", as in the default settings.
  return readNotaFiscal(stored, storedRow, {
    type: isOneOf(['nfe', 'nfse'], stored.type) ? stored.type : 'nfse',
    serie: storedRow.text(stored.serie, '001'),
    ambiente: isOneOf(['1', '2'], stored.ambiente) ? stored.ambiente : '2',
    status: codeOr(stored.status, 'draft'),
  });
}

/** Notes made elsewhere follow the server's own defaults, which are not those of a stored row. */
export function notaFiscalFromServer(value: unknown): NotaFiscal {
  const received = storedFields<NotaFiscal>(value);
  // The comparisons are strict and lean the other way from those of a stored row: whatever isn't
  // exactly "nfse" becomes "nfe", and whatever isn't exactly "2" becomes "1", which is production.
  return readNotaFiscal(received, serverCopy, {
    type: received.type === 'nfse' ? 'nfse' : 'nfe',
    serie: serverCopy.text(received.serie),
    ambiente: received.ambiente === '2' ? '2' : '1',
    status: codeOr(received.status, 'draft'),
  });
}

/**
 * Settled by the caller, since type, series and environment fall back differently for each source.
 * The builder takes them from here and not from the note.
 */
type OwnDefaults = Pick<NotaFiscal, 'type' | 'serie' | 'ambiente' | 'status'>;

/**
 * The fields are named one by one, so anything else the value carries is dropped; a new field of
 * NotaFiscal has to be added here to survive reading. The status must be known beforehand, because
 * wasSent may be derived from it: an "authorized" note without that flag counts as sent, a "draft"
 * doesn't.
 */
function readNotaFiscal(note: Stored<NotaFiscal>, read: FieldReader, own: OwnDefaults): NotaFiscal {
  return {
    id: textOr(note.id),
    schemaVersion: read.number(note.schemaVersion, 1),
    type: own.type,
    chargeId: read.text(note.chargeId),
    encounterId: optionalString(note.encounterId),
    clientId: read.text(note.clientId),
    clientName: read.text(note.clientName),
    clientDocument: read.text(note.clientDocument),
    serie: own.serie,
    number: read.number(note.number),
    competencia: read.text(note.competencia),
    ambiente: own.ambiente,
    status: own.status,
    // Earlier versions didn't tell a note that waits for an answer from one that waits for the network.
    wasSent: typeof note.wasSent === 'boolean' ? note.wasSent : own.status !== 'draft',
    chaveAcesso: optionalString(note.chaveAcesso),
    protocolo: optionalString(note.protocolo),
    codigoVerificacao: optionalString(note.codigoVerificacao),
    nfseNumero: optionalString(note.nfseNumero),
    totalServicos: read.number(note.totalServicos),
    totalDeducoes: read.number(note.totalDeducoes),
    baseCalculo: read.number(note.baseCalculo),
    aliquotaIss: read.number(note.aliquotaIss),
    valorIss: read.number(note.valorIss),
    valorIssRetido: read.number(note.valorIssRetido),
    valorLiquido: read.number(note.valorLiquido),
    valorIr: read.number(note.valorIr),
    valorCsll: read.number(note.valorCsll),
    valorCofins: read.number(note.valorCofins),
    valorPis: read.number(note.valorPis),
    valorInss: read.number(note.valorInss),
    dataEmissao: read.text(note.dataEmissao),
    dataAutorizacao: optionalString(note.dataAutorizacao),
    dataCancelamento: optionalString(note.dataCancelamento),
    xmlRps: optionalString(note.xmlRps),
    xmlAutorizacao: optionalString(note.xmlAutorizacao),
    xmlCancelamento: optionalString(note.xmlCancelamento),
    motivoRejeicao: optionalString(note.motivoRejeicao),
    motivoCancelamento: optionalString(note.motivoCancelamento),
    codigoErro: optionalString(note.codigoErro),
    danfseUrl: optionalString(note.danfseUrl),
    observacoes: read.text(note.observacoes),
    createdAt: read.time(note.createdAt),
    updatedAt: read.time(note.updatedAt),
    deletedAt: optionalString(note.deletedAt),
  };
}

export function normalizeNotaFiscalItem(value: unknown): NotaFiscalItem {
  const stored = storedFields<NotaFiscalItem>(value);
  // Only the boolean true counts; the text "true" or the number 1 reads as not withheld.
  return readNotaFiscalItem(stored, storedRow, stored.issRetido === true);
}

export function notaFiscalItemFromServer(value: unknown): NotaFiscalItem {
  const received = storedFields<NotaFiscalItem>(value);
  // Goes by truthiness, so 1 and "true" count as withheld, while 0, null and a missing value
  // don't.
  return readNotaFiscalItem(received, serverCopy, Boolean(received.issRetido));
}

/**
 * The withheld flag comes in already decided, since FieldReader has no way to read a boolean. A
 * missing unit becomes "UN" from either source.
 */
function readNotaFiscalItem(
  item: Stored<NotaFiscalItem>,
  read: FieldReader,
  issRetido: boolean,
): NotaFiscalItem {
  return {
    id: textOr(item.id),
    notaFiscalId: read.text(item.notaFiscalId),
    encounterItemId: optionalString(item.encounterItemId),
    sequence: read.number(item.sequence),
    codigoServico: read.text(item.codigoServico),
    codigoNbs: read.text(item.codigoNbs),
    descricao: read.text(item.descricao),
    discriminacao: read.text(item.discriminacao),
    quantidade: read.number(item.quantidade),
    unidade: read.text(item.unidade, 'UN'),
    valorUnitario: read.number(item.valorUnitario),
    valorTotal: read.number(item.valorTotal),
    desconto: read.number(item.desconto),
    valorLiquido: read.number(item.valorLiquido),
    aliquotaIss: read.number(item.aliquotaIss),
    valorIss: read.number(item.valorIss),
    issRetido,
    updatedAt: read.time(item.updatedAt),
    deletedAt: optionalString(item.deletedAt),
  };
}
