import { compareInRootCollation } from '@/lib/sorting.ts';
import { parseJson, readRecords, textOr } from '@/lib/stored-values.ts';
import { asPlainObject, roundTo } from '@/lib/values.ts';
import type { ManualDuplicateCheck, PurchaseDocument } from './document.ts';
import { normalizeForMatching } from './values.ts';

type FingerprintSource = Pick<PurchaseDocument, 'supplierDocumentDigits' | 'documentDate'> & {
  totals: Pick<PurchaseDocument['totals'], 'totalAmount'>;
  items: readonly Pick<
    PurchaseDocument['items'][number],
    'description' | 'supplierItemCode' | 'quantityPurchase' | 'xmlUnitCost'
  >[];
};

/**
 * Equal for two manual entries of the same invoice, whatever the order and letter case of their lines.
 * Stored entries and other devices hold it as a text: any change here stops duplicates from being found.
 */
export function computeManualSemanticFingerprint(entry: FingerprintSource): string {
  const items = entry.items.map((item) => ({
    description: normalizeForMatching(item.description),
    supplierItemCode: normalizeForMatching(item.supplierItemCode),
    quantityPurchase: roundTo(item.quantityPurchase, 4),
    xmlUnitCost: roundTo(item.xmlUnitCost, 4),
  }));
  return JSON.stringify({
    supplierDocumentDigits: entry.supplierDocumentDigits,
    documentDate: entry.documentDate.slice(0, 10),
    totalAmount: roundTo(entry.totals.totalAmount, 2),
    items: sortLines(items),
  });
}

/**
 * Whether two fingerprints are of one invoice. Codes don't count: the first entry may have created its products, and
 * then the second one's lines carry their codes.
 */
export function isSameManualEntry(a: string, b: string): boolean {
  return a !== '' && b !== '' && withoutCodes(a) === withoutCodes(b);
}

function withoutCodes(fingerprint: string): string {
  const entry = asPlainObject(parseJson(fingerprint));
  const items = readRecords(entry['items'], (item) => ({
    ...item,
    description: textOr(item['description']),
    supplierItemCode: '',
  }));
  return items.length > 0 ? JSON.stringify({ ...entry, items: sortLines(items) }) : fingerprint;
}

function sortLines<Line extends { description: string; supplierItemCode: string }>(lines: Line[]): Line[] {
  const textOf = ({ description, supplierItemCode }: Line) => `${description}:${supplierItemCode}`;
  return lines.sort((a, b) => compareInRootCollation(textOf(a), textOf(b)));
}

export function buildManualDuplicateCheck(
  document: Pick<PurchaseDocument, 'manualSemanticFingerprint'>,
  matched: Pick<PurchaseDocument, 'documentKey' | 'revisionNumber'>,
  policy: ManualDuplicateCheck['policy'] = 'OVERRIDE_ALLOWED',
): ManualDuplicateCheck {
  return {
    fingerprint: document.manualSemanticFingerprint,
    matchedDocumentKey: matched.documentKey,
    matchedRevisionNumber: matched.revisionNumber,
    policy,
    approvedOverride: false,
    overrideReason: '',
  };
}
