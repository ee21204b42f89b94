import { compareCodeUnits } from '@/lib/sorting.ts';
import type { BatchClose } from './batch-close.ts';
import type { Charge } from './charge.ts';
import type { ReceivableRow } from './receivable-row.ts';
import { isPaymentReversal, listEffectivePayments } from './receivable-rules.ts';
import type { ClientCredit, Installment, Payment } from './receivables.ts';
import { isInForce } from './supersession.ts';

export interface BatchVisit {
  id: string;
  encounterNumber: string;
  encounterDate: string;
  animalNames: string[];
  itemCount: number;
  /** Corrected while the batch was closed elsewhere, it is another client's than the one who is billed; empty otherwise. */
  otherClientName: string;
  paymentCondition: string;
}

/** A charge as people work on it. */
export interface ReceivableDetail {
  row: ReceivableRow;
  charge: Charge;
  /** Those that take payments, by number. */
  installments: Installment[];
  payments: Payment[];
  /** All credits of the client, wherever they come from. */
  clientCredits: ClientCredit[];
  /** The batch that the charge bills, as long as it is in force. */
  batch: { batchClose: BatchClose; visits: BatchVisit[] } | null;
  /** The day of its first visit; empty where none is known. */
  visitedAt: string;
  /** As somebody worded it while closing: "entrada no leilão". */
  paymentCondition: string;
}

/** "LOTE-2026-7QX2", or how people call the visit. */
export function nameCharge({ batch, row }: Pick<ReceivableDetail, 'batch' | 'row'>): string {
  return batch?.batchClose.batchNumber || row.encounterNumber;
}

/** What was cancelled or replaced takes no money: that belongs to the charge now in force. */
export function isSettlementBlocked({ charge }: Pick<ReceivableDetail, 'charge'>): boolean {
  return !isInForce(charge);
}

/**
 * A payment that moved with its visits names the charges that it was on by their ids: nobody can read those. One of a
 * corrected visit is noted as cash, whatever it was: beside "PIX", on the client's receipt, one of the two is wrong.
 */
export function describePaymentNotes({ notes }: Pick<Payment, 'notes'>): string {
  const lines = notes.split('\n');
  const readable = lines.map((line) =>
    line
      .replace(/^(Reaproveitado|Transferido) da cobrança (duplicada )?\S+/, '$1')
      .replace(/^Recebimento em dinheiro registrado/, 'Recebimento registrado'),
  );
  return [...new Set(readable)].join('\n');
}

/** Oldest first. For a payment that was taken back stands its reversal. */
export function listPaymentHistory(payments: readonly Payment[]): Payment[] {
  const effective = new Set(listEffectivePayments(payments));
  return payments
    .filter((payment) => effective.has(payment) || (isPaymentReversal(payment) && !payment.deletedAt))
    .sort((a, b) => compareCodeUnits(a.receivedAt, b.receivedAt));
}
