import { codeOr, convertedNumberOr, textFields, textOr } from '@/lib/stored-values.ts';
import { optionalString, storedFields } from '@/lib/values.ts';

export const PAYABLE_TITLE_SCHEMA_VERSION = 1;

export const PAYABLE_STATUS_LABELS = {
  draft: 'Rascunho',
  approved: 'Aprovado',
  partial: 'Parcial',
  paid: 'Pago',
  overdue: 'Vencido',
  cancelled: 'Cancelado',
  blocked: 'Bloqueado',
} as const;
export type PayableStatus = keyof typeof PAYABLE_STATUS_LABELS;

export const PAYABLE_STATUS_TONES = {
  draft: 'neutral',
  approved: 'info',
  partial: 'warning',
  paid: 'success',
  overdue: 'danger',
  cancelled: 'neutral',
  blocked: 'danger',
} as const satisfies Record<PayableStatus, string>;

/** How the clinic pays its suppliers: other ways, under other keys, than those its clients pay by. */
export const PAYABLE_PAYMENT_METHODS = {
  pix: 'PIX',
  boleto: 'Boleto',
  transferencia: 'Transferência bancária',
  cheque: 'Cheque',
  dinheiro: 'Dinheiro',
  cartao: 'Cartão',
  outros: 'Outros',
} as const;
export type PayablePaymentMethod = keyof typeof PAYABLE_PAYMENT_METHODS;

/** One amount the clinic owes a supplier or payee on a due date. Amounts are reais. */
export interface PayableTitle {
  id: string;
  schemaVersion: number;
  supplierId: string;
  supplierName: string;
  /** Read from an invoice's XML, or typed by hand. */
  sourceType: 'manual' | 'xml_nfe';
  /** All titles of one invoice share it. */
  sourceKey: string;
  sourceDocumentId?: string;
  documentoEntradaId?: string;
  aggregateId: string;
  correlationId: string;
  idempotencyKey: string;
  /** The invoice's number; on an expense without an invoice, its description. */
  invoiceNumber: string;
  installmentLabel: string;
  issuedAt: string;
  dueAt: string;
  /** Always equal to `dueAt`. */
  dueDate: string;
  grossAmount: number;
  netAmount: number;
  paidAmount: number;
  /** What was paid, one by one: of two devices' sums only the later one would count. Earlier payments lack here. */
  settlements?: readonly PayableSettlement[];
  lastPaymentAt: string | null;
  lastPaymentMethod: string | null;
  lastPaymentNotes: string;
  notes: string;
  status: PayableStatus;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string | null;
}

export interface PayableSettlement {
  id: string;
  amount: number;
  /** Earlier programs kept the day and method of the last payment alone. */
  paidAt?: string;
  method?: string;
  /** Earlier programs kept those of the last payment alone. */
  notes?: string;
  /** The last payment before this one: where the title lists it without a day, it stays in its month. */
  previousPaidAt?: string | null;
}

/** What every new title begins with: nothing of it is paid yet. */
export function unpaidTitle(dueAt: string, amount: number, now: string) {
  return {
    schemaVersion: PAYABLE_TITLE_SCHEMA_VERSION,
    dueAt,
    dueDate: dueAt,
    grossAmount: amount,
    netAmount: amount,
    paidAmount: 0,
    lastPaymentAt: null,
    lastPaymentMethod: null,
    lastPaymentNotes: '',
    status: 'approved',
    createdAt: now,
    updatedAt: now,
  } satisfies Partial<PayableTitle>;
}

/** One bill without a due date must not keep the others from being listed. */
export function normalizePayableTitle(value: unknown): PayableTitle {
  const title = storedFields<PayableTitle>(value) as PayableTitle;
  const dueAt = readDueDate(textOr(title.dueAt));
  return {
    ...title,
    ...textFields(title, ['supplierId', 'supplierName', 'sourceKey', 'invoiceNumber', 'issuedAt', 'notes']),
    installmentLabel: textOr(title.installmentLabel, '1/1'),
    dueAt,
    dueDate: readDueDate(textOr(title.dueDate, dueAt)),
    grossAmount: convertedNumberOr(title.grossAmount, 0),
    netAmount: convertedNumberOr(title.netAmount, 0),
    paidAmount: convertedNumberOr(title.paidAmount, 0),
    lastPaymentAt: optionalString(title.lastPaymentAt),
    lastPaymentMethod: optionalString(title.lastPaymentMethod),
    lastPaymentNotes: optionalString(title.lastPaymentNotes) ?? '',
    status: codeOr(title.status, 'approved'),
  };
}

/**
 * Invoices' files name a day, which was stored as its midnight in UTC. In Brazil that is still the evening before, and
 * the bill would be due a day early.
 */
export function readDueDate(dueAt: string): string {
  return /T00:00(:00(\.0+)?)?Z$/.test(dueAt) ? dueAt.slice(0, 10) : dueAt;
}
