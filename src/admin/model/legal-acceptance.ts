import { isPlainObject, storedFields } from '@/lib/values.ts';

/** A new version has to be accepted anew. */
export const LEGAL_DOCUMENT_VERSIONS = {
  terms_of_use: '2026-07-12',
  privacy_policy: '2026-07-12',
} as const;

export type LegalDocumentType = keyof typeof LEGAL_DOCUMENT_VERSIONS;

export const REQUIRED_LEGAL_DOCUMENTS = [
  'terms_of_use',
  'privacy_policy',
] as const satisfies readonly LegalDocumentType[];

/** Proof that a person agreed to one version of one document. Acceptances are only ever added. */
export interface LegalAcceptance {
  id: string;
  tenantId: string;
  acceptedByEmail: string;
  documentType: string;
  documentVersion: string;
  acceptedAt: string;
  /** The device doesn't know its own. */
  ipAddress: string | null;
  userAgent: string | null;
}

export function isLegalAcceptance(value: unknown): value is LegalAcceptance {
  const { id, documentType, documentVersion, acceptedAt } = storedFields<LegalAcceptance>(value);
  return (
    isPlainObject(value) &&
    [id, documentType, documentVersion, acceptedAt].every((field) => typeof field === 'string')
  );
}

/** Whoever of the clinic accepted, on whichever device, accepted for the clinic. */
export function coversRequiredDocuments(acceptances: readonly LegalAcceptance[]): boolean {
  return REQUIRED_LEGAL_DOCUMENTS.every((type) =>
    acceptances.some(
      ({ documentType, documentVersion }) =>
        documentType === type && documentVersion === LEGAL_DOCUMENT_VERSIONS[type],
    ),
  );
}
