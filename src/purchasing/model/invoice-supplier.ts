import { createId } from '@/lib/ids.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { Supplier } from './supplier.ts';

const TOLD_BY_INVOICES = [
  'legalName',
  'tradeName',
  'stateRegistration',
  'zipCode',
  'street',
  'streetNumber',
  'complement',
  'district',
  'city',
  'stateCode',
  'phone',
  'email',
] as const;

/** Buying from a supplier approves it again. Gives the stored one itself when the invoice tells nothing new. */
export function mergeSupplierFromDocument(
  stored: Supplier | undefined,
  { supplierPayload, supplierDocumentDigits }: PurchaseDocument,
  now: string,
): Supplier {
  if (!stored) {
    return {
      ...supplierPayload,
      documentDigits: supplierDocumentDigits,
      id: createId('supplier'),
      createdAt: now,
      updatedAt: now,
    };
  }
  const news = TOLD_BY_INVOICES.filter((field) => !stored[field] && supplierPayload[field]);
  const isBarred = isOneOf(['inactive', 'blocked'], stored.status);
  if (news.length === 0 && !isBarred) return stored;
  return {
    ...stored,
    ...Object.fromEntries(news.map((field) => [field, supplierPayload[field]])),
    status: isBarred ? 'approved' : stored.status,
  };
}
