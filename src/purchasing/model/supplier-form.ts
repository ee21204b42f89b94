import { createId } from '@/lib/ids.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { keyOr, presentFields, textFields } from '@/lib/stored-values.ts';
import { isValidCnpj, isValidCpf, taxNumberOf } from '@/lib/tax-numbers.ts';
import { isNonBlankText } from '@/lib/values.ts';
import {
  createDefaultSupplierPayload,
  SUPPLIER_STATUS_LABELS,
  type Supplier,
  type SupplierStatus,
} from './supplier.ts';

const TEXTS = [
  ...(['legalName', 'tradeName', 'document', 'stateRegistration', 'phone', 'email', 'zipCode'] as const),
  ...(['street', 'streetNumber', 'district', 'city', 'stateCode', 'notes'] as const),
];

const USUAL_TERM_DAYS = 30;

/** A supplier as its dialog edits it. */
export interface SupplierForm extends Record<(typeof TEXTS)[number], string> {
  paymentTermDays: string;
  status: SupplierStatus;
}

type SupplierFormErrors = Partial<Record<keyof SupplierForm, string>>;

export function supplierToForm(supplier?: Supplier): SupplierForm {
  return {
    ...textFields(supplier ?? {}, TEXTS),
    paymentTermDays: String(supplier?.paymentTermDays ?? USUAL_TERM_DAYS),
    status: keyOr(SUPPLIER_STATUS_LABELS, supplier?.status, 'approved'),
  };
}

/** The supplier with what was typed laid over it. */
export function applySupplierForm(
  stored: Supplier | undefined,
  changes: Partial<SupplierForm>,
  id = createId('supplier'),
): Supplier {
  const form = { ...supplierToForm(stored), ...changes };
  refuseErrors(validateSupplierForm(form));
  const now = new Date().toISOString();
  const texts = textFields(form, TEXTS);
  for (const field of TEXTS) texts[field] = texts[field].trim();
  return {
    ...createDefaultSupplierPayload(),
    createdAt: now,
    ...stored,
    ...texts,
    id,
    documentDigits: taxNumberOf(form.document),
    stateCode: texts.stateCode.toUpperCase(),
    // "0" is typed for a supplier who wants cash.
    paymentTermDays: /\d/.test(form.paymentTermDays)
      ? Math.trunc(parseMoneyInput(form.paymentTermDays))
      : USUAL_TERM_DAYS,
    status: form.status,
    // Whoever has been through the form has checked what an invoice told.
    source: 'manual',
    updatedAt: now,
  };
}

/** Empty for a valid form. A document of any other length may be a foreign one. */
export function validateSupplierForm({ legalName, document }: SupplierForm): SupplierFormErrors {
  const digits = taxNumberOf(document);
  const isWrongCpf = digits.length === 11 && !isValidCpf(digits);
  const isWrongCnpj = digits.length === 14 && !isValidCnpj(digits);
  return presentFields({
    legalName: isNonBlankText(legalName) ? null : 'Razão social obrigatória.',
    document:
      (isWrongCpf && 'CPF inválido — confira os dígitos.') ||
      (isWrongCnpj && 'CNPJ inválido — confira os dígitos.') ||
      null,
  });
}
