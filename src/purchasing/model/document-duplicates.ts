import { compareInRootCollation } from '@/lib/sorting.ts';
import { roundTo } from '@/lib/values.ts';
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
  const sortText = (item: (typeof items)[number]) => `${item.description}:${item.supplierItemCode}`;
  return JSON.stringify({
    supplierDocumentDigits: entry.supplierDocumentDigits,
    documentDate: entry.documentDate.slice(0, 10),
    totalAmount: roundTo(entry.totals.totalAmount, 2),
    items: items.sort((a, b) => compareInRootCollation(sortText(a), sortText(b))),
  });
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
