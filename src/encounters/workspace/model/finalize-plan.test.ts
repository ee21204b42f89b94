/*
 * Pins down how the terms of a bill become a plan of installments, what counts as received at once
 * and what stays open. Most cases start from a fresh form or from agreed terms, apply changes,
 * split the total into lines and build the plan from them. Where changes go through
 * changeFinalizeForm, one field can move others, so their order matters; where they are spread
 * over the form, none of that happens. Cases that depend on a proposed due date use the real
 * clock, the others a fixed moment.
 */
import { describe, expect, it } from 'vitest';
import { settlementTimeOf } from '@/encounters/domain/model/planned-installments.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import {
  buildFinalizePlan,
  changeFinalizeForm,
  createFinalizeForm,
  type EditedLine,
  type FinalizeForm,
  identifyFinalizePlan,
  splitIntoLines,
} from './finalize-plan.ts';

/**
 * At 15:00 UTC the calendar day is that of TODAY in every zone behind UTC+9, so a bill due TODAY
 * is also due on the plan's own day.
 */
const NOW = '2026-03-10T15:00:00.000Z';
const TODAY = '2026-03-10';
const LATER = '2026-04-10';

/**
 * Spreads the change over the form instead of calling changeFinalizeForm, so neither the due date
 * nor the tick follows it. The fixed firstDueAt replaces the one the form proposes, and a change
 * may replace it again. For a single bill the lines are split but ignored.
 */
function plan(change: Partial<FinalizeForm>, bill: { total: number; alreadyPaid?: number }) {
  const terms = { ...NOTHING_PAID, ...bill };
  const form = { ...createFinalizeForm(), firstDueAt: TODAY, ...change };
  return buildFinalizePlan(form, terms, splitIntoLines(form, terms), NOW);
}

describe('one payment', () => {
  // The number is what was paid before, out of a total of 100. The installments still add up to
  // 100, while the last pair covers only what was owed. With 70 paid and 10 received now, the
  // first installment is 70 + 10 = 80 and the second 20; 10 is booked and 20 stays open.
  it.each<[string, Partial<FinalizeForm>, number, object[], [received: number, open: number]]>([
    ['a PIX of today is there at once', {}, 0, [{ amount: 100 }], [100, 0]],
    ['a PIX of another day stays open', { firstDueAt: LATER }, 0, [{ amount: 100 }], [0, 100]],
    ['a credit card is paid later', { method: 'credit_card' }, 0, [{ amount: 100 }], [0, 100]],
    [
      'unless its payment is registered now',
      { method: 'credit_card', receivesNow: true },
      0,
      [{ amount: 100, autoSettle: true }],
      [100, 0],
    ],
    [
      'nothing received keeps even a PIX open',
      { paymentType: 'cash_sale', receivedPart: 0 },
      0,
      [{ amount: 100, autoSettle: false }],
      [0, 100],
    ],
    [
      'a part is booked, the rest stays open',
      { paymentType: 'cash_sale', receivedPart: 40, firstDueAt: LATER },
      0,
      [
        { amount: 40, dueAt: TODAY, autoSettle: true },
        { amount: 60, dueAt: LATER, autoSettle: false },
      ],
      [40, 60],
    ],
    ['a corrected visit asks for the difference', {}, 70, [{ amount: 100 }], [30, 0]],
    [
      'and for part of the difference',
      { paymentType: 'cash_sale', receivedPart: 10 },
      70,
      [
        { amount: 80, autoSettle: true },
        { amount: 20, autoSettle: false },
      ],
      [10, 20],
    ],
    ['nothing is asked for twice', { paymentType: 'cash_sale' }, 120, [{ amount: 100 }], [0, 0]],
  ])('%s', (_, change, alreadyPaid, installments, [receivedNow, openAmount]) => {
    // Compares only the fields a row names, but the number of installments has to agree, so a
    // surplus one fails the row.
    expect(plan(change, { total: 100, alreadyPaid })).toMatchObject({
      installments,
      receivedNow,
      openAmount,
      error: undefined,
    });
  });

  it('stays owed since its day where a corrected visit was, unless it is paid now after all', () => {
    const terms = { ...NOTHING_PAID, total: 100 };
    const owed = createFinalizeForm({ dueDates: ['2026-02-10'] });
    // Takes the real time, because changeFinalizeForm proposes dates from todayLocalDate; a fixed
    // moment would set them against another day. No lines are passed, as a single bill doesn't
    // read them.
    const read = (form: FinalizeForm) => buildFinalizePlan(form, terms, [], new Date().toISOString());
    expect(read(owed)).toMatchObject({ openAmount: 100, installments: [{ dueAt: '2026-02-10' }] });
    // The form still has the date it proposed itself, so this moves it from 2026-02-10 to today. A
    // typed date would have stayed.
    const paid = changeFinalizeForm(owed, { paymentType: 'cash_sale' });
    expect(read(paid)).toMatchObject({ receivedNow: 100, installments: [{ dueAt: todayLocalDate() }] });
    // Cash alone leaves the debt open, since the visit was owed before. For the same reason the
    // tick counts here: on a first bill, cash would be left to its method and the tick passed
    // over.
    const ticked = changeFinalizeForm(changeFinalizeForm(owed, { method: 'cash' }), { receivesNow: true });
    expect(read(ticked)).toMatchObject({ receivedNow: 100, installments: [{ dueAt: todayLocalDate() }] });
  });

  // The second row moves the date to today and back again, as each step finds the date that was
  // proposed for the step before. In the last two rows the typed date differs from the proposed
  // one and is kept.
  it.each<[string, Partial<FinalizeForm>[], string]>([
    ['was to be paid by bank transfer', [{ method: 'bank_transfer' }], '2026-02-10'],
    ['seemed to be paid', [{ paymentType: 'cash_sale' }, { paymentType: 'receivable' }], '2026-02-10'],
    ['is to be paid in cash', [{ method: 'cash' }], '2026-02-10'],
    ['has its due date corrected', [{ firstDueAt: '2026-02-12' }], '2026-02-12'],
    [
      'is to be paid in cash one day',
      [{ firstDueAt: addDays(todayLocalDate(), 5) }, { method: 'cash' }],
      addDays(todayLocalDate(), 5),
    ],
  ])('stays owed where it %s', (_, changes, dueAt) => {
    // reduce also passes an index and the array, which changeFinalizeForm ignores, as it takes two
    // parameters.
    const form = changes.reduce(changeFinalizeForm, createFinalizeForm({ dueDates: ['2026-02-10'] }));
    const bill = { ...NOTHING_PAID, total: 100 };
    expect(buildFinalizePlan(form, bill, [], new Date().toISOString())).toMatchObject({
      openAmount: 100,
      installments: [{ dueAt }],
    });
  });

  it('owes what a part payment leaves of a corrected visit on the day that was agreed', () => {
    const later = addDays(todayLocalDate(), 23);
    const paid = changeFinalizeForm(createFinalizeForm({ dueDates: [later] }), { paymentType: 'cash_sale' });
    // Choosing immediate payment had moved the date to today. A part brings back the agreed day,
    // because firstDueAt is now the day of the rest, while the part itself is dated today by the
    // plan.
    const form = changeFinalizeForm(paid, { receivedPart: 40 });
    const bill = { ...NOTHING_PAID, total: 100 };
    expect(buildFinalizePlan(form, bill, [], new Date().toISOString()).installments).toMatchObject([
      { amount: 40, dueAt: todayLocalDate(), autoSettle: true },
      { amount: 60, dueAt: later, autoSettle: false },
    ]);
  });

  it.each<[string, readonly string[], string, Partial<FinalizeForm>]>([
    ['first bill that turns out to be paid by PIX', [], todayLocalDate(), { method: 'pix' }],
    ['corrected one', ['2026-02-10'], '2026-02-10', { method: 'pix' }],
    ['first bill whose rest is to be owed', [], todayLocalDate(), { paymentType: 'receivable' }],
  ])('keeps what was typed as received on a %s', (_, dueDates, dueAt, change) => {
    // The part has to come after the tick: changing receivesNow resets receivedPart to null. Once
    // typed, it keeps the payment received, even by PIX, which would otherwise be left to its
    // method, and even when the type turns back to receivable.
    const changes: Partial<FinalizeForm>[] = [
      { method: 'credit_card' },
      { receivesNow: true },
      { receivedPart: 40 },
      change,
    ];
    const form = changes.reduce(changeFinalizeForm, createFinalizeForm({ dueDates }));
    const bill = { ...NOTHING_PAID, total: 100 };
    expect(buildFinalizePlan(form, bill, [], new Date().toISOString())).toMatchObject({
      receivedNow: 40,
      installments: [{ dueAt: todayLocalDate() }, { amount: 60, dueAt, autoSettle: false }],
    });
  });

  it('leaves a PIX of next week open, though a card seemed to be paid before it', () => {
    const firstDueAt = addDays(todayLocalDate(), 7);
    const changes: Partial<FinalizeForm>[] = [
      { method: 'credit_card' },
      { receivesNow: true },
      { method: 'pix' },
      { firstDueAt },
    ];
    const form = changes.reduce(changeFinalizeForm, createFinalizeForm());
    const bill = { ...NOTHING_PAID, total: 100 };
    const planOf = (typed: FinalizeForm) => buildFinalizePlan(typed, bill, [], new Date().toISOString());
    // The tick set for the card is still in the form, but isReceivedNow passes over it while the
    // method is an immediate one and no part was typed. The cheque makes it count again, which is
    // why 100 is received below.
    expect(planOf(form)).toMatchObject({ openAmount: 100, installments: [{ dueAt: firstDueAt }] });
    // The arrow keys pass by the debit card on their way from the credit card to the cheque.
    expect(planOf(changeFinalizeForm(form, { method: 'check' }))).toMatchObject({ receivedNow: 100 });
  });

  it('leaves it to the method to settle where nobody said more', () => {
    // An explicit false would hold even a PIX of today open, and true would settle one of next
    // week, so the field has to be absent here.
    expect(plan({}, { total: 100 }).installments[0]?.autoSettle).toBeUndefined();
  });
});

describe('several installments', () => {
  // Without the const assertion, billingType would widen to string and no longer fit the form's
  // type.
  const IN_THREE = { billingType: 'installment', installmentsCount: 3 } as const;

  it('splits whole cents over the days of the interval', () => {
    // 820 cents in three parts are 273 each, and the cent left over goes to the last. The interval
    // is 30 days, not a month: from 31 January it leads to 2 March.
    const { lines } = plan({ ...IN_THREE, firstDueAt: '2026-01-31' }, { total: 8.2 });
    expect(lines.map(({ amount, dueAt }) => [amount, dueAt])).toEqual([
      [2.73, '2026-01-31'],
      [2.73, '2026-03-02'],
      [2.74, '2026-04-01'],
    ]);
  });

  it('ticks those that are paid at once until somebody decides otherwise', () => {
    const ticksOf = (change: Partial<FinalizeForm>) =>
      plan({ ...IN_THREE, ...change }, { total: 90 }).lines.map(({ autoSettle }) => autoSettle);
    // Only the first is due on the plan's day, so only that one is settled by the default method.
    // A card settles none by itself, but its tick holds for all three, whatever their dates.
    expect(ticksOf({})).toEqual([true, false, false]);
    expect(ticksOf({ method: 'credit_card' })).toEqual([false, false, false]);
    expect(ticksOf({ method: 'credit_card', receivesNow: true })).toEqual([true, true, true]);

    const bill = { ...NOTHING_PAID, total: 90 };
    const form = { ...createFinalizeForm(), ...IN_THREE, firstDueAt: TODAY };
    const [first, ...others] = splitIntoLines(form, bill);
    if (!first) throw new Error('the plan is empty');
    // The false that somebody set wins over the method, which would have settled this line today.
    // The others have no autoSettle of their own and are worked out as before.
    const edited = buildFinalizePlan(form, bill, [{ ...first, autoSettle: false }, ...others], NOW);
    expect(edited).toMatchObject({ receivedNow: 0, openAmount: 90 });
  });

  it('keeps those of a corrected visit due as agreed; what is paid after all is paid today', () => {
    const bill = { ...NOTHING_PAID, total: 90 };
    const agreed = ['2026-01-10', '2026-02-09', '2026-03-11'];
    // On a first bill, cash would settle what is due. Here the earlier due dates keep isStillOwed
    // true, so even the installment of January stays open.
    const form = changeFinalizeForm(createFinalizeForm({ dueDates: agreed }), { method: 'cash' });
    const lines = splitIntoLines(form, bill);
    expect(buildFinalizePlan(form, bill, lines, NOW)).toMatchObject({
      openAmount: 90,
      installments: agreed.map((dueAt) => ({ dueAt })),
    });
    const ticked = lines.map((line, place) => ({ ...line, autoSettle: place === 0 }));
    // A line that is paid has the time of its booking, an open one null. The ticked line is due on
    // 2026-01-10 but is booked at NOW, not on its due date.
    const paid = buildFinalizePlan(form, bill, ticked, NOW).installments.map((line) =>
      settlementTimeOf(line, { paymentMethod: form.method, now: NOW }),
    );
    expect(paid).toEqual([NOW, null, null]);
  });

  // The agreed gaps are 26 and 30 days, and they survive only while first date, count and interval
  // stay as they were. A new first date uses the first gap throughout: 20 March, 15 April, 11 May.
  // A new interval of 30 counts from 10 March.
  it.each<[string, Partial<FinalizeForm>, string[]]>([
    ['stand as agreed, however far apart', { method: 'check' }, ['2026-03-10', '2026-04-05', '2026-05-05']],
    ['stand where one is paid', { paymentType: 'cash_sale' }, ['2026-03-10', '2026-04-05', '2026-05-05']],
    ['follow another first one', { firstDueAt: '2026-03-20' }, ['2026-03-20', '2026-04-15', '2026-05-11']],
    ['follow another interval', { installmentIntervalDays: 30 }, ['2026-03-10', '2026-04-09', '2026-05-09']],
  ])('have days that %s', (_, change, days) => {
    const agreed = createFinalizeForm({ dueDates: ['2026-03-10', '2026-04-05', '2026-05-05'] });
    const lines = splitIntoLines(changeFinalizeForm(agreed, change), { ...NOTHING_PAID, total: 90 });
    expect(lines.map(({ dueAt }) => dueAt)).toEqual(days);
  });

  it.each<[string, FinalizeForm['method'], readonly string[]]>([
    ['a first bill', 'pix', []],
    ['one paid by card', 'credit_card', []],
    ['a debt that is two months old', 'pix', [addDays(todayLocalDate(), -60)]],
    ['one whose installments are due', 'pix', [-60, -30, 0].map((days) => addDays(todayLocalDate(), days))],
  ])('begin with what was received where a part was typed: %s', (_, method, dueDates) => {
    // The part is typed while the payment type is already immediate, and the split comes last, so
    // these cases show that splitting doesn't lose the part.
    const changes: Partial<FinalizeForm>[] = [
      { method },
      { paymentType: 'cash_sale' },
      { receivedPart: 50 },
      IN_THREE,
    ];
    const form = changes.reduce(changeFinalizeForm, createFinalizeForm({ dueDates }));
    // The 10 paid before and the 50 received make a first line of 60, and the remaining 100 is
    // halved. Of the first line only 50 is new money. The other lines stay open even where one is
    // due today, since a typed part settles the first alone.
    const bill = { ...NOTHING_PAID, total: 160, alreadyPaid: 10 };
    const plan = buildFinalizePlan(form, bill, splitIntoLines(form, bill), new Date().toISOString());
    expect(plan).toMatchObject({
      receivedNow: 50,
      openAmount: 100,
      lines: [
        // Split anew, they are counted from today.
        { amount: 60, dueAt: dueDates.length > 1 ? dueDates[0] : todayLocalDate() },
        { amount: 50 },
        { amount: 50 },
      ],
    });
  });

  it('leave one debt due on the day of the first that isn’t paid', () => {
    const agreed = { dueDates: ['2026-01-10', '2026-02-09', '2026-03-11'], paidInstallments: [30] };
    // One installment is paid, so the single bill takes the date at index 1 of the agreed ones.
    const single = changeFinalizeForm(createFinalizeForm(agreed), { billingType: 'single' });
    expect(single.firstDueAt).toBe('2026-02-09');
    // In full, this would be due today; the part of 10 on the next line brings back the day of the
    // first unpaid installment. Splitting into three again restores the first agreed date, paid or
    // not.
    const paid = changeFinalizeForm(single, { paymentType: 'cash_sale' });
    expect(changeFinalizeForm(paid, { receivedPart: 10 }).firstDueAt).toBe('2026-02-09');
    const inThree = { billingType: 'installment', installmentsCount: 3 } as const;
    expect(changeFinalizeForm(single, inThree).firstDueAt).toBe('2026-01-10');
  });

  it.each<[Partial<FinalizeForm>, number]>([
    [{ paymentType: 'cash_sale' }, 100],
    [{ method: 'pix' }, 0],
  ])('are counted from today where an old debt is paid in several from now on: %j', (change, receivedNow) => {
    // Kept at 40 days ago, the first line would be overdue and the second, 30 days on, as well.
    // Choosing PIX doesn't settle the line of today, because the debt stays owed until somebody
    // says it is paid; immediate payment settles both.
    const owed = createFinalizeForm({ dueDates: [addDays(todayLocalDate(), -40)], method: 'credit_card' });
    const form = changeFinalizeForm(changeFinalizeForm(owed, change), {
      billingType: 'installment',
      installmentsCount: 2,
    });
    const bill = { ...NOTHING_PAID, total: 100 };
    const plan = buildFinalizePlan(form, bill, splitIntoLines(form, bill), new Date().toISOString());
    expect(plan).toMatchObject({
      receivedNow,
      lines: [{ dueAt: todayLocalDate() }, { dueAt: addDays(todayLocalDate(), 30) }],
    });
  });

  // Of 330, the paid 100 is set aside and 230 is halved into 115 each; of 270, 170 gives 85 each.
  // A total of 90 is less than the paid 100, and with only 50 still counted as paid that
  // installment is no longer covered, so both are split into three equal parts.
  it.each([
    ['what a correction adds is for those that aren’t paid', 330, 100, [100, 115, 115]],
    ['and what it takes away', 270, 100, [100, 85, 85]],
    ['less than what was paid is split anew', 90, 100, [30, 30, 30]],
    ['as is what was given back since', 330, 50, [110, 110, 110]],
    ['of the same total, all stay as agreed', 300, 100, [100, 150, 50]],
  ])('keeps installments that were paid: %s', (_, total, alreadyPaid, amounts) => {
    const form = createFinalizeForm({
      dueDates: ['2026-01-10', '2026-02-09', '2026-03-11'],
      amounts: [100, 150, 50],
      paidInstallments: [100],
    });
    const lines = splitIntoLines(form, { ...NOTHING_PAID, total, alreadyPaid });
    expect(lines.map(({ amount }) => amount)).toEqual(amounts);
  });

  it('asks in equal parts for what was added to a bill that is paid', () => {
    // 765 less 245 leaves 520, so 260 for each part. The first line asks for 245 + 260 = 505, of
    // which 260 is new and due today by PIX.
    const added = plan(
      { billingType: 'installment', installmentsCount: 2 },
      { total: 765, alreadyPaid: 245 },
    );
    expect(added).toMatchObject({ receivedNow: 260, openAmount: 260 });
  });

  it('shows as paid what was paid before, and receives nothing for it again', () => {
    const bill = { ...NOTHING_PAID, total: 90, alreadyPaid: 30 };
    const form = createFinalizeForm({
      dueDates: ['2026-01-10', '2026-02-09', '2026-03-11'],
      paidInstallments: [30],
    });
    // The first line, 30, fits into the 30 paid before and gets its tick from that; the first two
    // together, 60, don't. The tick books nothing, as receivedNow counts only what is still
    // unpaid.
    expect(buildFinalizePlan(form, bill, splitIntoLines(form, bill), NOW)).toMatchObject({
      receivedNow: 0,
      openAmount: 60,
      lines: [{ autoSettle: true }, { autoSettle: false }, { autoSettle: false }],
    });
  });

  it('is refused where the lines ask for another sum', () => {
    const bill = { ...NOTHING_PAID, total: 100 };
    const form = { ...createFinalizeForm(), ...IN_THREE };
    const lines = splitIntoLines(form, bill).map((line) => ({ ...line, amount: 30 }));
    // Three lines of 30 make 90 against 100. The \s also accepts a no-break space between the
    // currency sign and the amount.
    expect(buildFinalizePlan(form, bill, lines, NOW).error).toMatch(
      /^As parcelas somam R\$\s90,00, mas o total é R\$\s100,00\.$/,
    );
  });

  it('is refused where a line lost its due date', () => {
    const bill = { ...NOTHING_PAID, total: 90 };
    const form = { ...createFinalizeForm(), ...IN_THREE };
    // The amounts still add up to 90, so the empty date is the only thing to complain about. place
    // counts from zero, the message from one.
    const lines = splitIntoLines(form, bill).map((line, place) =>
      place === 1 ? { ...line, dueAt: '' } : line,
    );
    expect(buildFinalizePlan(form, bill, lines, NOW).error).toBe('Informe o vencimento da parcela 2.');
  });

  // A part that is no number matters only if money is received now, hence no error in the second
  // row. A count of 0 is checked although the plan then treats the bill as a single one. The year
  // is checked both for a single bill and for several lines.
  it.each<[Partial<FinalizeForm>, string | undefined]>([
    [{ paymentType: 'cash_sale', receivedPart: Number.NaN }, 'Confira o valor recebido agora.'],
    [{ receivedPart: Number.NaN }, undefined],
    [{ billingType: 'installment', installmentsCount: 0 }, 'Confira a quantidade de parcelas.'],
    [{ firstDueAt: '2099-03-10' }, 'Confira o ano do vencimento da parcela 1.'],
    [{ ...IN_THREE, firstDueAt: '2099-03-10' }, 'Confira o ano do vencimento da parcela 1.'],
  ])('waits where a number that is asked for can’t be: %j', (change, error) => {
    expect(plan(change, { total: 90 }).error).toBe(error);
  });

  it('calls no installments "À vista", and keeps what somebody wrote', () => {
    const choose = (billingType: FinalizeForm['billingType'], form = createFinalizeForm()) =>
      changeFinalizeForm(form, { billingType });
    expect(choose('installment').paymentCondition).toBe('');
    // Going to installments emptied the wording, and going back fills it in only because it is
    // empty.
    expect(choose('single', choose('installment')).paymentCondition).toBe('À vista');
    const written = createFinalizeForm({ paymentCondition: '30/60/90' });
    expect(choose('installment', written).paymentCondition).toBe('30/60/90');
  });

  it('keeps edited lines until the terms change that they were made for', () => {
    const bill = { ...NOTHING_PAID, total: 100 };
    const form = createFinalizeForm();
    const before = identifyFinalizePlan(form, bill);
    // Notes aren't part of the key, so lines edited by hand survive them; the count and the total
    // are, and a change to either makes those lines outdated.
    expect(identifyFinalizePlan(changeFinalizeForm(form, { notes: 'Ligar antes' }), bill)).toBe(before);
    expect(identifyFinalizePlan(changeFinalizeForm(form, { installmentsCount: 3 }), bill)).not.toBe(before);
    expect(identifyFinalizePlan(form, { ...bill, total: 90 })).not.toBe(before);
  });

  it('keeps an installment that was ticked as paid when the others’ method is chosen after it', () => {
    const bill = { ...NOTHING_PAID, total: 90 };
    const form = createFinalizeForm({ dueDates: ['2026-01-10', '2026-02-09'], method: 'credit_card' });
    const [first, ...others] = splitIntoLines(form, bill);
    if (!first) throw new Error('the plan is empty');
    const edited: EditedLine[] = [{ ...first, autoSettle: true, paymentMethod: 'cash' }, ...others];
    const changed = changeFinalizeForm(form, { method: 'check' });
    // The method is left out of the key on purpose of this case: the edited lines hold, and one
    // without a method of its own takes the form's. The first keeps cash and its tick, so 45 of 90
    // is received, while the second becomes a cheque and stays owed.
    expect(identifyFinalizePlan(changed, bill)).toBe(identifyFinalizePlan(form, bill));
    expect(buildFinalizePlan(changed, bill, edited, NOW)).toMatchObject({
      receivedNow: 45,
      lines: [{ paymentMethod: 'cash' }, { paymentMethod: 'check' }],
    });
  });
});
