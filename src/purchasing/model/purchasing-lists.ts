/*
 * Narrows recommendations by severity and search text, and orders by search text alone. Each
 * search is set up once with the fields it looks at; given the typed text, it returns the test
 * that the filter runs on every entry.
 */
import { searchedBy } from '@/lib/search-text.ts';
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

const findsRecommendation = searchedBy(
  ({ productName, supplierName, reason }: ReplenishmentRecommendation) => [productName, supplierName, reason],
);

/**
 * The status label is searched beside its code, so an order is also found by the word shown for
 * its status.
 */
const findsOrder = searchedBy(({ number, supplierName, status, notes }: PurchaseOrder) => [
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
  const isFound = findsRecommendation(search);
  // 'open' is no severity, so it leaves no recommendation: that cut lists orders.
  return recommendations.filter(
    (recommendation) => (filter === 'all' || filter === recommendation.severity) && isFound(recommendation),
  );
}

export function filterOrders(orders: readonly PurchaseOrder[], search: string): PurchaseOrder[] {
  return orders.filter(findsOrder(search));
}
