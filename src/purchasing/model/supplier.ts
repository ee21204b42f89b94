import { keyOr, numberOr, textFields, textOr } from '@/lib/stored-values.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';
import type { RecordParts } from '@/sync/model/record-parts.ts';

const SUPPLIER_SCHEMA_VERSION = 1;

export const SUPPLIER_STATUS_LABELS = {
  active: 'Ativo',
  approved: 'Aprovado',
  draft: 'Rascunho',
  blocked: 'Bloqueado',
  inactive: 'Inativo',
} as const;
export type SupplierStatus = keyof typeof SUPPLIER_STATUS_LABELS;

/** A supplier as an invoice tells of it, before it has a place in the registry. */
export interface SupplierPayload {
  schemaVersion: number;
  legalName: string;
  tradeName: string;
  /** CNPJ or CPF with the punctuation it was typed with. */
  document: string;
  /** Its digits: by them invoices find the supplier. */
  documentDigits: string;
  stateRegistration: string;
  zipCode: string;
  street: string;
  streetNumber: string;
  complement: string;
  district: string;
  city: string;
  stateCode: string;
  phone: string;
  email: string;
  paymentTermDays: number;
  status: SupplierStatus;
  source: 'manual' | 'xml';
  notes: string;
}

/** As with clients, nobody can tell which of two numbers still rings. */
export const SUPPLIER_PARTS: RecordParts = {
  entries: [],
  texts: ['notes', 'phone', 'email', 'document'],
  together: [
    ['document', 'documentDigits'],
    ['zipCode', 'street', 'streetNumber', 'complement', 'district', 'city', 'stateCode'],
  ],
};

export interface Supplier extends SupplierPayload {
  id: string;
  createdAt: string;
  updatedAt: string;
}

export function createDefaultSupplierPayload(): SupplierPayload {
  return {
    schemaVersion: SUPPLIER_SCHEMA_VERSION,
    legalName: '',
    tradeName: '',
    document: '',
    documentDigits: '',
    stateRegistration: '',
    zipCode: '',
    street: '',
    streetNumber: '',
    complement: '',
    district: '',
    city: '',
    stateCode: '',
    phone: '',
    email: '',
    paymentTermDays: 0,
    status: 'approved',
    source: 'manual',
    notes: '',
  };
}

const TEXTS = [
  ...(['legalName', 'tradeName', 'document', 'documentDigits', 'stateRegistration', 'zipCode'] as const),
  ...(['street', 'streetNumber', 'complement', 'district', 'city', 'stateCode'] as const),
  ...(['phone', 'email', 'notes', 'createdAt', 'updatedAt'] as const),
];

/** Whatever a row lacks: one that can't be sorted would keep the whole list from showing. */
export function normalizeSupplier(value: unknown): Supplier {
  const stored = storedFields<Supplier>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, TEXTS),
    id: textOr(stored.id),
    schemaVersion: numberOr(stored.schemaVersion, SUPPLIER_SCHEMA_VERSION),
    paymentTermDays: numberOr(stored.paymentTermDays, 0),
    status: keyOr(SUPPLIER_STATUS_LABELS, stored.status, 'approved'),
    source: stored.source === 'xml' ? 'xml' : 'manual',
  };
}
