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
import {
  buildFinalizePlan,
  createFinalizeForm,
  splitIntoLines,
} from '@/encounters/workspace/model/finalize-plan.ts';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { hasReceivedMoney } from '@/finance/model/charge-balance.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import { Reception } from '../support/clinic/reception.ts';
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
import { ManagersBook } from './managers-book.ts';

const OWNERS = [
  { clientId: 'ana', clientName: 'Ana', percent: 50 },
  { clientId: 'bruno', clientName: 'Bruno', percent: 33.33 },
  { clientId: 'carla', clientName: 'Carla', percent: 16.67 },
] as const;
const SHARED = 'shared';

const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/** Whatever makes a clinic's money hard to follow, done as its screens do it. */
export class ClinicMonth {
  readonly told: string[] = [];
  readonly book = new ManagersBook();
  private readonly clinic: ClinicContainer;
  private readonly random: SeededRandom;
  private readonly reception: Reception;
  private readonly mostVisits: number;
  private visits = 0;
  /** By the last review that somebody agreed to. */
  private promised: number | undefined;

  constructor(clinic: ClinicContainer, random: SeededRandom, mostVisits = Number.POSITIVE_INFINITY) {
    this.clinic = clinic;
    this.random = random;
    this.mostVisits = mostVisits;
    this.reception = new Reception(clinic, random);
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

  private readonly events = [
    { share: 6, name: 'visit', happen: () => this.visit() },
    { share: 1, name: 'fuel costs more', happen: async () => (this.book.kmRate += 0.5) },
    { share: 1, name: 'old bill', happen: () => this.findOldBill() },
    { share: 6, name: 'close', happen: async () => this.close(this.anyOf(await this.list('in_progress'))) },
    { share: 4, name: 'send to batch', happen: () => this.sendToBatch() },
    { share: 2, name: 'take out of batch', happen: () => this.takeOutOfBatch() },
    { share: 4, name: 'close batch', happen: () => this.closeBatch(this.random.pick(OWNERS).clientId) },
    { share: 4, name: 'correct', happen: () => this.correct() },
    { share: 1, name: 'give up', happen: () => this.giveUp() },
    { share: 8, name: 'pay', happen: () => this.pay() },
    { share: 1, name: 'cancel share', happen: () => this.cancelShare() },
    { share: 3, name: 'use credit', happen: () => this.receive('useCredit') },
    { share: 3, name: 'give back', happen: () => this.receive('reverse') },
    { share: 2, name: 'invoice', happen: () => this.draftInvoice() },
    { share: 3, name: 'send invoice', happen: () => this.sendInvoice() },
    { share: 1, name: 'cancel invoice', happen: () => this.cancelInvoice() },
    { share: 2, name: 'expense', happen: () => this.spend() },
    { share: 2, name: 'pay expense', happen: () => this.payExpense() },
  ] as const;

  /** Any of the events, or one that concerns the visits. */
  async step({ ofVisits = false } = {}): Promise<void> {
    const events = this.events.filter(({ name }) => !ofVisits || !name.endsWith('expense'));
    const { name, happen } = this.random.pickByShare(events);
    await this.tell(name, happen);
  }

  /** A reopened visit is on no list until it is billed again. */
  async closeEverything(): Promise<void> {
    for (const visit of await this.list('in_progress')) await this.tell('close', () => this.close(visit));
    for (const { clientId } of OWNERS) await this.tell('close batch', () => this.closeBatch(clientId));
  }

  /** Whatever holds money, Finance can give it back. Tells what is left. */
  async giveEverythingBack(): Promise<string[]> {
    const { payments, financeiroUseCases } = this.clinic;
    // Credit that was used has to come back before the payment that made it.
    for (let isGoingOn = true; isGoingOn; ) {
      isGoingOn = false;
      const standing = listEffectivePayments(await payments.list());
      const latestFirst = standing.toSorted((a, b) => compareCodeUnits(b.createdAt, a.createdAt));
      for (const { id: paymentId, chargeId } of latestFirst) {
        const answer = await financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
        isGoingOn ||= answer.success;
      }
    }
    const charges = (await this.clinic.charges.list()).filter(({ supersededAt }) => !supersededAt);
    const held = await financeiroUseCases.receivables.readRecords(charges);
    return [
      ...held.filter(hasReceivedMoney).map(({ charge }) => `${charge.id} keeps its money`),
      ...(await this.clinic.clientCredits.list())
        .filter(({ availableAmount }) => availableAmount > 0)
        .map(({ id }) => `${id} stays`),
    ];
  }

  /** Money is noted where it changes hands, not where a corrected batch takes it over. */
  private async tell(name: string, happen: () => Promise<unknown>): Promise<void> {
    this.promised = undefined;
    const before = new Set((await this.clinic.payments.list()).map(({ id }) => id));
    this.told.push(`${name}: ${JSON.stringify(await happen())}`);
    const added = (await this.clinic.payments.list()).filter(({ id }) => !before.has(id));
    const received = added.filter(
      ({ method, notes }) => method !== 'client_credit' && !notes.includes('Reaproveitado'),
    );
    for (const { amount } of received) this.book.receive(amount);
    if (this.promised === undefined) return;
    expect(sumMoney(received.map(({ amount }) => amount)), this.told.join('\n')).toBe(this.promised);
  }

  private anyOf<Option>(options: readonly Option[]): Option | undefined {
    return options.length > 0 ? this.random.pick(options) : undefined;
  }

  private amount(highest: number): number {
    return this.random.between(1, highest * 100) / 100;
  }

  private async list(...statuses: EncounterStatus[]): Promise<Encounter[]> {
    const visits = await Promise.all(statuses.map((status) => this.clinic.encounters.listByStatus(status)));
    return visits.flat().filter(isRootEncounter);
  }

  private async visit() {
    const { random } = this;
    if (this.visits >= this.mostVisits) return 'nothing';
    this.visits += 1;
    const id = `visit-${this.visits}`;
    const isOfOne = this.mostVisits < OWNERS.length;
    const isShared = !isOfOne && random.chance(0.2);
    const { clientId, clientName } = isShared || isOfOne ? OWNERS[0] : random.pick(OWNERS);
    const animalIds = isShared ? [SHARED] : [`horse-${clientId}`, ...(random.chance(0.2) ? ['foal'] : [])];
    await this.clinic.encounters.upsert(
      anEncounter({
        id,
        clientId,
        clientName,
        animalIds,
        animalNames: animalIds,
        encounterDate: todayLocalDate(),
        kmRidden: random.pick([0, 0, 37]),
        // Without a rate of its own, it is charged by the company's.
        kmRateApplied: random.pick([0, 2.35]),
        discountAmount: random.pick([0, 0, 7.5]),
        discountType: random.pick(['value', 'percent']),
      }),
    );
    for (let line = random.between(1, 3); line > 0; line -= 1) await this.addLine(id);
    return [id, clientId, animalIds];
  }

  /** As earlier versions left them: without their amounts or installments, or with the net amount of before a correction. */
  private async findOldBill() {
    if (this.visits >= this.mostVisits) return 'nothing';
    this.visits += 1;
    const id = `visit-${this.visits}`;
    const chargeId = `old-${id}`;
    const [{ clientId, clientName }] = OWNERS;
    const of = { clientId, clientName };
    const total = sumMoney([100, this.amount(100)]);
    const { grossAmount, netAmount, ...bare } = aCharge({
      ...of,
      id: chargeId,
      encounterId: id,
      total,
      idempotencyKey: '',
    });
    const kind = this.random.pick(['bare', 'without installments', 'billed anew'] as const);
    const isBilledAnew = kind === 'billed anew';
    const anew = { grossAmount, netAmount: 30 + total, idempotencyKey: `finalize:${id}` };
    await this.clinic.charges.upsert({ ...bare, ...(isBilledAnew && anew) });
    if (kind !== 'without installments')
      await this.clinic.installments.upsert(anInstallment({ ...of, chargeId, amount: total }));
    const snapshot = createEncounterFinancialSnapshot(clientId, clientName, 'encounter_finalize');
    const financialSnapshot = { ...snapshot, chargeId, totalAmount: isBilledAnew ? total : 0 };
    const encounterDate = todayLocalDate();
    await this.clinic.encounters.upsert(
      anEncounter({ ...of, id, encounterDate, status: 'completed', financialSnapshot }),
    );
    const line = anEncounterItem({ encounterId: id, unitPrice: total, totalPrice: total });
    await this.clinic.encounterItems.upsert(line);
    this.book.bill(id, total, [id]);
    return [id, kind, total];
  }

  private addLine(encounterId: string) {
    const unitPrice = 20 + this.amount(300);
    const quantity = this.random.pick([1, 2, 0.5, 2.5]);
    const discountAmount = this.random.pick([0, 0, 5]);
    const totalPrice = unitPrice * quantity - discountAmount;
    return this.clinic.encountersUseCases.mutateEncounterItem.addItem({
      item: anEncounterItem({ encounterId, unitPrice, quantity, discountAmount, totalPrice }),
    });
  }

  private async close(visit: Encounter | undefined) {
    if (!visit) return 'nothing';
    const { random, clinic } = this;
    if (await clinic.encountersUseCases.loadAlreadyPaid.isBilledInBatch(visit.id)) return this.queue(visit);
    const items = await clinic.encounterItems.listByEncounter(visit.id);
    const { total } = computeVisitTotals(visit, items, this.book.kmRate);
    const before = await clinic.encountersUseCases.loadAlreadyPaid.execute(visit.id, total);
    const reviewed = { total, ...before };
    const dueAt = addDays(todayLocalDate(), random.between(-3, 20));
    // What is received is booked on that day: one of last month would change its book, as somebody asked for.
    const isOfLastMonth = monthOfDate(dueAt) < monthOfDate(todayLocalDate());
    const form = {
      ...createFinalizeForm(),
      method: random.pick(['pix', 'credit_card']),
      billingType: random.pick(['single', 'installment']),
      installmentsCount: random.between(1, 3),
      receivesNow: random.chance(0.3),
      receivedPart: random.pick([null, this.amount(100)]),
      firstDueAt: isOfLastMonth ? todayLocalDate() : dueAt,
    } as const;
    const lines = this.tickSome(splitIntoLines(form, reviewed));
    const plan = buildFinalizePlan(form, reviewed, lines, new Date().toISOString());
    const terms = { encounterId: visit.id, reviewed, plan, form, kmRate: this.book.kmRate };
    const answer = await clinic.encounterWorkspace.finalizeVisit.execute({ ...by, ...terms });
    if (answer.success) {
      this.promised = plan.receivedNow;
      this.book.bill(visit.id, total, [visit.id], reviewed.settlementInterest);
    }
    return [visit.id, reviewed, plan.receivedNow, answer.success || answer.message];
  }

  /** "Somente esta parcela": whichever it is, it was paid. */
  private tickSome<Line extends object>(lines: readonly Line[]): Line[] {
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
    const { random } = this;
    const waiting = (await this.list('batch_pending')).filter((visit) => visit.clientId === clientId);
    if (waiting.length === 0) return 'nothing';
    const encounterIds = waiting.map(({ id }) => id);
    const { kmRate } = this.book;
    const items = await this.clinic.encounterItems.listByEncounters(encounterIds);
    const total = sumMoney(
      waiting.map((visit) => computeBillableTotal(visit, items.get(visit.id) ?? [], kmRate)),
    );
    const form = changeBatchCloseForm(
      {
        ...createBatchCloseForm(),
        overpaymentAction: 'create_credit',
        reuseReopenedPayments: random.chance(0.8),
        billingType: 'installment',
        installmentsCount: random.between(1, 3),
        discountValue: random.pick([0, 10]),
        discountMode: random.pick(['amount', 'percent']),
        discountReason: 'Mensalista',
      },
      random.pick([
        {},
        { paymentType: 'cash_sale' },
        { settlementMode: 'auto' },
        { collectionMode: 'receive_now', receivedPart: 30 },
      ]),
    );
    const installments = this.tickSome(buildBatchInstallmentPlan(total, form));
    const { batchClose, loadAlreadyPaid } = this.clinic.encountersUseCases;
    const paidBefore = await loadAlreadyPaid.ofBatch(encounterIds);
    const review = computeBatchCloseReview(total, form, installments, paidBefore);
    const { netAmount } = review;
    const terms = toBatchTerms(form, installments, review);
    const answer = await batchClose.execute({ ...by, ...terms, encounterIds, kmRate });
    if (answer.success) {
      this.promised = review.receivedNowAmount;
      this.book.bill(answer.batchCloseId, netAmount, encounterIds, review.before.settlementInterest);
    }
    return [encounterIds, netAmount, form.reuseReopenedPayments, answer.success || answer.message];
  }

  /** What several owners were billed for has to be taken back in Finance first. */
  private async correct() {
    const closed = await this.list('completed', 'batch_finalized');
    const visit = this.anyOf(closed.filter(({ financialSnapshot }) => !financialSnapshot?.ownerSplit));
    if (!visit) return 'nothing';
    const target = visit.status === 'completed' ? 'in_progress' : 'batch_pending';
    const reopening = { ...by, encounterId: visit.id, target, reason: 'Correção' } as const;
    const answer = await this.clinic.encountersUseCases.transitionEncounterStatus.execute(reopening);
    const [item] = await this.clinic.encounterItems.listByEncounter(visit.id);
    if (item && this.random.chance(0.5)) {
      const next = { ...item, quantity: 1, totalPrice: item.unitPrice - item.discountAmount };
      await this.clinic.encountersUseCases.mutateEncounterItem.updateItem({ ...by, next });
    } else await this.addLine(visit.id);
    return [visit.id, answer.success || answer.message];
  }

  /** Nothing was done after all. */
  private async giveUp() {
    const visit = this.anyOf(await this.list('in_progress'));
    if (!visit) return 'nothing';
    const { mutateEncounterItem, cancelEncounter } = this.clinic.encountersUseCases;
    for (const item of await this.clinic.encounterItems.listByEncounter(visit.id))
      await mutateEncounterItem.deleteItem({ ...by, item });
    await this.clinic.encounters.upsert({ ...visit, kmRidden: 0 });
    const answer = await cancelEncounter.execute({ ...by, encounterId: visit.id, reason: 'Engano' });
    if (answer.success) this.book.bill(visit.id, 0, [visit.id]);
    // Paid in a batch, whose charge still stands: that money Finance has to give back first.
    else await this.addLine(visit.id);
    return [visit.id, answer.success ? answer.creditAmount : answer.message];
  }

  private async pickReceivable() {
    for await (const page of this.clinic.financeiroUseCases.receivables.pages()) return this.anyOf(page);
    return undefined;
  }

  private async cancelShare() {
    const listed: ReceivableRow[] = [];
    for await (const page of this.clinic.financeiroUseCases.receivables.pages()) listed.push(...page);
    const share = this.anyOf(listed.filter(({ ownerSplitGroupId }) => ownerSplitGroupId));
    if (!share) return 'nothing';
    const answer = await this.clinic.financeiroUseCases.cancelCharge.execute({ chargeId: share.id, user });
    if (answer.success) this.book.cancelShare(share.encounterId ?? '', share.totalAmount);
    return [share.id, share.totalAmount, answer.success || answer.message];
  }

  private async pay() {
    const receivable = await this.pickReceivable();
    if (!receivable) return 'nothing';
    const { id, remaining, encounterId, batchCloseId } = receivable;
    const amount = this.random.chance(0.5) && remaining > 0 ? remaining : this.amount(300);
    const settlementDiscountAmount = this.random.pick([0, 0, 3]);
    const answer = await this.clinic.financeiroUseCases.registerChargePayment.execute({
      chargeId: id,
      amount,
      settlementDiscountAmount,
      overpaymentAction: this.random.chance(0.1) ? 'apply_as_interest' : 'create_credit',
      method: 'pix',
      receivedAt: todayLocalDate(),
      notes: '',
      user,
    });
    if (answer.success) {
      const { interestAmount, payment } = answer;
      const billId = batchCloseId ?? encounterId ?? '';
      this.book.change(billId, interestAmount - settlementDiscountAmount);
      this.book.noteInterest(payment, billId, Math.max(0, interestAmount - settlementDiscountAmount));
    }
    return [id, remaining, amount, settlementDiscountAmount, answer.success || answer.message];
  }

  private async receive(event: 'useCredit' | 'reverse') {
    const { payments, charges } = this.clinic;
    const before = await payments.list();
    await this.reception.step([event]);
    const known = new Map(before.map((payment) => [payment.id, payment]));
    const reversal = (await payments.list()).find(({ id }) => !known.has(id));
    const reversed = known.get(reversal?.reversalOfPaymentId ?? '');
    const charge = reversed && (await charges.getById(reversed.chargeId));
    if (charge) this.book.giveBack(reversed, charge.batchCloseId ?? charge.encounterId ?? '');
    return this.reception.told.at(-1);
  }

  private async draftInvoice() {
    const receivable = await this.pickReceivable();
    if (!receivable) return 'nothing';
    const { id: chargeId, totalAmount } = receivable;
    const competencia = monthOfDate(todayLocalDate());
    const form = { chargeId, competencia, aliquotaIss: '2', discriminacao: 'Consulta', observacoes: '' };
    const answer = await this.clinic.notaFiscalUseCases.createDraft.execute({ form, user });
    if (answer.success) expect(answer.nota.totalServicos, this.told.join('\n')).toBe(totalAmount);
    return [chargeId, answer.success ? answer.nota.id : answer.message];
  }

  private async sendInvoice() {
    const nota = this.anyOf(await this.clinic.notasFiscais.list());
    if (!nota) return 'nothing';
    const { transmission } = this.clinic.notaFiscalUseCases;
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
    const amount = this.amount(900);
    const payable = {
      supplierName: 'Luz',
      description: 'Conta',
      issuedAt: '',
      dueAt: todayLocalDate(),
      notes: '',
    };
    const { createPayableTitle } = this.clinic.contasPagarUseCases;
    const answer = await createPayableTitle.execute({ payable: { ...payable, amount } });
    if (answer.success) this.book.expenses.push({ titleId: answer.title.id, owed: amount, paid: 0 });
    return amount;
  }

  private async payExpense() {
    const expense = this.anyOf(this.book.expenses.filter(({ owed, paid }) => paid < owed));
    if (!expense) return 'nothing';
    const open = sumMoney([expense.owed, -expense.paid]);
    const paid = this.random.pick([open, Math.min(open, this.amount(300)), 0.01]);
    const form = { amount: paid.toFixed(2), method: 'pix', receivedAt: todayLocalDate(), notes: '' };
    const { settlePayableTitle } = this.clinic.contasPagarUseCases;
    const answer = await settlePayableTitle.execute({ titleId: expense.titleId, form });
    if (answer.success) expense.paid = sumMoney([expense.paid, paid]);
    return [expense, answer.success];
  }
}
