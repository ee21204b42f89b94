import { formatTwoDecimals } from '@/lib/formats.ts';

const quantityFormat = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 4 });

/** "1.234,5678": invoices count finer than the catalog shows. */
export function formatInvoiceQuantity(quantity: number): string {
  return quantityFormat.format(quantity);
}

/** "R$ 1234,56", to be compared with the paper figure by figure. */
export function formatInvoiceAmount(amount: number): string {
  return `R$ ${formatTwoDecimals(amount)}`;
}

export const ORIGIN_LABELS = { xml_nfe: 'NF-e XML', manual: 'Manual sem NF-e' } as const;
