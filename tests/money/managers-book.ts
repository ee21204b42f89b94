import type { Payment } from '@/finance/model/receivables.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { sumCents, toCents } from '@/lib/money.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';

interface Bill {
  visitIds: readonly string[];
  total: number;
  /** By payments: interest, or below 0 what they let off. */
  change: number;
  /** Of that, what is still asked for as interest. */
  interest: number;
  /** Of owners' shares that nobody is asked for any more. */
  cancelled: number;
}

interface Expense {
  titleId: string;
  owed: number;
  paid: number;
}

/** What a manager who trusts no screen notes down by hand. */
export class ManagersBook {
  readonly expenses: Expense[] = [];
  /** Of the company. What was billed at another one stays. */
  kmRate = 1.9;
  private readonly received: { amount: number; month: string }[] = [];
  private readonly interest = new Map<string, number>();
  /** By visit or batch. */
  private readonly bills = new Map<string, Bill>();

  /**
   * In place of the bills that its visits had before. What those let off nobody asks for again, however often a bill is
   * corrected; of their interest, `interestKept` is what the client was told.
   */
  bill(id: string, total: number, visitIds: readonly string[], interestKept = 0): void {
    let letOff = 0;
    for (const [earlier, bill] of this.bills) {
      if (!bill.visitIds.some((visitId) => visitIds.includes(visitId))) continue;
      letOff += Math.max(0, -bill.change);
      this.bills.delete(earlier);
    }
    this.bills.set(id, {
      visitIds,
      total,
      change: interestKept - Math.min(total, letOff),
      interest: interestKept,
      cancelled: 0,
    });
  }

  change(billId: string, amount: number): void {
    this.find(billId).change += amount;
  }

  /** Of a payment, however its bill was corrected since: the client was told. */
  noteInterest(payment: Payment, billId: string, interest: number): void {
    this.interest.set(keyOf(payment), interest);
    this.find(billId).interest += interest;
  }

  /** Nobody asks for the interest of a payment that was given back. */
  giveBack(payment: Payment, billId: string): void {
    const bill = this.find(billId);
    const interest = Math.min(bill.interest, this.interest.get(keyOf(payment)) ?? 0);
    bill.interest -= interest;
    bill.change -= interest;
  }

  cancelShare(billId: string, amount: number): void {
    this.find(billId).cancelled += amount;
  }

  private find(billId: string): Bill {
    const bill = this.bills.get(billId);
    if (!bill) throw new Error(`Nobody was billed for ${billId}.`);
    return bill;
  }

  /** Below 0 where it was given back. */
  receive(amount: number): void {
    this.received.push({ amount, month: monthOfDate(todayLocalDate()) });
  }

  /** What each visit that was billed alone came to. */
  listVisitTotals(): [visitId: string, total: number][] {
    return [...this.bills].flatMap(([id, { visitIds, total }]) =>
      visitIds.includes(id) ? [[id, total]] : [],
    );
  }

  /** In cents. Some of what came in may be the clients' credit. */
  addUp(creditAmount: number) {
    const bills = [...this.bills.values()];
    const billed = sumCents(bills.flatMap(({ total, change }) => [total, change]));
    const cancelled = sumCents(bills.map((bill) => bill.cancelled));
    const asked = billed - cancelled;
    // What one payment let off and another took on top make one difference on the bill.
    const isMixed = bills.some(
      ({ change, interest }) => interest > 0 && toCents(change) !== toCents(interest),
    );
    const received = sumCents(this.received.map(({ amount }) => amount));
    const today = monthOfDate(todayLocalDate());
    const ofThisMonth = this.received.filter(({ month }) => month === today);
    const paidOut = sumCents(this.expenses.map(({ paid }) => paid));
    const owedToSuppliers = sumCents(this.expenses.map(({ owed }) => owed)) - paidOut;
    return {
      asked,
      cancelled,
      interest: sumCents(bills.map((bill) => bill.interest)),
      isMixed,
      received,
      receivedThisMonth: sumCents(ofThisMonth.map(({ amount }) => amount)),
      open: asked - received + toCents(creditAmount),
      paidOut,
      owedToSuppliers,
    };
  }
}

/** In a batch it gets another name. */
function keyOf({ receivedAt, method, amount }: Payment): string {
  return `${receivedAt} ${method} ${amount}`;
}
