import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatDateBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { firstNonBlankText, isFiniteNumber } from '@/lib/values.ts';
import type { PurchaseOrder } from './order.ts';

/* What an order is called wherever it leaves the system: on paper and in a message. */

/** What the system writes into an order that it proposed; whoever types there has something else to say. */
export const PROPOSED_NOTES = {
  notes: 'Pedido gerado a partir de recomendação automática de reposição.',
  internalNotes: 'Gerado por sugestão auditável de reposição.',
};

const quantity = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 4 });

/** Suppliers get all decimals, unlike the screen. */
export function formatOrderedQuantity(value: number): string {
  return quantity.format(isFiniteNumber(value) ? value : 0);
}

/** What is no date, "a combinar", goes out as it was written. */
export function formatDeliveryDate(date: string): string {
  const shown = formatDateBR(date);
  return shown === MISSING_VALUE ? date.trim() || MISSING_VALUE : shown;
}

export function buildPurchaseOrderDocumentName({ number, id }: Pick<PurchaseOrder, 'number' | 'id'>): string {
  return `PEDIDO-COMPRA-${number || id || 'SEM-NUMERO'}`;
}

export function buyerName({ tradeName, legalName }: CompanyProfile): string {
  return firstNonBlankText(tradeName, legalName, 'Empresa não configurada');
}

export function buyerContacts({ phone, mobilePhone, email }: CompanyProfile): string {
  return joinPresent([phone, mobilePhone, email]);
}

/** `message` tells the user what happened, also when it took another way than the one asked for. */
export interface DocumentActionResult {
  done: boolean;
  message: string;
}
