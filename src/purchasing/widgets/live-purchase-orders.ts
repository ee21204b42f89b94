/*
 * Supplies a live list with purchase orders, all in one page, and tells which orders belong on it.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { purchaseOrdersRepository } from '@/container/index.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseOrder } from '../model/order.ts';

/** The orders with which somebody still has something to do, the latest first. */
export const PURCHASE_ORDERS: RecordSource<PurchaseOrder> = {
  table: 'purchaseOrders',
  async *listInPages() {
    yield await purchaseOrdersRepository.listUnfinished();
  },
  getById: (id) => purchaseOrdersRepository.getById(id),
  isListed: ({ status, deletedAt }) => !deletedAt && !isOneOf(['cancelled', 'closed'], status),
  // Swapped arguments put the latest createdAt first; the id settles the order of those made at
  // the same instant.
  compare: (a, b) => compareCodeUnits(b.createdAt, a.createdAt) || compareCodeUnits(a.id, b.id),
};
