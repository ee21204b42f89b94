import { isNonBlankText } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { invoiceLineNumber } from './lot-lines.ts';

/** A known invoice whose file was read once more: its lines stay as they were reviewed, and learn their lots. */
export function mergeReanalyzedTraceability(
  document: PurchaseDocument,
  fresh: PurchaseDocument,
): PurchaseDocument {
  const byLine = new Map(fresh.items.map((item) => [item.lineNumber, item]));
  const byCode = new Map(fresh.items.map((item) => [item.supplierItemCode, item]));
  const byEan = new Map(fresh.items.map((item) => [item.ean, item]));
  const findFresh = ({ lineNumber, supplierItemCode, ean }: PurchaseDocumentItem) =>
    byLine.get(lineNumber) ??
    (supplierItemCode ? byCode.get(supplierItemCode) : undefined) ??
    (ean ? byEan.get(ean) : undefined);
  return {
    ...document,
    sourceFileId: fresh.sourceFileId || document.sourceFileId,
    sourceFileName: fresh.sourceFileName || document.sourceFileName,
    accessKey: fresh.accessKey || document.accessKey,
    fileEvidence: fresh.fileEvidence ?? document.fileEvidence,
    updatedAt: new Date().toISOString(),
    items: document.items.map((item) =>
      countLots(document, item) < countLots(fresh, item)
        ? item
        : mergeItemTraceability(item, findFresh(item)),
    ),
  };
}

/** A line that was stored with all its lots as one: the number of the first would become that of all the goods. */
function countLots({ items }: PurchaseDocument, line: PurchaseDocumentItem): number {
  return items.filter((item) => invoiceLineNumber(item) === invoiceLineNumber(line)).length;
}

export function mergeItemTraceability(
  item: PurchaseDocumentItem,
  fresh: PurchaseDocumentItem | undefined,
): PurchaseDocumentItem {
  if (!fresh) return item;
  const merged = { ...item, rawPayload: mergePayloads(item, fresh) };
  if (!carriesTraceability(fresh)) return merged;
  return {
    ...merged,
    ...mergeLots(item, fresh),
    requiresLotTracking: item.requiresLotTracking || fresh.requiresLotTracking,
    requiresExpiryTracking: item.requiresExpiryTracking || fresh.requiresExpiryTracking,
    rotationPolicy: fresh.rotationPolicy === 'NAO_APLICAVEL' ? item.rotationPolicy : fresh.rotationPolicy,
  };
}

/** Somebody read the lot off the bottle: the file, which had none, knows no better now. */
function mergePayloads({ rawPayload }: PurchaseDocumentItem, fresh: PurchaseDocumentItem) {
  const { invoiced } = rawPayload;
  const merged = { ...rawPayload, ...fresh.rawPayload, ...(invoiced !== undefined && { invoiced }) };
  return rawPayload['rastroUserOverride'] === true ? { ...merged, rastroIsPlaceholder: false } : merged;
}

/**
 * The same file only fills in what is blank or made up: a vaccine's lot that somebody had corrected came back wrong, on its
 * certificates, too.
 */
function mergeLots(item: PurchaseDocumentItem, fresh: PurchaseDocumentItem) {
  const isBetter = isMadeUp(item) && !isMadeUp(fresh);
  const known = (own: string, read: string) => (isNonBlankText(read) && (isBetter || !own) ? read : own);
  return {
    lotNumber: known(item.lotNumber, fresh.lotNumber),
    manufacturingDate: known(item.manufacturingDate, fresh.manufacturingDate),
    expiryDate: known(item.expiryDate, fresh.expiryDate),
  };
}

function isMadeUp({ rawPayload }: PurchaseDocumentItem): boolean {
  return rawPayload['rastroIsPlaceholder'] === true;
}

function carriesTraceability({ lotNumber, manufacturingDate, expiryDate, rawPayload }: PurchaseDocumentItem) {
  return (
    Boolean(lotNumber || manufacturingDate || expiryDate) ||
    ['rastroPayload', 'rastroLotNumbers', 'rastroExpiryDates'].some((name) => rawPayload[name] !== undefined)
  );
}
