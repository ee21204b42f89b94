/*
 * The book of an accountant who trusts no screen. It knows only what was typed, given and paid, and works out the rest by
 * itself, in whole cents: it must not call what it is there to check.
 */

interface Line {
  /** Thousandths. */
  quantity: number;
  unitPrice: number;
  discount: number;
}

export interface Visit {
  clientId: string;
  lines: Map<string, Line>;
  /** Whole kilometres. */
  km: number;
  /** Of one kilometre; none for the company's. */
  kmRate: number | undefined;
  /** In cents, or in hundredths of a percent. */
  discount: { amount: number; isPercent: boolean };
}

interface Bill {
  clientId: string;
  visitIds: readonly string[];
  cost: number;
  /** By payments. */
  letOff: number;
  receipts: Receipt[];
  isCancelled: boolean;
}

interface Receipt {
  id: string;
  /** Of the entry: what a payment made comes after it. */
  place: number;
  day: string;
  amount: number;
  interest: number;
  /** The credit that it was paid with. */
  taken: readonly { credit: Credit; amount: number }[];
}

interface Credit {
  place: number;
  bill: Bill;
  amount: number;
  used: number;
}

/** Several owners have a bill each for one visit. */
interface BillName {
  clientId: string;
  encounterId?: string | null;
  batchCloseId?: string | null;
}

interface NewBill extends BillName, Pick<Bill, 'visitIds' | 'cost'> {
  /** Else what was paid before becomes credit. */
  isReused?: boolean;
}

export class Ledger {
  readonly visits = new Map<string, Visit>();
  /** Below 0 for what went out. */
  readonly cash: { day: string; amount: number; isOfClient: boolean }[] = [];
  private readonly bills = new Map<string, Bill>();
  private readonly credits: Credit[] = [];
  private entries = 0;

  costOf(visitId: string, companyKmRate: number): number {
    const visit = this.visits.get(visitId);
    if (!visit) throw new Error(`Nobody went to ${visitId}.`);
    const { lines, km, kmRate = companyKmRate, discount } = visit;
    const goods = sum(
      [...lines.values()].map((line) => Math.max(0, line.quantity * line.unitPrice - line.discount * 1000)),
    );
    const off = discount.isPercent ? Math.round((goods * discount.amount) / 1e7) : discount.amount;
    return Math.max(0, Math.round(goods / 1000) - off) + km * kmRate;
  }

  /** In place of the bills that the visits had before: the client has paid for them, and was let off, once and for all. */
  bill({ visitIds, cost, isReused = true, ...name }: NewBill): void {
    const { clientId } = name;
    const bill: Bill = { clientId, visitIds, cost, letOff: 0, receipts: [], isCancelled: false };
    for (const [earlier, before] of this.bills) {
      if (before.clientId !== clientId || !before.visitIds.some((id) => visitIds.includes(id))) continue;
      bill.letOff += before.letOff;
      bill.receipts.push(...before.receipts);
      for (const credit of this.credits) if (credit.bill === before) credit.bill = bill;
      this.bills.delete(earlier);
    }
    bill.letOff = Math.min(cost, bill.letOff);
    this.bills.set(keyOf(name), bill);
    if (!isReused) {
      bill.receipts = bill.receipts.map((receipt) => ({ ...receipt, interest: 0 }));
      this.give(bill, this.paidOn(bill));
      return;
    }
    const excess = this.paidOn(bill) - askedOf(bill);
    if (excess > 0) this.give(bill, excess);
    else this.withdraw(this.creditsOf(bill), -excess);
  }

  /** Gives what exceeded the bill: the client's credit, or interest. */
  receive(
    name: BillName,
    paid: Pick<Receipt, 'id' | 'amount'> & { day: string; letOff?: number; isInterest?: boolean },
  ): number {
    const { id, amount, day, letOff = 0, isInterest = false } = paid;
    const bill = this.find(name);
    bill.letOff += letOff;
    const excess = Math.max(0, amount - this.owedOn(bill));
    const interest = isInterest ? excess : 0;
    bill.receipts.push({ id, day, place: this.next(), amount, interest, taken: [] });
    if (!isInterest) this.give(bill, excess);
    this.cash.push({ day, amount, isOfClient: true });
    return excess;
  }

  /** As much as there is, or is owed; the oldest first. */
  payWithCredit(name: BillName, id: string): number {
    const bill = this.find(name);
    let left = this.owedOn(bill);
    const taken: { credit: Credit; amount: number }[] = [];
    for (const credit of this.credits) {
      const amount = credit.bill.clientId === bill.clientId ? Math.min(left, credit.amount - credit.used) : 0;
      if (amount <= 0) continue;
      left -= amount;
      credit.used += amount;
      taken.push({ credit, amount });
    }
    const amount = sum(taken.map((each) => each.amount));
    if (amount > 0) bill.receipts.push({ id, place: this.next(), day: '', amount, interest: 0, taken });
    return amount;
  }

  /** What was paid with credit from each other goes back together. */
  giveBack(receiptIds: readonly string[], today: string): void {
    const bills = receiptIds.map((id) => {
      const bill = [...this.bills.values()].find(({ receipts }) => receipts.some((each) => each.id === id));
      const receipt = bill?.receipts.find((each) => each.id === id);
      if (!bill || !receipt) throw new Error(`Nobody ever paid by ${id}.`);
      bill.receipts = bill.receipts.filter((each) => each !== receipt);
      for (const { credit, amount } of receipt.taken) credit.used -= amount;
      if (receipt.taken.length > 0) return bill;
      // A cheque for a later day goes back on that day.
      const day = receipt.day > today ? receipt.day : today;
      this.cash.push({ day, amount: -receipt.amount, isOfClient: true });
      // What others paid stays on the bill; credit is only what exceeds that.
      const since = this.creditsOf(bill).filter(({ place }) => place > receipt.place);
      const excess = Math.max(0, receivedOn(bill) - askedOf(bill));
      this.withdraw(since, sum(this.creditsOf(bill).map(({ amount }) => amount)) - excess);
      return bill;
    });
    for (const bill of bills) this.withdraw(this.creditsOf(bill), -this.paidOn(bill));
  }

  cancel(name: BillName): void {
    this.find(name).isCancelled = true;
  }

  listPayers(visitId: string): string[] {
    const bills = [...this.bills.values()].filter(({ visitIds }) => visitIds.includes(visitId));
    return bills.map(({ clientId }) => clientId);
  }

  /** What a visit that was billed alone to one client came to. */
  billedFor(visitId: string): number | undefined {
    const bills = [...this.bills].filter(([, { visitIds }]) => visitIds.includes(visitId));
    return bills.length === 1 && bills[0]?.[0].startsWith(`${visitId}/`) ? bills[0][1].cost : undefined;
  }

  accountOf(clientId: string) {
    const bills = [...this.bills.values()].filter((bill) => bill.clientId === clientId);
    const credits = this.credits.filter(({ bill }) => bill.clientId === clientId);
    return {
      owed: sum(bills.map((bill) => this.owedOn(bill))),
      credit: sum(credits.map(({ amount, used }) => amount - used)),
    };
  }

  addUp() {
    const bills = [...this.bills.values()];
    const cancelled = bills.filter(({ isCancelled }) => isCancelled);
    return {
      asked: sum(bills.map(askedOf)),
      owed: sum(bills.map((bill) => this.owedOn(bill))),
      cancelled: sum(cancelled.map(({ cost, letOff }) => cost - letOff)),
      // Once an older payment was given back, less may be left than the interest of a later one.
      interest: sum(bills.map((bill) => Math.min(interestOf(bill), askedOf(bill) - this.owedOn(bill)))),
      // Interest makes good what a payment of the same bill let off.
      revenue: sum(
        bills.map((bill) =>
          bill.isCancelled ? bill.cost - bill.letOff : Math.min(bill.cost, askedOf(bill)),
        ),
      ),
      paidForNothing: sum(
        bills
          .filter(({ cost }) => cost === 0)
          .flatMap(({ receipts }) => receipts.map(({ amount, taken }) => (taken.length > 0 ? 0 : amount))),
      ),
    };
  }

  private give(bill: Bill, amount: number): void {
    if (amount > 0) this.credits.push({ place: this.next(), bill, amount, used: 0 });
  }

  /** As far as the client hasn't used it. */
  private withdraw(credits: readonly Credit[], amount: number): void {
    let left = amount;
    for (const credit of credits) {
      const taken = Math.max(0, Math.min(left, credit.amount - credit.used));
      left -= taken;
      credit.amount -= taken;
    }
  }

  private creditsOf(bill: Bill): Credit[] {
    return this.credits.filter((credit) => credit.bill === bill);
  }

  private paidOn(bill: Bill): number {
    return receivedOn(bill) - sum(this.creditsOf(bill).map(({ amount }) => amount));
  }

  private owedOn(bill: Bill): number {
    return Math.max(0, askedOf(bill) - this.paidOn(bill));
  }

  private find(name: BillName): Bill {
    const bill = this.bills.get(keyOf(name));
    if (!bill) throw new Error(`Nobody was billed for ${keyOf(name)}.`);
    return bill;
  }

  private next(): number {
    this.entries += 1;
    return this.entries;
  }
}

function keyOf({ batchCloseId, encounterId, clientId }: BillName): string {
  return `${batchCloseId ?? encounterId}/${clientId}`;
}

function askedOf({ cost, letOff, receipts, isCancelled }: Bill): number {
  return cost === 0 || isCancelled ? 0 : cost - letOff + interestOf({ receipts });
}

function interestOf({ receipts }: Pick<Bill, 'receipts'>): number {
  return sum(receipts.map(({ interest }) => interest));
}

function receivedOn({ receipts }: Bill): number {
  return sum(receipts.map(({ amount }) => amount));
}

function sum(amounts: readonly number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0);
}
