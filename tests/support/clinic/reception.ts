/*
 * Plays random billing events against a clinic, so that charges, payments and credits meet in many
 * different orders. `step` draws an event by its share and runs the method of that name; an answer
 * without success goes into `told` as an outcome like the others. Visits are numbered by a
 * counter, while charges and payments are read from the clinic anew for each event. After the
 * steps, `billReopenedVisits` finalizes the visits still in progress, and `giveEverythingBack`
 * takes payments back until no more can be.
 */
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { fromCents } from '@/lib/money.ts';
import type { ClinicContainer } from '../clinic-container.ts';
import { anEncounter, aUserWho } from '../records.ts';
import type { SeededRandom } from './random.ts';

const DAY_MS = 86_400_000;

const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

type Event = 'bill' | 'billAnew' | 'pay' | 'useCredit' | 'reverse' | 'settleWhatIsDue';

/**
 * Shares weigh against the events that are let in: among all of them "pay" comes up 8 times in 26,
 * but with only "bill" and "pay" 8 times in 12.
 */
const EVENTS: readonly { event: Event; share: number }[] = [
  { event: 'bill', share: 4 },
  { event: 'billAnew', share: 4 },
  { event: 'pay', share: 8 },
  { event: 'useCredit', share: 3 },
  { event: 'reverse', share: 5 },
  { event: 'settleWhatIsDue', share: 2 },
];

/** The reception of a clinic where nothing goes as planned. */
export class Reception {
  readonly told: string[] = [];
  private readonly clinic: ClinicContainer;
  private readonly random: SeededRandom;
  private visits = 0;

  constructor(clinic: ClinicContainer, random: SeededRandom) {
    this.clinic = clinic;
    this.random = random;
  }

  /** Any of the events, or one of those given. */
  async step(events: readonly Event[] = EVENTS.map(({ event }) => event)): Promise<void> {
    const { event } = this.random.pickByShare(EVENTS.filter((each) => events.includes(each.event)));
    // Event names double as method names, so renaming one means renaming the other.
    const outcome = await this[event]();
    this.told.push(`${event}: ${JSON.stringify(outcome)}`);
  }

  /** Until then, what was paid for a reopened visit lies on a cancelled charge. */
  async billReopenedVisits(): Promise<void> {
    for (const { id } of await this.clinic.encounters.listByStatus('in_progress')) {
      this.told.push(`bill again: ${JSON.stringify(await this.finalize(id))}`);
    }
  }

  /** In any order in which it can be done. Gives the payments that nobody can take back. */
  async giveEverythingBack(): Promise<Payment[]> {
    // Taking one payment back may free another that was refused before, so rounds go on until one
    // has no success. `left` is then still what stands, as nothing was taken back in that round;
    // an empty list ends the loop at once.
    for (;;) {
      const left = listEffectivePayments(await this.clinic.payments.list());
      let isDone = true;
      for (const payment of left) if ((await this.takeBack(payment)).success) isDone = false;
      if (isDone) return left;
    }
  }

  /**
   * Drawn in whole cents, from 0.01 up to 300.00 unless told otherwise, and never zero.
   */
  private amount(highest = 300_00): number {
    return fromCents(this.random.between(1, highest));
  }

  private async bill() {
    this.visits += 1;
    const id = `visit${this.visits}`;
    await this.clinic.encounters.upsert(anEncounter({ id }));
    return this.finalize(id, this.random.chance(0.3) ? this.amount(20_00) : 0);
  }

  private async billAnew() {
    if (this.visits === 0) return 'nothing';
    const encounterId = `visit${this.random.between(1, this.visits)}`;
    // Not every device has heard that the visit was reopened: then its charge still lives.
    const visit = await this.clinic.encounters.getById(encounterId);
    // Sets the status straight in the store, past the use case that reopens a visit, so nothing
    // here touches its charge.
    if (visit && this.random.chance(0.4))
      await this.clinic.encounters.upsert({ ...visit, status: 'in_progress' });
    else {
      const { transitionEncounterStatus } = this.clinic.encountersUseCases;
      await transitionEncounterStatus.execute({
        ...by,
        encounterId,
        target: 'in_progress',
        reason: 'Correção',
      });
    }
    return this.finalize(encounterId);
  }

  private async finalize(encounterId: string, feeAmount = 0) {
    // Due dates follow the real clock, not the seed, so some installments can fall due on the day
    // of the run, whenever that is.
    const today = toLocalDateString(new Date());
    const later = toLocalDateString(new Date(Date.now() + 10 * DAY_MS));
    const answer = await this.clinic.encountersUseCases.finalizeEncounter.execute({
      ...by,
      encounterId,
      paymentMethod: this.random.pick(['pix', 'credit_card']),
      settlementMode: this.random.pick(['auto', 'manual']),
      installments: Array.from({ length: this.random.between(1, 3) }, () => ({
        amount: this.amount(),
        dueAt: this.random.pick([today, later]),
        feeAmount,
      })),
      notes: '',
    });
    // True on success, else the message, so that `told` shows why billing was refused.
    return [encounterId, answer.success || answer.message];
  }

  private pickAny<Record>(records: readonly Record[]): Record | null {
    // `pick` throws on an empty list; null lets the caller answer "nothing" instead.
    return records.length > 0 ? this.random.pick(records) : null;
  }

  private async pickCharge() {
    return this.pickAny((await this.clinic.charges.list()).filter(isInForce));
  }

  private async pay() {
    const charge = await this.pickCharge();
    if (!charge) return 'nothing';
    // Some payments match the charge's total; the others are drawn from 0.01 to 300.00 and may
    // fall short of it or exceed it.
    const terms = {
      chargeId: charge.id,
      amount: this.random.chance(0.3) ? charge.totalAmount : this.amount(),
      settlementDiscountAmount: this.random.chance(0.2) ? this.amount(20_00) : 0,
      overpaymentAction: this.random.pick(['create_credit', 'apply_as_interest']),
    } as const;
    const answer = await this.clinic.financeiroUseCases.registerChargePayment.execute({
      ...terms,
      method: 'pix',
      receivedAt: '',
      notes: '',
      user,
    });
    return [terms, answer.success || answer.message];
  }

  private async useCredit() {
    const charge = await this.pickCharge();
    if (!charge) return 'nothing';
    const { applyClientCredit } = this.clinic.financeiroUseCases;
    const answer = await applyClientCredit.execute({ chargeId: charge.id, user });
    return [charge.id, answer.success ? answer.appliedAmount : answer.message];
  }

  private async reverse() {
    // Drawn from all payments, not just the effective ones, so one already taken back may come up
    // again.
    const payment = this.pickAny(await this.clinic.payments.list());
    if (!payment) return 'nothing';
    const answer = await this.takeBack(payment);
    return [payment.chargeId, payment.amount, answer.success || answer.message];
  }

  private takeBack({ id: paymentId, chargeId }: Payment) {
    return this.clinic.financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
  }

  private async settleWhatIsDue() {
    return this.clinic.financeiroUseCases.processAutoSettlements.execute();
  }
}
