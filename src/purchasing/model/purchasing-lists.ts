import { findsWords, foldOnce } from '@/lib/search-text.ts';
import type { PurchaseOrder } from './order.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from './order-status.ts';
import type { ReplenishmentRecommendation } from './replenishment.ts';

/** What the purchases screen lists: three cuts of what runs out, or the orders. */
export const PURCHASE_FILTER_LABELS = {
  all: 'Recomendações',
  critical: 'Críticos',
  warning: 'Atenção',
  open: 'Pedidos abertos',
} as const;
export type PurchaseFilter = keyof typeof PURCHASE_FILTER_LABELS;

const recommendationText = foldOnce<ReplenishmentRecommendation>(({ productName, supplierName, reason }) => [
  productName,
  supplierName,
  reason,
]);

const orderText = foldOnce<PurchaseOrder>(({ number, supplierName, status, notes }) => [
  number,
  supplierName,
  status,
  PURCHASE_ORDER_STATUS_LABELS[status],
  notes,
]);

export function filterRecommendations(
  recommendations: readonly ReplenishmentRecommendation[],
  filter: PurchaseFilter,
  search: string,
): ReplenishmentRecommendation[] {
  const isFound = findsWords(search);
  return recommendations.filter(
    (recommendation) =>
      (filter === 'all' || filter === recommendation.severity) && isFound(recommendationText(recommendation)),
  );
}

export function filterOrders(orders: readonly PurchaseOrder[], search: string): PurchaseOrder[] {
  const isFound = findsWords(search);
  return orders.filter((order) => isFound(orderText(order)));
}
