/*
 * Finds an earlier manual entry of the same paper invoice by narrowing to one supplier's documents
 * and then comparing fingerprints; a document of another origin gives undefined without a read.
 */
import type { Stores } from '@/store/types.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { isSameManualEntry } from '../model/document-duplicates.ts';
import { isPurchaseDocumentEnded } from '../model/document-status.ts';

/** The same paper invoice, if it was entered before and still counts. */
export async function findDuplicateEntry(
  documents: Pick<Stores['xmlImportsKV'], 'listBySupplierDocument'>,
  { documentKey, origin, supplierDocumentDigits, manualSemanticFingerprint }: PurchaseDocument,
): Promise<PurchaseDocument | undefined> {
  if (origin !== 'manual') return undefined;
  const sameSupplier = await documents.listBySupplierDocument(supplierDocumentDigits);
  // Its own key is left out, so correcting a stored entry does not report that entry itself.
  return sameSupplier.find(
    (other) =>
      other.origin === 'manual' &&
      other.documentKey !== documentKey &&
      !isPurchaseDocumentEnded(other.status) &&
      isSameManualEntry(other.manualSemanticFingerprint, manualSemanticFingerprint),
  );
}
