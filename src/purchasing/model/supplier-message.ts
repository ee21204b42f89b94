/*
 * Writes a purchase order as plain text for its supplier, either as an order with costs and total
 * or as a request that lists goods and quantities alone. One flag taken from the mode steers the
 * title, the total, the list's heading and the item lines, so that they change together.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from './order-status.ts';
import { buyerContacts, buyerName, formatDeliveryDate, formatOrderedQuantity } from './order-texts.ts';

/** Who still has to name the prices is shown none. */
export type SupplierMessageMode = 'withPrices' | 'itemsOnly';

export function buildSupplierMessage(
  order: PurchaseOrder,
  company: CompanyProfile,
  mode: SupplierMessageMode = 'withPrices',
): string {
  const hasPrices = mode === 'withPrices';
  const contacts = buyerContacts(company);
  const cnpj = company.cnpj.trim();
  // A blank CNPJ or missing contacts leave an empty string here, which the filter at the end
  // drops, so no empty line appears in the message.
  return [
    `${hasPrices ? 'Pedido' : 'Solicitação'} de compra ${order.number}`,
    `Comprador: ${buyerName(company)}`,
    cnpj && `CNPJ ${cnpj}`,
    contacts && `Contato comprador: ${contacts}`,
    `Fornecedor: ${order.supplierName.trim() || 'não informado'}`,
    `Status: ${PURCHASE_ORDER_STATUS_LABELS[order.status]}`,
    `Entrega prevista: ${formatDeliveryDate(order.expectedDeliveryDate)}`,
    hasPrices
      ? `Total: ${formatCurrencyBRL(order.totalAmount)}`
      : 'Formato: itens e quantidades, sem valores',
    hasPrices ? 'Itens:' : 'Itens para cotação/fornecimento:',
    ...order.items.map((item, place) => `${place + 1}. ${describeItem(item, hasPrices)}`),
    'Mensagem gerada pelo Ostrel Vidoda.',
  ]
    .filter(Boolean)
    .join('\n');
}

function describeItem(item: PurchaseOrderItem, hasPrices: boolean): string {
  const { productName, quantityOrdered, unit, unitCost, discountAmount, totalAmount } = item;
  const ordered = `${productName || 'Produto'} — ${formatOrderedQuantity(quantityOrdered)} ${unit || 'UN'}`;
  // Leaves before any amount is written, discount included.
  if (!hasPrices) return ordered;
  // Left out, ten at R$ 18 would make R$ 175.
  const discount = discountAmount > 0 ? ` - ${formatCurrencyBRL(discountAmount)} de desconto` : '';
  // The total is the item's own, not worked out here; the discount is shown so that the supplier
  // can follow it.
  return `${ordered} x ${formatCurrencyBRL(unitCost)}${discount} = ${formatCurrencyBRL(totalAmount)}`;
}
