/*
 * Keeps the purchase order in ENTRY in step with the order number in the invoice's link. A change
 * to the link goes into the document first; if it concerns the number, the order is then fetched
 * and stored beside the document.
 */
import { purchaseOrdersRepository } from '@/container/index.ts';
import type { PurchaseDocument, PurchaseOrderLink } from '@/purchasing/model/document.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { changeOrderLink } from '@/purchasing/model/order-matching.ts';
import { ENTRY, editDocument, showDocument } from './entry-work.ts';

/** The order is looked up; the answer for a number that was typed on since is of no use. */
export async function editOrderLink(patch: Partial<PurchaseOrderLink>): Promise<void> {
  const isOtherOrder = patch.purchaseOrderNumber !== undefined;
  // The former order is dropped before the number changes, so that it doesn't stand beside a link
  // to another one while the new order is loading.
  if (isOtherOrder) ENTRY.change((work) => ({ ...work, order: undefined }));
  editDocument((document) => ({
    ...document,
    purchaseOrderLink: changeOrderLink(document, patch),
  }));
  if (isOtherOrder) await compareWithOrder();
}

/** Reads the order as it now stands. */
export async function compareWithOrder(): Promise<void> {
  const number = orderNumberOf(ENTRY.read().document);
  if (!number) return;
  const order = await findOrder(number);
  if (orderNumberOf(ENTRY.read().document) !== number) return;
  ENTRY.change((work) => ({ ...work, order }));
  // The document itself is unchanged. The call sends it through editDocument once more, and has to
  // come after the order has been stored.
  editDocument((document) => document);
}

export async function showInvoice(document: PurchaseDocument): Promise<void> {
  showDocument(document, await findOrder(orderNumberOf(document)));
}

/**
 * An empty number is not looked up, and a deleted order counts as not found.
 */
async function findOrder(number: string): Promise<PurchaseOrder | undefined> {
  const order = number ? await purchaseOrdersRepository.getByNumber(number) : undefined;
  return order?.deletedAt ? undefined : order;
}

/**
 * Spaces around the number and its case don't matter: " pc-7 " gives "PC-7". Without a document or
 * link the result is empty.
 */
function orderNumberOf(document: PurchaseDocument | null): string {
  return document?.purchaseOrderLink?.purchaseOrderNumber.trim().toUpperCase() ?? '';
}
