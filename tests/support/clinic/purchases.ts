/*
 * Makes suppliers and the orders placed with them over the clinic's past, drawn from a
 * `SeededRandom`. `createSuppliers` comes first, since `createPurchaseOrders` picks from the
 * suppliers it is given and copies their name, document digits and payment term into the orders.
 * Values are drawn in the order of the code, so moving or adding a draw shifts the later ones for
 * the same seed.
 */
import { formatDocument } from '@/lib/input-masks.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import { createDefaultSupplierPayload, type Supplier } from '@/purchasing/model/supplier.ts';
import type { StockedProduct } from './catalog.ts';
import { withCheckDigits } from './clients.ts';
import * as names from './names.ts';
import type { SeededRandom } from './random.ts';

const DAY = 86_400_000;
const SUPPLIERS = 40;
const DAYS_BETWEEN_ORDERS = 10;

/** The last orders are still on their way. */
const LATEST_STATUSES = ['suggested', 'approved', 'sent', 'partially_received', 'received'] as const;

export function createSuppliers(random: SeededRandom, since: Date): Supplier[] {
  return Array.from({ length: SUPPLIERS }, (_, place) => {
    const { city, stateCode, zip, areaCode } = random.pick(names.TOWNS);
    const name = `${random.pick(['Distribuidora', 'Agropecuária', 'Comercial'])} ${random.pick(names.FARM_NAMES)}`;
    // Places 11, 23 and 35 of the 40 go without document digits, so that case turns up whatever
    // the seed.
    const digits = place % 12 === 11 ? '' : withCheckDigits(`${random.digits(8)}0001`, 8);
    return {
      ...createDefaultSupplierPayload(),
      id: random.id('supplier'),
      legalName: `${name} Ltda.`,
      tradeName: name,
      document: formatDocument(digits, 'PJ'),
      documentDigits: digits,
      zipCode: `${zip}${random.digits(5)}`,
      street: random.pick(names.STREETS),
      streetNumber: String(random.between(10, 2400)),
      district: random.pick(names.DISTRICTS),
      city,
      stateCode,
      phone: `${areaCode}30${random.digits(6)}`,
      paymentTermDays: random.pick([0, 15, 28, 30]),
      status: random.pick(['active', 'active', 'active', 'approved', 'blocked']),
      source: random.pick(['xml', 'xml', 'manual']),
      createdAt: since.toISOString(),
      updatedAt: since.toISOString(),
    };
  });
}

interface OrderedSince {
  start: Date;
  today: Date;
  suppliers: readonly Supplier[];
  products: readonly StockedProduct[];
}

export function createPurchaseOrders(
  random: SeededRandom,
  { start, today, suppliers, products }: OrderedSince,
): PurchaseOrder[] {
  // Only whole spans of ten days count: 95 days give 9 orders, and less than ten days give none.
  const count = Math.floor((today.getTime() - start.getTime()) / (DAYS_BETWEEN_ORDERS * DAY));
  return Array.from({ length: count }, (_, place) => {
    // Counts back from today: with 9 orders the first lies 90 days ago and the last 10, never
    // today.
    const time = new Date(today.getTime() - (count - place) * DAYS_BETWEEN_ORDERS * DAY).toISOString();
    // Read from the end: the last order takes index 0, "suggested", and the fifth from last
    // "received". Older ones run past the list, get undefined and become closed, or cancelled
    // about once in twenty.
    const status = LATEST_STATUSES[count - 1 - place] ?? (random.chance(0.05) ? 'cancelled' : 'closed');
    return createOrder(random, { time, status, supplier: random.pick(suppliers), products });
  });
}

interface Ordered {
  time: string;
  status: PurchaseOrder['status'];
  supplier: Supplier;
  products: readonly StockedProduct[];
}

function createOrder(random: SeededRandom, { time, status, supplier, products }: Ordered): PurchaseOrder {
  // Leaves room for the longest order of 12 items, so there have to be at least 12 products; with
  // 50, `first` is at most 38.
  const first = random.between(0, products.length - 12);
  // The part of each line that has arrived. Statuses not named here, such as "sent" or
  // "cancelled", count as nothing received.
  const share = { received: 1, closed: 1, partially_received: 0.5 }[String(status)] ?? 0;
  return normalizePurchaseOrder({
    id: random.id('purchase-order'),
    number: `PC-${time.slice(0, 4)}-${time.replace(/\D/g, '').slice(4, 14)}`,
    status,
    source: 'replenishment',
    supplierId: supplier.id,
    supplierName: supplier.legalName,
    supplierDocumentDigits: supplier.documentDigits,
    expectedDeliveryDate: new Date(Date.parse(time) + 7 * DAY).toISOString().slice(0, 10),
    paymentTermDays: supplier.paymentTermDays,
    items: products.slice(first, first + random.between(2, 12)).map((product) => {
      // Tens keep half a delivery whole: 30 ordered and partially received gives 15.
      const quantityOrdered = 10 * random.between(1, 6);
      return {
        id: random.id('po-item'),
        productId: product.id,
        productName: product.name,
        productCode: product.code,
        unit: product.unit.toUpperCase(),
        quantityOrdered,
        quantityReceived: quantityOrdered * share,
        unitCost: product.baseCost,
        status: share === 1 ? 'received' : share > 0 ? 'partially_received' : 'open',
      };
    }),
    correlationId: random.id('po-corr'),
    auditTrail: [
      {
        id: random.id('po-audit'),
        eventType: 'purchase-order.created-from-replenishment',
        actorId: 'system.local',
        occurredAt: time,
      },
    ],
    syncStatus: 'synced',
    createdAt: time,
    updatedAt: time,
  });
}
