/*
 * Turns short entries into the calls that the screens make, and reads back what the clinic then
 * shows. Visits go in through the workspace form, are closed alone or in a batch, and are then
 * paid, reopened or cancelled by the visit's id, from which the bill is looked up anew each time.
 * Nothing is remembered here but the clinic itself, and an unexpected refusal surfaces through
 * orRefuse. The clock is moved on around what is done, so that actions differ in time.
 */
import { vi } from 'vitest';
import type { BatchCloseFinancialForm } from '@/encounters/domain/model/batch-review.ts';
import { isFinalizedEncounterStatus } from '@/encounters/domain/model/status.ts';
import type { CatalogOption } from '@/encounters/workspace/model/catalog-options.ts';
import { encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import type { FinalizeForm } from '@/encounters/workspace/model/finalize-plan.ts';
import { applyItemForm, buildEncounterItem, createItemForm } from '@/encounters/workspace/model/item-form.ts';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import { enteredIdOf } from '@/finance/model/moved-payments.ts';
import {
  createPaymentForm,
  type OverpaymentAction,
  type PaymentFormState,
  parseAmountInput,
} from '@/finance/model/payment-form.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { localDateOf } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import { orRefuse } from '@/lib/refusal.ts';
import { pickFields } from '@/lib/values.ts';
import { CurrentDebts } from '@/printing/use-cases/current-debts.ts';
import { PrintRecords } from '@/printing/use-cases/print-records.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import { closeBatch, closeVisit } from '../support/closing.ts';
import { aClient, anAnimal, anEncounter, aUserWho } from '../support/records.ts';
import { openTestClinic } from '../support/test-clinic.ts';

/** What is typed into a visit. */
export interface VisitEntry {
  client?: 'ana' | 'bruno';
  /** Else the client's own horse. */
  animal?: string;
  /**
   * By the name of the service, which is also its catalogue id. Both values are text, as typed
   * into the form.
   */
  lines: Readonly<Record<string, readonly [quantity: string, unitPrice: string]>>;
  km?: string;
  discount?: readonly [amount: string, type: 'value' | 'percent'];
}

export interface PaymentEntry extends Partial<PaymentFormState> {
  excess?: OverpaymentAction;
}

/** Of Ana and Bruno. */
export const SHARED_HORSE = 'shared';
/**
 * For saving and closing visits. The reports in read are given their own 2, so the two have to
 * change together.
 */
const KM_RATE = 2;
const PERIOD = { startDate: '2026-01-01', endDate: '2026-12-31' };
/**
 * Holds every code of the catalogue, so a missing one of these is no reason for a refusal.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/** Whoever enters visits and money, through the forms of the screens. */
export class Reception {
  private readonly clinic: ClinicContainer;

  /**
   * Clients and animals have to be stored first, which a constructor can't await; open does it.
   */
  private constructor(clinic: ClinicContainer) {
    this.clinic = clinic;
  }

  static async open(): Promise<Reception> {
    const clinic = await openTestClinic();
    const owners = ['ana', 'bruno'].map((id) => ({ clientId: id, clientName: id, percent: 50 }));
    for (const { clientId, clientName } of owners) {
      await clinic.clients.upsert(aClient({ id: clientId, name: clientName }));
      await clinic.animals.upsert(anAnimal({ id: `horse-${clientId}`, clientId, clientName }));
    }
    // Ana is the client on record, while the shares name both owners with half each.
    await clinic.animals.upsert(anAnimal({ id: SHARED_HORSE, clientId: 'ana', ownerShares: owners }));
    return new Reception(clinic);
  }

  async enter(id: string, entry: VisitEntry): Promise<void> {
    // Stores a bare visit first, so that a new entry takes the same way through the form as a
    // correction. The number equals the id, which is why the bills in read can be named by it.
    await this.clinic.encounters.upsert(anEncounter({ id, encounterNumber: id }));
    await this.correct(id, entry);
  }

  /** Types over whatever differs. */
  async correct(id: string, { client = 'ana', animal = `horse-${client}`, ...entry }: VisitEntry) {
    const { encounterWorkspace, encountersUseCases, encounterItems } = this.clinic;
    // What an entry leaves out is not kept but typed over: without km or discount both go back to
    // 0, and without a client the visit goes to Ana.
    const { lines, km = '0', discount = ['0', 'value'] } = entry;
    // The form as it stood before typing; saving gets it along with the typed one, so it must be
    // read afresh for each correction.
    const opened = encounterToForm(await this.find(id));
    const typed = {
      ...{ ...opened, clientId: client, clientName: client, animalIds: [animal], animalNames: [animal] },
      ...{ kmRidden: km, discountAmount: discount[0], discountType: discount[1] },
    };
    const rights = { ...by, actorRoleCodes: [], hasFreshReauth: false };
    const saving = { encounterId: id, edited: { opened, typed }, kmRate: KM_RATE, vaccinatedBy: null };
    orRefuse(await encounterWorkspace.saveEncounter.execute({ ...rights, ...saving }));
    const { mutateEncounterItem } = encountersUseCases;
    const items = await encounterItems.listByEncounter(id);
    // Lines that the entry no longer names go first. With b and c on the visit and a and b in the
    // entry, c is deleted here, then a is added and b updated below.
    for (const item of items)
      if (!lines[item.catalogItemId]) orRefuse(await mutateEncounterItem.deleteItem({ ...by, item }));
    for (const [name, [quantity, unitPrice]] of Object.entries(lines)) {
      // Looked up among the items read before the deletions, which is harmless to the result: a
      // deleted one has no name in the entry.
      const item = items.find(({ catalogItemId }) => catalogItemId === name);
      const form = { ...createItemForm(service(name)), quantity, unitPrice };
      orRefuse(
        item
          ? await mutateEncounterItem.updateItem({
              ...by,
              next: applyItemForm(item, { quantity, unitPrice }),
            })
          : await mutateEncounterItem.addItem({ item: buildEncounterItem(service(name), form, id) }),
      );
    }
  }

  async close(id: string, typed: Partial<FinalizeForm>): Promise<void> {
    await closeVisit(this.clinic, id, typed, KM_RATE);
    passTime();
  }

  async closeBatch(encounterIds: readonly string[], typed: Partial<BatchCloseFinancialForm>): Promise<void> {
    await closeBatch(this.clinic, encounterIds, typed, KM_RATE);
    passTime();
  }

  /** All visits of a batch come back together. */
  async reopen(encounterId: string): Promise<void> {
    const { status } = await this.find(encounterId);
    if (!isFinalizedEncounterStatus(status)) return;
    // A visit from a batch only goes back to waiting for its batch; takeOutOfBatch is the second
    // step that frees it. One that isn't finalised was left alone above.
    await this.move(encounterId, status === 'batch_finalized' ? 'batch_pending' : 'in_progress');
  }

  async takeOutOfBatch(encounterId: string): Promise<void> {
    if ((await this.find(encounterId)).status === 'batch_pending')
      await this.move(encounterId, 'in_progress');
  }

  /** Gives the payment's name. */
  async pay(id: string, { excess = 'create_credit', ...typed }: PaymentEntry): Promise<string> {
    const { id: chargeId, remaining } = await this.findBill(id);
    // The form starts from what remains to be paid, and whatever the entry types replaces it, so
    // an empty entry leaves the form's own proposals.
    const form = { ...createPaymentForm(remaining), ...typed };
    const amounts = {
      amount: parseAmountInput(form.amount),
      settlementDiscountAmount: parseAmountInput(form.discountAmount),
    };
    const payment = { ...form, ...amounts, chargeId, overpaymentAction: excess, user };
    // Time passes before the payment rather than after it, so it is later than whatever was done
    // just before.
    passTime();
    const { registerChargePayment } = this.clinic.financeiroUseCases;
    // The same name that giveBack hands to isMeant, so a caller can pick out this payment later.
    return enteredIdOf(orRefuse(await registerChargePayment.execute(payment)).payment);
  }

  async useCredit(id: string): Promise<void> {
    const { id: chargeId } = await this.findBill(id);
    orRefuse(await this.clinic.financeiroUseCases.applyClientCredit.execute({ chargeId, user }));
    passTime();
  }

  /** The latest first. */
  async giveBack(id: string, isMeant: (name: string) => boolean = () => true): Promise<void> {
    const { receivables, removeChargePayment } = this.clinic.financeiroUseCases;
    const { id: chargeId } = await this.findBill(id);
    // Listed once, before anything is removed. A bill without details has nothing to give back.
    const payments = listEffectivePayments((await receivables.loadDetail(chargeId))?.payments ?? []);
    for (const payment of payments.toReversed().filter((each) => isMeant(enteredIdOf(each))))
      orRefuse(await removeChargePayment.execute({ chargeId, paymentId: payment.id, user }));
    passTime();
  }

  /** Those of several owners have to go before their visit is billed anew. */
  async cancelBills(id: string): Promise<void> {
    const { cancelCharge } = this.clinic.financeiroUseCases;
    // Goes through all bills, as each owner has one for the same visit and findBill would give
    // only the first. A batch's bill isn't looked up by its batch here.
    for (const { id: chargeId, encounterId } of await this.listBills())
      if (encounterId === id) orRefuse(await cancelCharge.execute({ chargeId, user }));
    passTime();
  }

  /** All that counts: what is owed by when, what came in, what reports and papers say. */
  async read() {
    const { clients, clientCredits, encounters, managementReports, foundation } = this.clinic;
    const bills = await Promise.all((await this.listBills()).map((row) => this.readBill(row)));
    const credits = (await clients.list()).map(async ({ id }) => [
      id,
      sumAvailableClientCredit(await clientCredits.listByClient(id)),
    ]);
    // The same period on two bases: by when the work was done, and by when money moved. The cash
    // book below comes from the second.
    const reports = (['competence', 'cash'] as const).map(async (basis) =>
      buildManagementReport({
        ...(await managementReports.records.read({ ...PERIOD, basis })),
        kmRatePerKm: 2,
      }),
    );
    const [byWork, byCash] = await Promise.all(reports);
    const cash: Record<string, number> = {};
    for (const { dateKey, paymentMethod, signedAmount } of byCash?.cashBook.entries ?? []) {
      const key = `${monthOfDate(dateKey)} ${paymentMethod}`;
      // Money given back counts against what came in by the same method in the same month. With
      // 100 in and 100 back the sum is 0, and the entry is dropped from the result.
      cash[key] = sumMoney([cash[key] ?? 0, signedAmount]);
    }
    const debts = new CurrentDebts(foundation.stores, new PrintRecords(foundation.stores, () => null));
    const papers = (await encounters.list()).map(async (visit) => {
      const bill = (await debts.withCurrentDebt(visit)).financialSnapshot;
      // A visit without a bill still gets a row, with nothing received and its amounts undefined.
      const { amountReceivedNow = 0, amountReceivedLater = 0 } = bill ?? {};
      const received = sumMoney([amountReceivedNow, amountReceivedLater]);
      return [visit.id, visit.clientName, bill?.totalAmount, bill?.openAmount, received];
    });
    // Bills, their payments and the papers are sorted, so two readings can be compared though the
    // records were made in another order.
    return {
      bills: bills.sort((a, b) => a.name.localeCompare(b.name)),
      credits: await Promise.all(credits),
      cash: Object.entries(cash).filter(([, amount]) => amount !== 0),
      reports: [byWork?.summary, byCash?.summary],
      papers: (await Promise.all(papers)).sort(),
    };
  }

  private async readBill(row: ReceivableRow) {
    const detail = await this.clinic.financeiroUseCases.receivables.loadDetail(row.id);
    const payments = listEffectivePayments(detail?.payments ?? []);
    // Sorted, so a batch has one name in whatever order its visits were closed: v2 and v1 of ana
    // give "v1+v2 ana".
    const visits = detail?.batch?.visits.map(({ encounterNumber }) => encounterNumber).sort();
    return {
      name: `${visits?.join('+') ?? row.encounterNumber} ${row.clientName}`,
      ...pickFields(row, ['totalAmount', 'paidAmount', 'remaining', 'status', 'openParts']),
      discount: detail?.charge.discountAmount,
      payments: payments
        .map(({ receivedAt, method, amount }) => `${localDateOf(receivedAt)} ${method} ${amount}`)
        .sort(),
    };
  }

  private async find(id: string) {
    const visit = await this.clinic.encounters.getById(id);
    if (!visit) throw new Error(`Nobody entered ${id}.`);
    return visit;
  }

  private async move(encounterId: string, target: 'in_progress' | 'batch_pending'): Promise<void> {
    const { transitionEncounterStatus } = this.clinic.encountersUseCases;
    orRefuse(await transitionEncounterStatus.execute({ ...by, encounterId, target, reason: 'Correção' }));
    passTime();
  }

  private async listBills(): Promise<ReceivableRow[]> {
    const rows: ReceivableRow[] = [];
    // Collects every page, since a bill may be on a later one than the first.
    for await (const page of this.clinic.financeiroUseCases.receivables.pages()) rows.push(...page);
    return rows;
  }

  private async findBill(id: string): Promise<ReceivableRow> {
    const { batchCloseGroupId } = await this.find(id);
    // The first that fits, so for a visit of several owners it is one owner's bill. Without the
    // test for null, a visit with no batch could match a stranger's bill that has none either.
    const bill = (await this.listBills()).find(
      ({ encounterId, batchCloseId }) =>
        encounterId === id || (batchCloseId !== null && batchCloseId === batchCloseGroupId),
    );
    if (!bill) throw new Error(`Nobody billed ${id}.`);
    return bill;
  }
}

function service(name: string): CatalogOption {
  // Any name makes a service, and its id is that name, by which correct finds the item again. The
  // price of 100 gives way to the typed one.
  return {
    ...{ id: name, catalogItemId: name, type: 'service', code: name, name },
    ...{ salePrice: 100, searchText: name },
  };
}

/** Nobody enters two things in one millisecond. */
function passTime(): void {
  vi.setSystemTime(Date.now() + 1000);
}
