/*
 * Plays a clinic's month as a series of random events, typed into the form models and sent through
 * the use cases, and keeps a ledger in cents beside it. begin has to run first, since it saves the
 * clients and animals that the visits refer to. After that, step picks an event by its share, and
 * the event enters in the ledger what the program accepted. compare sets the program's figures
 * against the ledger at once and shows the story so far if they differ. closeEverything and
 * giveEverythingBack wind the month up.
 */
import { expect } from 'vitest';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { computeBillableTotal } from '@/encounters/domain/model/batch-amounts.ts';
import {
  buildBatchInstallmentPlan,
  changeBatchCloseForm,
  computeBatchCloseReview,
  createBatchCloseForm,
  toBatchTerms,
} from '@/encounters/domain/model/batch-review.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import type { CatalogOption } from '@/encounters/workspace/model/catalog-options.ts';
import { encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import {
  buildFinalizePlan,
  changeFinalizeForm,
  createFinalizeForm,
  splitIntoLines,
} from '@/encounters/workspace/model/finalize-plan.ts';
import {
  applyItemForm,
  buildEncounterItem,
  createItemForm,
  validateItemForm,
} from '@/encounters/workspace/model/item-form.ts';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { hasReceivedMoney } from '@/finance/model/charge-balance.ts';
import { enteredIdOf } from '@/finance/model/moved-payments.ts';
import { parsePayableAmount } from '@/finance/model/payable-settlement.ts';
import { createPaymentForm, parseAmountInput, validatePaymentForm } from '@/finance/model/payment-form.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { addDays, localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import {
  aCharge,
  aClient,
  anAnimal,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aUserWho,
} from '../support/records.ts';
import { Ledger } from './ledger.ts';

/**
 * The percentages add up to 100. The first owner is also the client under whom the shared horse
 * and its visits are kept.
 */
const OWNERS = [
  { clientId: 'ana', clientName: 'Ana', percent: 50 },
  { clientId: 'bruno', clientName: 'Bruno', percent: 33.33 },
  { clientId: 'carla', clientName: 'Carla', percent: 16.67 },
] as const;
const SHARED = 'shared';

/** As people type them, with what they mean in cents. The same few: clients pay twice what they paid before. */
const AMOUNTS = [
  ['100', 100_00],
  ['100', 100_00],
  ['50,00', 50_00],
  ['150', 150_00],
  ['80.5', 80_50],
  ['33,34', 33_34],
  ['R$ 200', 200_00],
  ['1.250,00', 1_250_00],
  ['1.500', 1_500_00],
] as const;
/** In cents, or in hundredths of a percent. None of them makes half a cent, of which there are two opinions. */
const DISCOUNTS = [
  ['0', 'value', 0],
  ['7,50', 'value', 7_50],
  ['20', 'percent', 20_00],
] as const;
/** In thousandths. */
const QUANTITIES = [
  ['1', 1000],
  ['2', 2000],
  ['0,5', 500],
  ['2.5', 2500],
] as const;

const CONSULTATION: CatalogOption = {
  ...{ id: 'consultation', catalogItemId: 'consultation', type: 'service' },
  ...{ code: 'SRV-001', name: 'Consulta', salePrice: 100, searchText: 'consulta' },
};

/**
 * Holds every permission of the catalog.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/** Whatever makes a clinic's money hard to follow, typed and chosen as in its forms. */
export class ClinicMonth {
  readonly told: string[] = [];
  readonly ledger = new Ledger();
  /** Of the company, in reais. What was billed at another one stays. */
  kmRate = 1.9;
  /** In cents, by the title's id. */
  readonly expenses = new Map<string, { owed: number; paid: number }>();
  private readonly clinic: ClinicContainer;
  private readonly random: SeededRandom;
  /**
   * Caps the visits, old bills included. Below the number of owners it also keeps every visit with
   * the first of them.
   */
  private readonly mostVisits: number;

  constructor(clinic: ClinicContainer, random: SeededRandom, mostVisits = Number.POSITIVE_INFINITY) {
    this.clinic = clinic;
    this.random = random;
    this.mostVisits = mostVisits;
  }

  async begin(): Promise<void> {
    await this.clinic.notaFiscalUseCases.saveFiscalConfig.execute({});
    await this.clinic.clients.saveMany(
      OWNERS.map(({ clientId: id, clientName: name }) => aClient({ id, name })),
    );
    for (const { clientId, clientName } of OWNERS)
      await this.clinic.animals.upsert(anAnimal({ id: `horse-${clientId}`, clientId, clientName }));
    const [{ clientId, clientName }] = OWNERS;
    await this.clinic.animals.upsert(
      anAnimal({ id: SHARED, clientId, clientName, ownerShares: [...OWNERS] }),
    );
  }

  /**
   * The shares add up to 56, so a payment has 8 chances in 56, one in seven. When events are
   * chosen for visits only, those whose name ends in "expense" drop out, so the names are more
   * than labels.
   */
  private readonly events = [
    { share: 6, name: 'visit', happen: () => this.visit() },
    { share: 1, name: 'fuel costs more', happen: async () => (this.kmRate += 0.5) },
    { share: 1, name: 'old bill', happen: () => this.findOldBill() },
    { share: 6, name: 'close', happen: async () => this.close(this.anyOf(await this.list('in_progress'))) },
    { share: 4, name: 'send to batch', happen: () => this.sendToBatch() },
    { share: 2, name: 'take out of batch', happen: () => this.takeOutOfBatch() },
    { share: 4, name: 'close batch', happen: () => this.closeBatch(this.random.pick(OWNERS).clientId) },
    { share: 4, name: 'correct', happen: () => this.correct() },
    { share: 1, name: 'give up', happen: () => this.giveUp() },
    { share: 8, name: 'pay', happen: () => this.pay() },
    { share: 1, name: 'cancel share', happen: () => this.cancelShare() },
    { share: 3, name: 'use credit', happen: () => this.useCredit() },
    { share: 3, name: 'give back', happen: () => this.giveBack() },
    { share: 2, name: 'settle what is due', happen: () => this.settleWhatIsDue() },
    { share: 2, name: 'invoice', happen: () => this.draftInvoice() },
    { share: 3, name: 'send invoice', happen: () => this.sendInvoice() },
    { share: 1, name: 'cancel invoice', happen: () => this.cancelInvoice() },
    { share: 2, name: 'expense', happen: () => this.spend() },
    { share: 2, name: 'pay expense', happen: () => this.payExpense() },
  ] as const;

  /** Any of the events, or one that concerns the visits. */
  async step({ ofVisits = false } = {}): Promise<void> {
    // Drops "expense" and "pay expense". Any new event with that ending would be left out as well.
    const events = this.events.filter(({ name }) => !ofVisits || !name.endsWith('expense'));
    const { name, happen } = this.random.pickByShare(events);
    await this.tell(name, happen);
  }

  /** A reopened visit is on no list until it is billed again. */
  async closeEverything(): Promise<void> {
    // The visits come before the batches because close puts a visit that can't be closed by itself
    // into the queue. The other way round, such a visit would be left waiting.
    for (const visit of await this.list('in_progress')) await this.tell('close', () => this.close(visit));
    for (const { clientId } of OWNERS) await this.tell('close batch', () => this.closeBatch(clientId));
  }

  /** Whose bills are all as they were last agreed on. */
  async listSettledClients(): Promise<string[]> {
    const open = await this.list('in_progress', 'batch_pending');
    // One open visit holds back all who pay for it, so a shared horse's visit can keep several
    // clients off the list.
    const waiting = new Set(open.flatMap(({ id }) => this.ledger.listPayers(id)));
    return OWNERS.map(({ clientId }) => clientId).filter((id) => !waiting.has(id));
  }

  /** Whatever holds money, Finance can give it back. Tells what is left. */
  async giveEverythingBack(): Promise<string[]> {
    const { payments, financeiroUseCases } = this.clinic;
    // Credit that was used has to come back before the payment that made it.
    for (let isGoingOn = true; isGoingOn; ) {
      // Goes round again as long as at least one payment could be removed, since that may have
      // freed another. A round without any success ends it.
      isGoingOn = false;
      const standing = listEffectivePayments(await payments.list());
      // Newest first, so that what was made from an earlier payment tends to be undone before it.
      const latestFirst = standing.toSorted((a, b) => compareCodeUnits(b.createdAt, a.createdAt));
      for (const { id: paymentId, chargeId } of latestFirst) {
        const answer = await financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
        isGoingOn ||= answer.success;
      }
    }
    // Superseded charges are passed over; only the others are asked whether they still hold money.
    const charges = (await this.clinic.charges.list()).filter(({ supersededAt }) => !supersededAt);
    const held = await financeiroUseCases.receivables.readRecords(charges);
    return [
      ...held.filter(hasReceivedMoney).map(({ charge }) => `${charge.id} keeps its money`),
      ...(await this.clinic.clientCredits.list())
        .filter(({ availableAmount }) => availableAmount > 0)
        .map(({ id }) => `${id} stays`),
    ];
  }

  private async tell(name: string, happen: () => Promise<unknown>): Promise<void> {
    // The event is awaited before its line is added. When a comparison fails inside it, the story
    // therefore ends with the event before, and the failing one is known by what was compared.
    this.told.push(`${todayLocalDate()} ${name}: ${JSON.stringify(await happen())}`);
  }

  private compare(what: string, shown: number, cents: number): void {
    // The first figure is in reais, as the program shows it, and the second in cents: 12.5 must
    // meet 1250.
    expect(toCents(shown), `${what}, after\n${this.told.join('\n')}`).toBe(cents);
  }

  /**
   * Gives undefined for an empty list, which the events answer with "nothing" instead of failing.
   */
  private anyOf<Option>(options: readonly Option[]): Option | undefined {
    return options.length > 0 ? this.random.pick(options) : undefined;
  }

  private async list(...statuses: EncounterStatus[]): Promise<Encounter[]> {
    const visits = await Promise.all(statuses.map((status) => this.clinic.encounters.listByStatus(status)));
    return visits.flat().filter(isRootEncounter);
  }

  private newVisit(): string | undefined {
    // Numbers follow the size of the ledger. Every visit made must therefore be entered there
    // before the next one is asked for, or its id would be given out twice.
    const { size } = this.ledger.visits;
    return size < this.mostVisits ? `visit-${size + 1}` : undefined;
  }

  private async visit() {
    const { random, clinic, kmRate } = this;
    const id = this.newVisit();
    if (!id) return 'nothing';
    // With fewer visits allowed than there are owners, all go to the first owner and none is
    // shared.
    const isOfOne = this.mostVisits < OWNERS.length;
    const isShared = !isOfOne && random.chance(0.2);
    const { clientId, clientName } = isShared || isOfOne ? OWNERS[0] : random.pick(OWNERS);
    const animalIds = isShared ? [SHARED] : [`horse-${clientId}`, ...(random.chance(0.2) ? ['foal'] : [])];
    const encounterDate = todayLocalDate();
    const visit = anEncounter({ id, clientId, clientName, animalIds, animalNames: animalIds, encounterDate });
    await clinic.encounters.upsert(visit);
    const [kmRidden, km] = random.pick([
      ['0', 0],
      ['12', 12],
      ['37', 37],
    ] as const);
    const [discountAmount, discountType, amount] = random.pick(DISCOUNTS);
    const opened = encounterToForm(visit);
    // Only these three fields differ from the form as it was opened, and both versions are sent,
    // so that saving can tell what was edited.
    const typed = { ...opened, kmRidden, discountAmount, discountType };
    // Until it is saved in its editor, a visit has no rate of its own.
    const isSaved = km > 0 || amount > 0;
    // A visit with neither kilometres nor a discount is left unsaved on purpose, to keep the case
    // of a visit without its own rate.
    if (isSaved) {
      const edited = { opened, typed };
      const saving = {
        ...by,
        encounterId: id,
        edited,
        kmRate,
        vaccinatedBy: null,
        actorRoleCodes: [],
        hasFreshReauth: false,
      };
      expect(await clinic.encounterWorkspace.saveEncounter.execute(saving)).toMatchObject({ success: true });
    }
    // Has to be entered before the lines: addLine looks the visit up and would silently skip the
    // ledger if it weren't there. An undefined rate leaves costOf with the rate that is passed to
    // it at the time.
    this.ledger.visits.set(id, {
      ...{ clientId, km, lines: new Map() },
      kmRate: isSaved ? toCents(kmRate) : undefined,
      discount: { amount, isPercent: discountType === 'percent' },
    });
    const lines = [];
    for (let line = random.between(1, 3); line > 0; line -= 1) lines.push(await this.addLine(id));
    return [id, clientId, animalIds, kmRidden, discountAmount, discountType, lines];
  }

  /** As earlier versions left them: without their amounts or installments, or with the net amount of before a correction. */
  private async findOldBill() {
    const id = this.newVisit();
    if (!id) return 'nothing';
    const chargeId = `old-${id}`;
    const [{ clientId, clientName }] = OWNERS;
    const of = { clientId, clientName };
    const [, cost] = this.random.pick(AMOUNTS);
    const total = fromCents(cost);
    // Takes both amounts out, so that bare really lacks the fields instead of holding them empty.
    const { grossAmount, netAmount, ...bare } = aCharge({
      ...of,
      id: chargeId,
      encounterId: id,
      total,
      idempotencyKey: '',
    });
    const kind = this.random.pick(['bare', 'without installments', 'billed anew'] as const);
    const isBilledAnew = kind === 'billed anew';
    // The net amount is made 30 too high: a bill of 100 says 130. The ledger still expects 100, so
    // whoever trusts that field shows up as a difference.
    const anew = { grossAmount, netAmount: 30 + total, idempotencyKey: `finalize:${id}` };
    await this.clinic.charges.upsert({ ...bare, ...(isBilledAnew && anew) });
    if (kind !== 'without installments')
      await this.clinic.installments.upsert(anInstallment({ ...of, chargeId, amount: total }));
    const snapshot = createEncounterFinancialSnapshot(clientId, clientName, 'encounter_finalize');
    // Only the bill made anew has its total in the visit's snapshot; the other two kinds carry 0
    // there.
    const financialSnapshot = { ...snapshot, chargeId, totalAmount: isBilledAnew ? total : 0 };
    const encounterDate = todayLocalDate();
    await this.clinic.encounters.upsert(
      anEncounter({ ...of, id, encounterDate, status: 'completed', financialSnapshot }),
    );
    const line = anEncounterItem({ encounterId: id, unitPrice: total, totalPrice: total });
    await this.clinic.encounterItems.upsert(line);
    // One unit is 1000 thousandths, at a price in cents and without discount, so that a later
    // correction finds a line it can change.
    const lines = new Map([[line.id, { quantity: 1000, unitPrice: cost, discount: 0 }]]);
    this.ledger.visits.set(id, {
      ...{ clientId, lines, km: 0, kmRate: undefined },
      discount: { amount: 0, isPercent: false },
    });
    // Whichever kind it is, the client owes the same cost. The three kinds differ only in how the
    // records tell it.
    this.ledger.bill({ encounterId: id, clientId, visitIds: [id], cost });
    return [id, kind, total];
  }

  private async addLine(encounterId: string) {
    const [price, unitPrice] = this.random.pick(AMOUNTS);
    const [amount, quantity] = this.random.pick(QUANTITIES);
    const [discountAmount, discount] = this.random.pick([
      ['0', 0],
      ['', 0],
      ['5', 5_00],
    ] as const);
    // The form gets the strings as typed while the ledger gets their meaning in numbers, so a
    // misread comma shows up in the totals. Half a unit at "33,34", for instance, has to come to
    // 16.67.
    const form = { ...createItemForm(CONSULTATION), quantity: amount, unitPrice: price, discountAmount };
    expect(validateItemForm(form)).toEqual({});
    const item = buildEncounterItem(CONSULTATION, form, encounterId);
    const { mutateEncounterItem } = this.clinic.encountersUseCases;
    expect(await mutateEncounterItem.addItem({ item })).toMatchObject({ success: true });
    // Kept under the id that the program gave the item, by which correct finds the line again.
    this.ledger.visits.get(encounterId)?.lines.set(item.id, { quantity, unitPrice, discount });
    return [amount, price, discountAmount].join(' ');
  }

  private async close(visit: Encounter | undefined) {
    if (!visit) return 'nothing';
    const { random, clinic, kmRate } = this;
    // Where something stands in the way of closing the visit by itself, it is sent to the batch,
    // and this event ends there.
    if (await clinic.encountersUseCases.loadAlreadyPaid.findObstacle(visit.id)) return this.queue(visit);
    const items = await clinic.encounterItems.listByEncounter(visit.id);
    const { total } = computeVisitTotals(visit, items, kmRate);
    // Worked out from what was typed, not from the stored items. The current rate is handed over
    // for visits that have none of their own.
    const cost = this.ledger.costOf(visit.id, toCents(kmRate));
    this.compare('closing dialog', total, cost);
    // What was agreed before only fills in the form; the rest belongs to the figures that the user
    // reviews and confirms.
    const { agreed, ...before } = await clinic.encountersUseCases.loadAlreadyPaid.execute(visit.id, total);
    const reviewed = { total, ...before };
    const dueAt = addDays(todayLocalDate(), random.between(-3, 20));
    // What is received is booked on that day: one of last month would change its book, as somebody asked for.
    const isOfLastMonth = monthOfDate(dueAt) < monthOfDate(todayLocalDate());
    const proposed = createFinalizeForm(agreed);
    // Each entry is one change to the form, made in this order on the result of the one before. An
    // empty object stands for a field that was left alone.
    const typed = [
      { method: random.pick(['pix', 'credit_card']) },
      random.pick([{}, { billingType: 'installment', installmentsCount: random.between(2, 3) }] as const),
      random.pick([{}, { receivesNow: true }, { paymentType: 'cash_sale' }] as const),
      random.pick([{}, { receivedPart: fromCents(random.pick(AMOUNTS)[1]) }]),
      { firstDueAt: isOfLastMonth ? todayLocalDate() : dueAt },
    ];
    // Some leave all as it is proposed.
    const form = (random.chance(0.3) ? [] : typed).reduce(changeFinalizeForm, proposed);
    // The ticks come after the split, because they are set on the finished lines and not in the
    // form.
    const lines = this.tickSome(splitIntoLines(form, reviewed));
    const plan = buildFinalizePlan(form, reviewed, lines, new Date().toISOString());
    const terms = { encounterId: visit.id, reviewed, plan, form, kmRate };
    // Must be read before closing. receive takes whatever isn't in this list for new money.
    const known = await this.listEntered();
    const answer = await clinic.encounterWorkspace.finalizeVisit.execute({ ...by, ...terms });
    if (answer.success) {
      // The bills are entered before the money, since the receipts are set against them.
      for (const [clientId, share] of await this.readShares(visit.id, cost))
        this.ledger.bill({ encounterId: visit.id, clientId, visitIds: [visit.id], cost: share });
      await this.receive(known, plan.receivedNow);
    }
    return [visit.id, reviewed, plan.receivedNow, answer.success || answer.message];
  }

  /** Of several owners each is told a share: to the cent for each installment. */
  private async readShares(visitId: string, cost: number): Promise<[clientId: string, share: number][]> {
    const bills = (await this.clinic.charges.listByEncounter(visitId)).filter(isInForce);
    // Without a split, the whole cost falls to the visit's own client.
    if (!bills.some(({ ownerSplitGroupId }) => ownerSplitGroupId))
      return [[this.ledger.visits.get(visitId)?.clientId ?? '', cost]];
    // Together the shares must give the exact cost; only the single share has some room, below.
    this.compare('shares', sumMoney(bills.map(({ totalAmount }) => totalAmount)), cost);
    return bills.map(({ clientId, totalAmount }) => {
      const percent = OWNERS.find((owner) => owner.clientId === clientId)?.percent ?? 0;
      // Cents times percent, divided by 10000, gives reais: 10000 cents at 33.33 percent are
      // 33.33. The margin of under six cents allows for rounding in each installment.
      expect(Math.abs(totalAmount - (cost * percent) / 1e4), `${clientId}'s share`).toBeLessThan(0.06);
      return [clientId, toCents(totalAmount)];
    });
  }

  /** Money changes hands once, however often it moves to another bill. */
  private async listEntered(): Promise<Map<string, Payment>> {
    const payments = await this.clinic.payments.list();
    // Records with the same entered id fall together into one entry, so a payment that was carried
    // over to another bill doesn't look like a new one.
    return new Map(payments.map((payment) => [enteredIdOf(payment), payment]));
  }

  /** What a closing books, or the calendar: no more than was promised, or is owed. */
  private async receive(known: ReadonlyMap<string, Payment>, promised: number) {
    const received = [...(await this.listEntered())].filter(([id]) => !known.has(id));
    // The new payments together must equal what the program said it would receive, neither more
    // nor less.
    this.compare('promised', promised, sumCents(received.map(([, { amount }]) => amount)));
    for (const [id, { chargeId, amount, receivedAt }] of received) {
      const charge = await this.clinic.charges.getById(chargeId);
      if (!charge) throw new Error(`${id} pays nothing.`);
      const receipt = { id, amount: toCents(amount), day: localDateOf(receivedAt) };
      // The ledger answers with what exceeds the bill. Here nobody typed an amount, so it has to
      // be 0, whereas pay allows an excess.
      this.compare('paid too much', 0, this.ledger.receive(charge, receipt));
    }
  }

  private async settleWhatIsDue() {
    // Read beforehand, so that only what this run settles is compared with the total it reports.
    const known = await this.listEntered();
    const { processAutoSettlements } = this.clinic.financeiroUseCases;
    const { totalAmountSettled } = await processAutoSettlements.execute();
    await this.receive(known, totalAmountSettled);
    return totalAmountSettled;
  }

  /** "Somente esta parcela": whichever it is, it was paid. */
  private tickSome<Line extends object>(lines: readonly Line[]): Line[] {
    // Only adds the tick. Amounts and dates stay as they are, and lines that aren't chosen keep
    // the setting they had.
    return lines.map((line) => (this.random.chance(0.15) ? { ...line, autoSettle: true } : line));
  }

  private async sendToBatch() {
    const visit = this.anyOf(await this.list('in_progress'));
    return visit ? this.queue(visit) : 'nothing';
  }

  private async queue({ id: encounterId }: Encounter) {
    const answer = await this.clinic.encountersUseCases.sendEncounterToBatch.execute({ ...by, encounterId });
    return [encounterId, answer.success];
  }

  private async takeOutOfBatch() {
    const visit = this.anyOf(await this.list('batch_pending'));
    if (!visit) return 'nothing';
    const move = { ...by, encounterId: visit.id, target: 'in_progress', reason: 'Correção' } as const;
    const answer = await this.clinic.encountersUseCases.transitionEncounterStatus.execute(move);
    return [visit.id, answer.success || answer.message];
  }

  private async closeBatch(clientId: string) {
    const { random, kmRate } = this;
    // A batch is closed for one client, so visits of others stay in the queue.
    const waiting = (await this.list('batch_pending')).filter((visit) => visit.clientId === clientId);
    if (waiting.length === 0) return 'nothing';
    const encounterIds = waiting.map(({ id }) => id);
    const items = await this.clinic.encounterItems.listByEncounters(encounterIds);
    // The program's own total, from which the form is filled. The ledger's sum just below is
    // reckoned independently of it.
    const total = sumMoney(
      waiting.map((visit) => computeBillableTotal(visit, items.get(visit.id) ?? [], kmRate)),
    );
    const gross = encounterIds.reduce((sum, id) => sum + this.ledger.costOf(id, toCents(kmRate)), 0);
    // None of them leaves nothing to bill.
    const [discountMode, discountValue, off] = random.pick([
      ['amount', 0, 0],
      ['amount', 3, 3_00],
      ['percent', 20, Math.round(gross / 5)],
    ] as const);
    // 20 percent is a fifth of the gross, rounded to the cent: of 33334 cents it takes 6667 and
    // leaves 26667 to bill.
    const cost = gross - off;
    // As in close, the changes are made one after the other, and the last is one of four ways to
    // pay, the first of which leaves the form alone.
    const form = [
      { overpaymentAction: 'create_credit', reuseReopenedPayments: random.chance(0.8) } as const,
      { discountMode, discountValue, discountReason: 'Mensalista' },
      { billingType: 'installment', installmentsCount: random.between(1, 3) } as const,
      random.pick([
        {},
        { paymentType: 'cash_sale' },
        { settlementMode: 'auto' },
        { collectionMode: 'receive_now', receivedPart: 30 },
      ] as const),
    ].reduce(changeBatchCloseForm, createBatchCloseForm());
    const installments = this.tickSome(buildBatchInstallmentPlan(total, form));
    const { batchClose, loadAlreadyPaid } = this.clinic.encountersUseCases;
    // Has to be asked before the batch is closed, since the review shows what these visits had
    // already paid until then.
    const paidBefore = await loadAlreadyPaid.ofBatch(encounterIds);
    const review = computeBatchCloseReview(total, form, installments, paidBefore);
    // Compared even if the closing is refused afterwards, because the user has seen the figure by
    // then.
    this.compare('review of a batch', review.netAmount, cost);
    const terms = toBatchTerms(form, installments, review);
    const known = await this.listEntered();
    const answer = await batchClose.execute({ ...by, ...terms, encounterIds, kmRate });
    if (answer.success) {
      const { batchCloseId } = answer;
      const isReused = form.reuseReopenedPayments;
      // The ledger is told whether earlier payments were to be reused, as that changes what the
      // client still owes.
      this.ledger.bill({ batchCloseId, clientId, visitIds: encounterIds, cost, isReused });
      await this.receive(known, review.receivedNowAmount);
    }
    return [
      encounterIds,
      cost,
      form.reuseReopenedPayments,
      review.receivedNowAmount,
      answer.success || answer.message,
    ];
  }

  /** What several owners were billed for has to be taken back in Finance first. */
  private async correct() {
    const closed = await this.list('completed', 'batch_finalized');
    const visit = this.anyOf(closed.filter(({ financialSnapshot }) => !financialSnapshot?.ownerSplit));
    if (!visit) return 'nothing';
    // Goes back to where the visit can be billed the same way again: one that was closed by itself
    // is open for work, one from a batch waits for the next batch.
    const target = visit.status === 'completed' ? 'in_progress' : 'batch_pending';
    const reopening = { ...by, encounterId: visit.id, target, reason: 'Correção' } as const;
    const answer = await this.clinic.encountersUseCases.transitionEncounterStatus.execute(reopening);
    // A refused reopening changes nothing, so neither the lines nor the ledger may be touched.
    if (!answer.success) return [visit.id, answer.message];
    const [item] = await this.clinic.encounterItems.listByEncounter(visit.id);
    // Adds a line half of the time, and also when there is none to change. Otherwise the first
    // line gets another quantity.
    if (!item || this.random.chance(0.5)) return [visit.id, await this.addLine(visit.id)];
    const [typed, quantity] = this.random.pick(QUANTITIES);
    const next = applyItemForm(item, { quantity: typed });
    await this.clinic.encountersUseCases.mutateEncounterItem.updateItem({ ...by, next });
    const lines = this.ledger.visits.get(visit.id)?.lines;
    const line = lines?.get(item.id);
    // Only the quantity is replaced. Price and discount stay as they were typed, just as the form
    // was given nothing but a quantity.
    if (line) lines?.set(item.id, { ...line, quantity });
    return [visit.id, typed];
  }

  /** Nothing was done after all. */
  private async giveUp() {
    const visit = this.anyOf(await this.list('in_progress'));
    const known = visit && this.ledger.visits.get(visit.id);
    if (!known) return 'nothing';
    const { mutateEncounterItem, cancelEncounter } = this.clinic.encountersUseCases;
    // Lines and kilometres are removed before cancelling, so that the visit has nothing left that
    // could be charged.
    for (const item of await this.clinic.encounterItems.listByEncounter(visit.id))
      await mutateEncounterItem.deleteItem({ ...by, item });
    await this.clinic.encounters.upsert({ ...visit, kmRidden: 0 });
    // The ledger follows at once, before the answer is known: the lines are gone from the visit
    // even if it can't be cancelled.
    known.lines.clear();
    known.km = 0;
    const { clientId } = visit;
    const answer = await cancelEncounter.execute({ ...by, encounterId: visit.id, reason: 'Engano' });
    // A cost of 0 tells the ledger that the visit no longer owes anything, so what was paid for it
    // is the client's again.
    if (answer.success) this.ledger.bill({ encounterId: visit.id, clientId, visitIds: [visit.id], cost: 0 });
    // Paid in a batch, whose charge still stands: that money Finance has to give back first.
    else await this.addLine(visit.id);
    return [visit.id, answer.success ? answer.creditAmount : answer.message];
  }

  private async pickReceivable(isWanted: (row: ReceivableRow) => boolean = () => true) {
    const rows: ReceivableRow[] = [];
    // Reads all pages before choosing, so that a row on a later page can be picked too.
    for await (const page of this.clinic.financeiroUseCases.receivables.pages()) rows.push(...page);
    return this.anyOf(rows.filter(isWanted));
  }

  private async cancelShare() {
    const share = await this.pickReceivable(({ ownerSplitGroupId }) => Boolean(ownerSplitGroupId));
    if (!share) return 'nothing';
    const answer = await this.clinic.financeiroUseCases.cancelCharge.execute({ chargeId: share.id, user });
    // A refused cancellation leaves the share owed, so the ledger hears only of a success.
    if (answer.success) this.ledger.cancel(share);
    return [share.id, share.totalAmount, answer.success || answer.message];
  }

  private async pay() {
    const receivable = await this.pickReceivable(({ status }) => status !== 'paid');
    if (!receivable) return 'nothing';
    const { id: chargeId, remaining } = receivable;
    const form = createPaymentForm(remaining);
    const isAsShown = this.random.chance(0.4);
    // Either the amount that the form proposes or one of the usual ones, which may be less than
    // what remains or more.
    const [typed, amount] = isAsShown ? [form.amount, toCents(remaining)] : this.random.pick(AMOUNTS);
    const isInterest = this.random.chance(0.1);
    // Interest and a discount exclude each other: about one payment in ten is marked as interest,
    // and of the others three in ten let 3.00 go.
    const isLetOff = !isInterest && this.random.chance(0.3);
    const [discountAmount, letOff] = isLetOff ? ['3,00', 3_00] : ['', 0];
    // Entered late, or a cheque for a later day.
    const otherDay = this.random.pick([`${monthOfDate(todayLocalDate())}-01`, addDays(todayLocalDate(), 20)]);
    const day = this.random.chance(0.3) ? otherDay : form.receivedAt;
    const filled = { ...form, amount: typed, discountAmount, receivedAt: day };
    const detail = await this.clinic.financeiroUseCases.receivables.loadDetail(chargeId);
    // What was typed has to pass the form's own check first. A refusal further on then comes from
    // the use case and not from a field filled in badly.
    expect(validatePaymentForm(filled, detail?.visitedAt ?? '')).toEqual({});
    const answer = await this.clinic.financeiroUseCases.registerChargePayment.execute({
      ...filled,
      chargeId,
      amount: parseAmountInput(filled.amount),
      settlementDiscountAmount: parseAmountInput(filled.discountAmount),
      overpaymentAction: isInterest ? 'apply_as_interest' : 'create_credit',
      user,
    });
    if (answer.success) {
      const receipt = { id: answer.payment.id, amount, day, letOff, isInterest };
      // What goes beyond the bill must turn up as interest or as credit. Paying 100.00 where 80.50
      // remains, with nothing let off, leaves 19.50, and the ledger has to come to the same
      // figure.
      const excess = answer.interestAmount + (answer.clientCredit?.amount ?? 0);
      this.compare('excess', excess, this.ledger.receive(receivable, receipt));
    }
    return [chargeId, remaining, typed, discountAmount, day, isInterest, answer.success || answer.message];
  }

  private async useCredit() {
    const bill = await this.pickReceivable(({ status }) => status !== 'paid');
    if (!bill) return 'nothing';
    const { applyClientCredit } = this.clinic.financeiroUseCases;
    // Nobody looks beforehand whether the client has credit. Without a success the message is told
    // and the ledger stays as it is.
    const answer = await applyClientCredit.execute({ chargeId: bill.id, user });
    if (answer.success)
      this.compare('used credit', answer.appliedAmount, this.ledger.payWithCredit(bill, answer.payment.id));
    return [bill.id, answer.success ? answer.appliedAmount : answer.message];
  }

  private async giveBack() {
    const bill = await this.pickReceivable(({ paidAmount }) => paidAmount > 0);
    const detail = bill && (await this.clinic.financeiroUseCases.receivables.loadDetail(bill.id));
    const payment = this.anyOf(listEffectivePayments(detail?.payments ?? []));
    if (!bill || !payment) return 'nothing';
    const { id: paymentId, chargeId, amount } = payment;
    const { removeChargePayment } = this.clinic.financeiroUseCases;
    const answer = await removeChargePayment.execute({ chargeId, paymentId, user });
    if (answer.success) {
      // Taking back one payment can reverse others with it, and the ledger has to give back all of
      // them.
      const given = [paymentId, ...answer.reversedWithIt.map(({ id }) => id)];
      // Read again to get from each id to the one under which the money first came in, because the
      // ledger knows receipts by that.
      const payments = await Promise.all(given.map((id) => this.clinic.payments.getById(id)));
      this.ledger.giveBack(
        payments.map((each) => (each ? enteredIdOf(each) : '')),
        todayLocalDate(),
      );
    }
    return [chargeId, amount, payment.method, answer.success ? answer.reversedWithIt.length : answer.message];
  }

  private async draftInvoice() {
    const receivable = await this.pickReceivable();
    if (!receivable) return 'nothing';
    const { id: chargeId, totalAmount } = receivable;
    const competencia = monthOfDate(todayLocalDate());
    const form = { chargeId, competencia, aliquotaIss: '2', discriminacao: 'Consulta', observacoes: '' };
    const answer = await this.clinic.notaFiscalUseCases.createDraft.execute({ form, user });
    // The invoice must be for the full amount of the charge, whatever has been paid on it.
    if (answer.success) this.compare('invoice', answer.nota.totalServicos, toCents(totalAmount));
    return [chargeId, answer.success ? answer.nota.id : answer.message];
  }

  private async sendInvoice() {
    const nota = this.anyOf(await this.clinic.notasFiscais.list());
    if (!nota) return 'nothing';
    const { transmission } = this.clinic.notaFiscalUseCases;
    // A failed transmission isn't an error of the month: its message goes into the story and
    // nothing is compared.
    const answer = await transmission.transmit({ notaId: nota.id, certificatePassword: 'segredo', user });
    return [nota.id, answer.success || answer.message];
  }

  private async cancelInvoice() {
    const nota = this.anyOf(await this.clinic.notasFiscais.list());
    if (!nota) return 'nothing';
    const { transmission } = this.clinic.notaFiscalUseCases;
    const request = { notaId: nota.id, certificatePassword: 'segredo', motivo: 'Valor errado', user };
    const answer = await transmission.cancel(request);
    return [nota.id, answer.success || answer.message];
  }

  private async spend() {
    const [typed, owed] = this.random.pick(AMOUNTS);
    const payable = {
      supplierName: 'Luz',
      description: 'Conta',
      issuedAt: '',
      dueAt: todayLocalDate(),
      notes: '',
    };
    // Passes through the money field first, as it would on screen, so both the field's reading and
    // that of the amount are tried.
    const amount = parsePayableAmount(leaveMoneyField(typed));
    const { createPayableTitle } = this.clinic.contasPagarUseCases;
    const answer = await createPayableTitle.execute({ payable: { ...payable, amount } });
    // Remembers what was meant in cents, not what the program read, so that the payments later are
    // measured against it.
    if (answer.success) this.expenses.set(answer.title.id, { owed, paid: 0 });
    return [typed, answer.success];
  }

  private async payExpense() {
    const unpaid = this.anyOf([...this.expenses].filter(([, { owed, paid }]) => paid < owed));
    if (!unpaid) return 'nothing';
    const [titleId, expense] = unpaid;
    const open = expense.owed - expense.paid;
    // The exact rest is one choice among the usual amounts, so that titles get paid off completely
    // as well as in part or by too much.
    const [typed, paid] = this.random.pick([[formatMoneyInput(fromCents(open)), open], ...AMOUNTS]);
    const form = { amount: leaveMoneyField(typed), method: 'pix', receivedAt: todayLocalDate(), notes: '' };
    const { settlePayableTitle } = this.clinic.contasPagarUseCases;
    const answer = await settlePayableTitle.execute({ titleId, form });
    // Up to the open amount it must succeed, and beyond it must be refused: with 50.00 open,
    // "50,00" is taken and "80.5" is not.
    expect(answer.success, `${typed} of ${open}`).toBe(paid <= open);
    if (answer.success) {
      expense.paid += paid;
      // Money that goes out is entered as negative, and not as a client's, so that it counts in
      // the cash but in nobody's account.
      this.ledger.cash.push({ day: todayLocalDate(), amount: -paid, isOfClient: false });
    }
    return [typed, answer.success];
  }
}

/** The field writes an amount out once it is left. */
function leaveMoneyField(typed: string): string {
  // Reads the text and writes it anew, so the code behind gets the field's own spelling of "R$
  // 200" or "1.500" and not the typed one.
  return formatMoneyInput(parseMoneyInput(typed));
}
