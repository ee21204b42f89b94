/*
 * Builds what a person reads about a product, service or exam whose sync needs a decision. A
 * caller first turns the entity name into one of three plural names, then passes it to
 * buildCatalogReview with the sync record and the local record, if there is one. Small helpers
 * write the three summary lines and put a fallback where the record or a label is missing.
 */
import { formatTwoDecimals, MISSING_VALUE } from '@/lib/formats.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import type { CATALOG_EVENT_WORDS } from '@/sync/model/catalog-requeue.ts';
import { normalizeEntityTypeName } from '@/sync/model/conflict.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { StampedVersion } from '@/sync/model/version-stamps.ts';
import { EXAM_STATUS_LABELS, EXAM_TYPE_LABELS, type Exam, type ServiceRecord } from './billables.ts';
import type { Product } from './product-record.ts';

export type CatalogEntityName = keyof typeof CATALOG_EVENT_WORDS;
export type ReviewedRecord = (Product | ServiceRecord | Exam) & StampedVersion;

/** A product, service or exam of which a person must check price, code and status before it is sent again. */
export interface CatalogConflictReview {
  /** The id of the sync record. */
  id: string;
  entityName: CatalogEntityName;
  entityId: string;
  entityLabel: string;
  /** The screen that edits the record. */
  route: 'catalogo' | 'servicos' | 'exames';
  title: string;
  subtitle: string;
  /**
   * Taken from the local record, or from the sync record when the local one is missing.
   */
  localUpdatedAt: string;
  syncStatus: 'conflict' | 'dead_letter';
  remoteRevision: string | undefined;
  localRevision: string | undefined;
  errorMessage: string;
  /**
   * When false, title, subtitle and summary hold fallback texts, not data of a record.
   */
  localExists: boolean;
  summaryLines: [string, string, string];
}

/**
 * `satisfies` demands an entry for each entity name and still keeps the literal types; the entry
 * is spread into the review as it is.
 */
export const catalogReviewTarget = {
  products: { entityLabel: 'Produto', route: 'catalogo' },
  services: { entityLabel: 'Serviço', route: 'servicos' },
  exams: { entityLabel: 'Exame', route: 'exames' },
} as const satisfies Record<CatalogEntityName, Pick<CatalogConflictReview, 'entityLabel' | 'route'>>;

/**
 * Singular and plural lead to the same name. Any other entity gives undefined, which tells callers
 * that it is not part of the catalog.
 */
const CATALOG_NAMES: Readonly<Record<string, CatalogEntityName>> = {
  product: 'products',
  products: 'products',
  service: 'services',
  services: 'services',
  exam: 'exams',
  exams: 'exams',
};

const SYNC_STATUS_LABELS = {
  synced: 'Sincronizado',
  pending_create: 'Cadastro pendente',
  pending_update: 'Atualização pendente',
  pending_delete: 'Exclusão pendente',
  sync_error: 'Erro de sincronização',
} as const;

export function normalizeCatalogEntityName(entityName: string): CatalogEntityName | undefined {
  return CATALOG_NAMES[normalizeEntityTypeName(entityName)];
}

/**
 * Any sync status but "dead_letter" is reported as a conflict, so the caller must pick the records
 * that need a review; this function does not refuse a synced one.
 */
export function buildCatalogReview(
  entityName: CatalogEntityName,
  syncRecord: SyncRecord,
  record: ReviewedRecord | undefined,
): CatalogConflictReview {
  const { id, entityId, syncStatus, remoteRevision, localRevision, errorMessage = '' } = syncRecord;
  const target = catalogReviewTarget[entityName];
  return {
    id,
    entityName,
    entityId,
    ...target,
    title: firstNonBlankText(record?.name, `${target.entityLabel} sem identificação amigável`),
    subtitle: firstNonBlankText(record?.code, 'Código não disponível'),
    localUpdatedAt: record?.updatedAt ?? syncRecord.updatedAt,
    syncStatus: syncStatus === 'dead_letter' ? 'dead_letter' : 'conflict',
    remoteRevision,
    localRevision,
    errorMessage,
    localExists: record !== undefined,
    summaryLines: [describeKind(entityName, record), describePrice(record), describeStatus(record)],
  };
}

/**
 * Exams have a type where products and services have a category. The `in` checks narrow the union,
 * and without a record the line ends in MISSING_VALUE.
 */
function describeKind(entityName: CatalogEntityName, record: ReviewedRecord | undefined): string {
  if (entityName === 'exams') {
    return `Tipo: ${labelOf(EXAM_TYPE_LABELS, record && 'type' in record && record.type)}`;
  }
  return `Categoria: ${firstNonBlankText(record && 'category' in record && record.category, MISSING_VALUE)}`;
}

function describePrice(record: ReviewedRecord | undefined): string {
  // A missing record shows a price of 0, the same as a free one; localExists tells them apart.
  return `Preço de venda: R$ ${formatTwoDecimals(record?.salePrice ?? 0)}`;
}

function describeStatus(record: ReviewedRecord | undefined): string {
  const status = labelOf(EXAM_STATUS_LABELS, record?.status);
  return `Status local: ${status} · Sincronização: ${labelOf(SYNC_STATUS_LABELS, record?.syncStatus)}`;
}

/**
 * Takes any value, as stored codes may be unknown or absent: what is no key of the labels is shown
 * as MISSING_VALUE.
 */
function labelOf<Labels extends Record<string, string>>(labels: Labels, code: unknown): string {
  return isKeyOf(labels, code) ? (labels[code] ?? MISSING_VALUE) : MISSING_VALUE;
}
