import { todayLocalDate } from '@/lib/dates.ts';
import { randomId } from '@/lib/ids.ts';
import type { SupplierPayload } from './supplier.ts';

/** An invoice as it is typed from paper: all texts, as they stand in their fields. */
export interface ManualEntryForm {
  internalDocumentNumber: string;
  supplierLegalName: string;
  supplierDocument: string;
  invoiceNumber: string;
  issuedAt: string;
  freightAmount: string;
  discountAmount: string;
  otherAmount: string;
  /** Of the known supplier that was picked. */
  supplierPayload: SupplierPayload | null;
  /** What that supplier filled in beside the field where it was picked. */
  supplierFilled: SupplierField | '';
  items: readonly ManualEntryItemInput[];
  installments: readonly ManualInstallmentInput[];
}

export type SupplierField = 'supplierLegalName' | 'supplierDocument';

export interface ManualEntryItemInput {
  id: string;
  supplierItemCode: string;
  description: string;
  ean: string;
  ncm: string;
  cfop: string;
  quantity: string;
  purchaseUnit: string;
  unitCost: string;
  /** What the product that was picked filled in, and nobody typed. */
  filled?: readonly ManualItemField[];
}

export type ManualItemField = Exclude<keyof ManualEntryItemInput, 'id' | 'filled'>;

export interface ManualInstallmentInput {
  id: string;
  number: string;
  dueAt: string;
  /** Whether somebody chose the day; until then it is only today. */
  isDated: boolean;
  /** Why what was typed for the day is none. */
  unreadableDueAt: string;
  amount: string;
}

export function createManualEntryForm(): ManualEntryForm {
  return {
    internalDocumentNumber: '',
    supplierLegalName: '',
    supplierDocument: '',
    invoiceNumber: '',
    issuedAt: todayLocalDate(),
    freightAmount: '0',
    discountAmount: '0',
    otherAmount: '0',
    supplierPayload: null,
    supplierFilled: '',
    items: [createManualEntryItem()],
    installments: [createManualInstallment(1)],
  };
}

export function createManualEntryItem(): ManualEntryItemInput {
  return {
    id: randomId(),
    supplierItemCode: '',
    description: '',
    ean: '',
    ncm: '',
    cfop: '',
    quantity: '1',
    purchaseUnit: 'UN',
    unitCost: '0',
  };
}

export function createManualInstallment(number: number): ManualInstallmentInput {
  return {
    id: randomId(),
    number: String(number),
    dueAt: todayLocalDate(),
    isDated: false,
    unreadableDueAt: '',
    amount: '0',
  };
}

/**
 * What its preparation takes from the form, to be compared with what stands there later. Without the instalments, which
 * reach the invoice as they are typed.
 */
export function describeTypedInvoice(form: ManualEntryForm): string {
  const { installments, supplierPayload, supplierFilled, items, ...head } = form;
  const lines = items.filter(({ description }) => description.trim()).map(({ id, filled, ...line }) => line);
  return JSON.stringify({ ...head, lines });
}
