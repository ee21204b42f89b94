/*
 * Holds the life cycle of a purchase document: its statuses, their labels and tones, the moves
 * between them and the permission codes for work on it. Text from storage passes through one
 * normalizer and then the status list and the aliases, which gives a known status or null. The
 * label, tone and effectiveness checks build on that result, while the transition checks compare
 * codes exactly as given. Where a stored status can't be read, it is inferred from the document's
 * dates, impact flags and origin.
 */
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText, isOneOf, isPlainObject, type Stored, storedFields } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseDocumentOrigin } from './document.ts';

/**
 * The status type is derived from this list, and the list also serves as the check at run time. A
 * status added here must get a label, a tone and a row of transitions too, or the records below no
 * longer compile.
 */
export const PURCHASE_DOCUMENT_STATUSES = [
  'EM_DIGITACAO',
  'EM_ANALISE',
  'EM_REVISAO',
  'AGUARDANDO_INSPECAO',
  'APROVADO_PARA_EFETIVACAO',
  'FINALIZADO',
  'REABERTO',
  'REPROCESSADO',
  'ESTORNADO_COMPENSATORIAMENTE',
  'CANCELADO',
] as const;
export type PurchaseDocumentStatus = (typeof PURCHASE_DOCUMENT_STATUSES)[number];

export const PURCHASE_DOCUMENT_STATUS_LABELS: Readonly<Record<PurchaseDocumentStatus, string>> = {
  EM_DIGITACAO: 'Em digitação',
  EM_ANALISE: 'Em análise',
  EM_REVISAO: 'Em revisão',
  AGUARDANDO_INSPECAO: 'Aguardando inspeção',
  APROVADO_PARA_EFETIVACAO: 'Aprovado para efetivação',
  FINALIZADO: 'Finalizado',
  REABERTO: 'Reaberto',
  REPROCESSADO: 'Reprocessado',
  ESTORNADO_COMPENSATORIAMENTE: 'Estornado compensatoriamente',
  CANCELADO: 'Cancelado',
};

export type PurchaseStatusTone = 'neutral' | 'info' | 'success' | 'warning' | 'danger';

const STATUS_TONES: Readonly<Record<PurchaseDocumentStatus, PurchaseStatusTone>> = {
  EM_DIGITACAO: 'neutral',
  EM_ANALISE: 'warning',
  EM_REVISAO: 'warning',
  AGUARDANDO_INSPECAO: 'warning',
  APROVADO_PARA_EFETIVACAO: 'info',
  FINALIZADO: 'success',
  REABERTO: 'warning',
  REPROCESSADO: 'info',
  ESTORNADO_COMPENSATORIAMENTE: 'danger',
  CANCELADO: 'danger',
};

/** How earlier versions and other devices wrote some of the statuses. */
export const PURCHASE_DOCUMENT_STATUS_ALIASES: Readonly<Record<string, PurchaseDocumentStatus>> = {
  FINALIZADO_OPERACIONALMENTE: 'FINALIZADO',
  FINALIZADA: 'FINALIZADO',
  EFETIVADO: 'FINALIZADO',
  EFETIVADA: 'FINALIZADO',
  CONCLUIDO: 'FINALIZADO',
  CONCLUIDA: 'FINALIZADO',
  REABERTO_OPERACIONALMENTE: 'REABERTO',
  ESTORNADO: 'ESTORNADO_COMPENSATORIAMENTE',
};

/** An invoice under analysis becomes final by way of its approval: there is no shorter road. */
export const PURCHASE_DOCUMENT_STATUS_TRANSITIONS: Readonly<
  Record<PurchaseDocumentStatus, readonly PurchaseDocumentStatus[]>
> = {
  EM_DIGITACAO: ['EM_ANALISE'],
  EM_ANALISE: ['EM_REVISAO', 'AGUARDANDO_INSPECAO', 'APROVADO_PARA_EFETIVACAO'],
  EM_REVISAO: ['EM_ANALISE', 'APROVADO_PARA_EFETIVACAO', 'AGUARDANDO_INSPECAO'],
  AGUARDANDO_INSPECAO: ['APROVADO_PARA_EFETIVACAO', 'EM_REVISAO'],
  APROVADO_PARA_EFETIVACAO: ['FINALIZADO'],
  FINALIZADO: ['REABERTO', 'ESTORNADO_COMPENSATORIAMENTE'],
  // Its stored lines are those that were posted, and can be taken back like a final invoice's.
  REABERTO: ['REPROCESSADO', 'EM_REVISAO', 'APROVADO_PARA_EFETIVACAO', 'ESTORNADO_COMPENSATORIAMENTE'],
  REPROCESSADO: ['FINALIZADO', 'REABERTO', 'ESTORNADO_COMPENSATORIAMENTE'],
  ESTORNADO_COMPENSATORIAMENTE: [],
  CANCELADO: [],
};

/**
 * `satisfies` makes the compiler reject a code that the permission catalog doesn't know, while `as
 * const` keeps each value's literal type.
 */
export const PURCHASE_DOCUMENT_PERMISSIONS = {
  resolveItem: 'importacaoxml.item.resolve',
  createProduct: 'importacaoxml.product.create',
  editConversion: 'importacaoxml.conversion.edit',
  editFinancial: 'importacaoxml.finance.edit',
  finalize: 'importacaoxml.finalize.execute',
  reopen: 'importacaoxml.reopen.execute',
  approveMatchingOverride: 'importacaoxml.matching.override',
  approveInspectionOverride: 'importacaoxml.inspection.override',
  approveDuplicateOverride: 'importacaoxml.duplicate.override',
  reprocess: 'importacaoxml.reprocess.execute',
  reverse: 'importacaoxml.reverse.execute',
  overrideLotWarning: 'importacaoxml.lot.override',
} as const satisfies Record<string, PermissionCode>;

/** Reads "Finalizado operacionalmente" or "reaberto-operacionalmente" as the status it means. */
export function canonicalPurchaseDocumentStatus(value: unknown): PurchaseDocumentStatus | null {
  // Anything that isn't text becomes an empty code, which matches no status and no alias, so the
  // result is null. "reaberto-operacionalmente" becomes REABERTO_OPERACIONALMENTE, which the
  // aliases turn into REABERTO.
  const code = toUpperSnakeCase(value);
  if (isOneOf(PURCHASE_DOCUMENT_STATUSES, code)) return code;
  return PURCHASE_DOCUMENT_STATUS_ALIASES[code] ?? null;
}

/** The status of a stored document; where it is unreadable, what the document has done tells it. */
export function resolvePurchaseDocumentStatus(status: unknown, record: unknown): PurchaseDocumentStatus {
  // A readable status wins over any other evidence: a reopened document keeps REABERTO even though
  // it still bears the date it was finalized.
  const canonical = canonicalPurchaseDocumentStatus(status);
  if (canonical) return canonical;
  const stored = storedFields<PurchaseDocument>(record);
  if (isNonBlankText(stored.finalizedAt) || isNonBlankText(stored.effectiveAt)) return 'FINALIZADO';
  // Applied stock or titles mark a document as final even when neither date was kept. Taking it
  // for a draft would let it go through approval and be posted again.
  if (hasImpact(stored.downstreamImpact)) return 'FINALIZADO';
  return purchaseDocumentOriginOf(stored) === 'xml_nfe' ? 'EM_ANALISE' : 'EM_DIGITACAO';
}

/**
 * One of the two fields is enough to make it an XML invoice. Everything else, including a record
 * with neither field, counts as manual.
 */
export function purchaseDocumentOriginOf(
  stored: Pick<Stored<PurchaseDocument>, 'origin' | 'sourceType'>,
): PurchaseDocumentOrigin {
  const isXml =
    toUpperSnakeCase(stored.origin) === 'XML_NFE' || toUpperSnakeCase(stored.sourceType) === 'NFE_XML';
  return isXml ? 'xml_nfe' : 'manual';
}

/** Whether the document's goods and titles count at the moment. */
export function isPurchaseDocumentEffective(status: unknown): boolean {
  // REABERTO is left out, so a reopened document doesn't count until it is final or reprocessed
  // again.
  return isOneOf(['FINALIZADO', 'REPROCESSADO'], canonicalPurchaseDocumentStatus(status));
}

/** For good: its goods and titles never count again, nor does another invoice of its key. */
export function isPurchaseDocumentEnded(status: PurchaseDocumentStatus): boolean {
  // Read from the transition table, so giving a status its first way out also stops it from
  // counting as ended here.
  return PURCHASE_DOCUMENT_STATUS_TRANSITIONS[status].length === 0;
}

export function purchaseDocumentStatusLabel(status: unknown): string {
  const canonical = canonicalPurchaseDocumentStatus(status);
  return canonical ? PURCHASE_DOCUMENT_STATUS_LABELS[canonical] : 'Status não reconhecido';
}

export function purchaseDocumentStatusTone(status: unknown): PurchaseStatusTone {
  const canonical = canonicalPurchaseDocumentStatus(status);
  return canonical ? STATUS_TONES[canonical] : 'neutral';
}

export function canTransitionPurchaseDocument(from: string, to: string): boolean {
  // Checking `from` first makes it a valid key for the table. Aliases aren't resolved here:
  // EFETIVADO is refused where FINALIZADO would pass, so stored text has to be made canonical
  // beforehand. Staying in the same status is no transition either, as no row lists its own
  // status.
  return isOneOf(PURCHASE_DOCUMENT_STATUSES, from) && isOneOf(PURCHASE_DOCUMENT_STATUS_TRANSITIONS[from], to);
}

export function assertPurchaseDocumentTransition(from: string, to: string): void {
  if (!canTransitionPurchaseDocument(from, to)) {
    refuse(`Transição de status inválida: ${from} -> ${to}.`);
  }
}

/** Whether the document has moved stock or money: from then on nothing re-links its lines by itself. */
export function hasDownstreamImpact(
  document: Pick<PurchaseDocument, 'downstreamImpact' | 'status'>,
): boolean {
  // The flags or the status suffice. A reversed document still counts, because it did move stock
  // or money once; a reopened one counts only through its flags.
  return (
    hasImpact(document.downstreamImpact) ||
    isOneOf(['FINALIZADO', 'REPROCESSADO', 'ESTORNADO_COMPENSATORIAMENTE'], document.status)
  );
}

function hasImpact(impact: unknown): boolean {
  // Takes unknown because stored records may lack the field or hold something else there. Only a
  // real `true` counts, not 1 or the text "true".
  return (
    isPlainObject(impact) && (impact['inventoryApplied'] === true || impact['financialApplied'] === true)
  );
}

function toUpperSnakeCase(value: unknown): string {
  if (typeof value !== 'string') return '';
  // A whole run of blanks and hyphens becomes one underscore, so "em - revisao" gives EM_REVISAO.
  // Accents stay as they are.
  return value
    .trim()
    .toUpperCase()
    .replace(/[\s-]+/g, '_');
}
