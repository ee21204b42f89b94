import { roundTo } from '@/lib/values.ts';

/** Goods of one invoice line that bear one lot's number, with all that was paid for them. */
export interface Delivery {
  productId: string;
  lot: string;
  /** Empty: it doesn't expire. */
  expiry: string;
  quantity: number;
  amount: number;
}

interface Taken {
  lot: string;
  quantity: number;
}

/** What happened to a product, in the order in which it did. */
type Entry =
  | { delivery: Delivery }
  | { returned: Delivery }
  /** At a count. */
  | { found: Taken & { cost: number } }
  /** For a line of a visit, or thrown away. Below 0 where the visit gave it back. */
  | { taken: Taken; saleId?: string };

interface Value {
  quantity: number;
  /** Of one piece. */
  cost: number;
}

interface SoldGoods extends Value {
  returned: number;
}

/**
 * A storekeeper's own book. How much lies there is counted as it happens. What it cost is worked out from the first entry
 * on: an invoice that was corrected counts as though it had been right from the start.
 */
export class ShelfBook {
  private readonly entries = new Map<string, Entry[]>();
  private readonly shelf = new Map<string, Map<string, { quantity: number; expiry: string }>>();

  deliver(delivery: Delivery): void {
    const { productId, lot, quantity, expiry } = delivery;
    // Filled anew, it is the latest.
    if (this.held(productId, lot) === 0) this.lotsOf(productId).delete(lot);
    this.put(productId, lot, quantity, expiry);
    this.note(delivery.productId, { delivery });
  }

  /** It was the same money for more pieces, or fewer. */
  recount(delivery: Delivery, quantity: number): void {
    this.put(delivery.productId, delivery.lot, quantity - delivery.quantity);
    delivery.quantity = quantity;
  }

  giveBack(delivery: Delivery): void {
    this.put(delivery.productId, delivery.lot, -delivery.quantity);
    this.note(delivery.productId, { returned: delivery });
  }

  /** Nobody paid for them: by then, the lot costs what somebody says. */
  find(productId: string, lot: string, quantity: number, cost: number): void {
    this.put(productId, lot, quantity);
    this.note(productId, { found: { lot, quantity, cost } });
  }

  /** Below 0 where they are back in their lot. */
  takeFrom(productId: string, lot: string, quantity: number): void {
    this.move(productId, { lot, quantity }, undefined);
  }

  /** What expires first goes first, then what came first. */
  take(productId: string, quantity: number, saleId?: string): void {
    const lots = [...this.lotsOf(productId)].sort(([, a], [, b]) =>
      (a.expiry || '9').localeCompare(b.expiry || '9'),
    );
    let missing = quantity;
    for (const [lot, held] of lots) {
      const taken = Math.min(held.quantity, missing);
      if (taken <= 0) continue;
      missing -= taken;
      this.move(productId, { lot, quantity: taken }, saleId);
    }
  }

  /** What a visit took last comes back first. */
  takeBack(productId: string, quantity: number, saleId: string): void {
    const taken = new Map<string, number>();
    for (const entry of this.entriesOf(productId)) {
      if (!('taken' in entry) || entry.saleId !== saleId) continue;
      const held = roundTo((taken.get(entry.taken.lot) ?? 0) + entry.taken.quantity, 4);
      if (held > 0) taken.set(entry.taken.lot, held);
      else taken.delete(entry.taken.lot);
    }
    let left = quantity;
    for (const [lot, held] of [...taken].reverse()) {
      const returned = Math.min(held, left);
      if (returned <= 0) continue;
      left -= returned;
      this.move(productId, { lot, quantity: -returned }, saleId);
    }
  }

  count(productId: string): number {
    return [...this.lotsOf(productId).values()].reduce((sum, { quantity }) => sum + quantity, 0);
  }

  held(productId: string, lot: string): number {
    return this.lotsOf(productId).get(lot)?.quantity ?? 0;
  }

  listLots(productId: string): [lot: string, quantity: number][] {
    return [...this.lotsOf(productId)].map(([lot, { quantity }]) => [lot, quantity]);
  }

  /** What one piece costs in each lot, and what those of each sale did. */
  value(productId: string) {
    const lots = new Map<string, Value>();
    const sales = new Map<string, Map<string, SoldGoods>>();
    const standing = new Set<Delivery>();
    const lotOf = (lot: string) => lots.get(lot) ?? { quantity: 0, cost: 0 };
    for (const entry of this.entriesOf(productId)) {
      if ('delivery' in entry) {
        const { lot, quantity, amount } = entry.delivery;
        standing.add(entry.delivery);
        lots.set(lot, join(lotOf(lot), { quantity, cost: amount / quantity }));
      }
      if ('returned' in entry) {
        const { lot, quantity } = entry.returned;
        standing.delete(entry.returned);
        const others = [...standing].filter((delivery) => delivery.lot === lot);
        const [count, amount] = [
          sum(others.map((each) => each.quantity)),
          sum(others.map((each) => each.amount)),
        ];
        const { quantity: held, cost } = lotOf(lot);
        lots.set(lot, { quantity: held - quantity, cost: count > 0 ? amount / count : cost });
      }
      if ('found' in entry) {
        const { lot, quantity, cost } = entry.found;
        lots.set(lot, { quantity: lotOf(lot).quantity + quantity, cost });
      }
      if ('taken' in entry) {
        const { lot, quantity } = entry.taken;
        const held = lotOf(lot);
        lots.set(lot, { ...held, quantity: held.quantity - quantity });
        if (!entry.saleId) continue;
        const sale = sales.get(entry.saleId) ?? new Map<string, SoldGoods>();
        const before = sale.get(lot) ?? { quantity: 0, cost: 0, returned: 0 };
        // What comes back takes along what all of them had cost.
        const { returned } = before;
        if (quantity < 0) sale.set(lot, { ...before, returned: returned - quantity });
        else sale.set(lot, { ...join(before, { quantity, cost: held.cost }), returned });
        sales.set(entry.saleId, sale);
      }
    }
    return {
      worthOf: (lot: string) => lotOf(lot).quantity * lotOf(lot).cost,
      costOf: (saleId: string) =>
        sum(
          [...(sales.get(saleId)?.values() ?? [])].map(
            ({ quantity, returned, cost }) => (quantity - returned) * cost,
          ),
        ),
    };
  }

  private move(productId: string, taken: Taken, saleId: string | undefined): void {
    this.put(productId, taken.lot, -taken.quantity);
    this.note(productId, { taken, ...(saleId !== undefined && { saleId }) });
  }

  private put(productId: string, lot: string, quantity: number, expiry = ''): void {
    const held = this.lotsOf(productId).get(lot) ?? { quantity: 0, expiry };
    this.lotsOf(productId).set(lot, { ...held, quantity: roundTo(held.quantity + quantity, 4) });
  }

  private note(productId: string, entry: Entry): void {
    this.entries.set(productId, [...this.entriesOf(productId), entry]);
  }

  private entriesOf(productId: string): Entry[] {
    return this.entries.get(productId) ?? [];
  }

  private lotsOf(productId: string) {
    const lots = this.shelf.get(productId) ?? new Map<string, { quantity: number; expiry: string }>();
    this.shelf.set(productId, lots);
    return lots;
  }
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

/** At the average of both. */
function join(held: Value, added: Value): Value {
  const quantity = roundTo(held.quantity + added.quantity, 4);
  const amount = held.quantity * held.cost + added.quantity * added.cost;
  return { quantity, cost: quantity > 0 ? amount / quantity : held.cost };
}
