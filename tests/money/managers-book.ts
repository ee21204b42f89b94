import { sumCents, toCents } from '@/lib/money.ts';

interface Bill {
  visitIds: readonly string[];
  total: number;
  /** With payments: nobody asks for it again, however often the bill is corrected. */
  letOff: number;
}

interface Expense {
  titleId: string;
  owed: number;
  paid: number;
}

/** What a manager who trusts no screen notes down by hand. */
export class ManagersBook {
  readonly expenses: Expense[] = [];
  private readonly received: number[] = [];
  /** By visit or batch. */
  private readonly bills = new Map<string, Bill>();

  /** In place of the bills that its visits had before. */
  bill(id: string, total: number, visitIds: readonly string[]): void {
    let letOff = 0;
    for (const [earlier, bill] of this.bills) {
      if (!bill.visitIds.some((visitId) => visitIds.includes(visitId))) continue;
      letOff += bill.letOff;
      this.bills.delete(earlier);
    }
    this.bills.set(id, { visitIds, total, letOff });
  }

  letOff(billId: string, amount: number): void {
    const bill = this.bills.get(billId);
    if (!bill) throw new Error(`Nobody was billed for ${billId}.`);
    bill.letOff += amount;
  }

  /** Below 0 where it was given back. */
  receive(amount: number): void {
    this.received.push(amount);
  }

  /** In cents. Some of what came in may be the clients' credit. */
  addUp(creditAmount: number) {
    const asked = sumCents([...this.bills.values()].map(({ total, letOff }) => Math.max(0, total - letOff)));
    const received = sumCents(this.received);
    const paidOut = sumCents(this.expenses.map(({ paid }) => paid));
    const owedToSuppliers = sumCents(this.expenses.map(({ owed }) => owed)) - paidOut;
    return { asked, received, open: asked - received + toCents(creditAmount), paidOut, owedToSuppliers };
  }
}
