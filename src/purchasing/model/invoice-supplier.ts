import { createId } from '@/lib/ids.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { Supplier } from './supplier.ts';

const TOLD_BY_INVOICES = [
  'legalName',
  'tradeName',
  'document',
  'documentDigits',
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

/** Every invoice has the "Ltda" that people leave out. */
const LEGAL_FORMS = /( (ltda|eireli|me|epp|s a|sa))+$/;

/** One that was registered by a name alone, as people call it: its first invoice would register it again. */
export function findWithoutDocument(
  suppliers: readonly Supplier[],
  { supplierPayload }: PurchaseDocument,
): Supplier | undefined {
  const told = namesOf(supplierPayload);
  return suppliers.find(
    (supplier) => !supplier.document && namesOf(supplier).some((name) => told.includes(name)),
  );
}

function namesOf({ legalName, tradeName }: Pick<Supplier, 'legalName' | 'tradeName'>): string[] {
  return [legalName, tradeName].map(nameWithoutForm).filter(Boolean);
}

function nameWithoutForm(legalName: string): string {
  const words = foldSearchText(legalName).split(/[^a-z0-9]+/);
  return words.filter(Boolean).join(' ').replace(LEGAL_FORMS, '');
}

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
