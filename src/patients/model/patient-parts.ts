import type { RecordParts } from '@/sync/model/record-parts.ts';

/** The office may note a client's new address while the vet in the stable corrects the phone number. */
export const CLIENT_PARTS: RecordParts = {
  entries: [],
  // Two people may know two numbers, and nobody can tell which one still rings.
  texts: ['notes', 'phone', 'email', 'document'],
  together: [
    ['document', 'documentDigits'],
    ['zipCode', 'street', 'streetNumber', 'complement', 'district', 'city', 'stateCode', 'ibgeCode'],
  ],
};

export const ANIMAL_PARTS: RecordParts = {
  entries: [],
  texts: ['notes', 'microchip', 'passport', 'clinicalStatus'],
  together: [['clientId', 'clientName', 'ownerShares']],
};
