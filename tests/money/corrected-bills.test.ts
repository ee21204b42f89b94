/*
 * Tests here play a list of steps against a front desk opened afresh, and most of what they check
 * is the reading taken once the last step is done. Usually one list makes a mistake and corrects
 * it, while a second list does the thing rightly, and both readings have to be equal. The desk is
 * the only state that steps share, so their order is the order of the story. Cases for visits and
 * batches are crossed with payments that come before or after the correction. Where no second run
 * is needed, the reading is compared with fixed values.
 */
import { expect, it } from 'vitest';
import type { BatchCloseFinancialForm } from '@/encounters/domain/model/batch-review.ts';
import { type PaymentEntry, Reception, SHARED_HORSE, type VisitEntry } from './reception.ts';

/*
 * People mistype a visit, a batch or a payment, and correct it. Whatever counts afterwards has to be what stands when all of
 * it was entered rightly at once.
 */

const LATER = { firstDueAt: '2026-03-30' };
/**
 * Amounts are strings with a decimal comma, as somebody would type them. The two lines come to 2 ×
 * 100 + 79,99 = 279,99 before distance and discount.
 */
const VISIT: VisitEntry = {
  lines: { consulta: ['2', '100'], exame: ['1', '79,99'] },
  km: '10',
  discount: ['7,5', 'percent'],
};
/**
 * Each entry differs from VISIT in one thing. The exam is dropped by replacing the lines as a
 * whole; the first entry spreads them again because it has to keep the exam.
 */
const MISTYPED: Record<string, VisitEntry> = {
  'ten times the quantity': { ...VISIT, lines: { ...VISIT.lines, consulta: ['20', '100'] } },
  'an exam too few': { ...VISIT, lines: { consulta: ['2', '100'] } },
  'a discount in reais': { ...VISIT, discount: ['7,5', 'value'] },
  'the name of another client': { ...VISIT, client: 'bruno' },
};
/**
 * The keys end up in the test titles. The empty list matters to the crossing below, which gives it
 * one case instead of two.
 */
const PAID: Record<string, readonly PaymentEntry[]> = {
  nothing: [],
  'a part, twice': [{ amount: '80' }, { amount: '33,34', method: 'cash', receivedAt: '2026-03-09' }],
  'a part, with a discount': [{ amount: '80', discountAmount: '12' }],
  'too much': [{ amount: '400' }],
};

/**
 * The result is unknown so that a step may return anything, as tell() ignores it.
 */
type Story = (desk: Reception) => Promise<unknown>;

/**
 * Every call opens its own desk, so two runs in one test can't affect each other. Steps are
 * awaited one by one because later ones build on what earlier ones left.
 */
async function tell(...stories: readonly Story[]) {
  const desk = await Reception.open();
  for (const story of stories) await story(desk);
  return desk.read();
}

const payAll =
  (payments: readonly PaymentEntry[]): Story =>
  async (desk) => {
    for (const payment of payments) await desk.pay('A', payment);
  };

/** Money comes in before the mistake is found, or after. */
function crossWithPayments<Mistake>(mistakes: Readonly<Record<string, Mistake>>) {
  // One list of payments goes wholly to before or wholly to after. With nothing paid the two would
  // be the same, so only false is kept: each mistake gives 1 + 3 × 2 = 7 cases, 28 for the four
  // mistyped visits.
  return Object.entries(mistakes).flatMap(([mistake, wrong]) =>
    Object.entries(PAID).flatMap(([paid, payments]) =>
      (payments.length > 0 ? [true, false] : [false]).map((isPaidFirst) => ({
        ...{ mistake, wrong, paid, isPaidFirst },
        before: isPaidFirst ? payments : [],
        after: isPaidFirst ? [] : payments,
      })),
    ),
  );
}

it.each(crossWithPayments(MISTYPED))(
  'bills a visit as if it had never had $mistake, paid $paid, before that was corrected: $isPaidFirst',
  async ({ wrong, before, after }) => {
    const bill =
      (entry: VisitEntry): Story =>
      async (desk) => {
        await desk.enter('A', entry);
        await desk.close('A', LATER);
      };
    // This relies on the visit having been closed. The last step passes no terms, so the due date
    // given at the first closing has to survive the reopening for both runs to agree.
    const correct: Story = async (desk) => {
      await desk.reopen('A');
      await desk.correct('A', VISIT);
      // By the terms that it then proposes.
      await desk.close('A', {});
    };
    // One of before and after is always empty, so the right run makes the same payments in the
    // same order, all after its only bill.
    const corrected = await tell(bill(wrong), payAll(before), correct, payAll(after));
    expect(corrected).toEqual(await tell(bill(VISIT), payAll([...before, ...after])));
  },
);

/**
 * An id belongs in one of the two lists: those in together share one closing, those in alone are
 * closed singly.
 */
interface Billing {
  together: readonly string[];
  alone: readonly string[];
  terms: Partial<BatchCloseFinancialForm>;
  /** As they were typed, where that was wrong. */
  visits?: Readonly<Record<string, VisitEntry>>;
}
const TERMS = {
  discountMode: 'percent',
  discountValue: 7.5,
  discountReason: 'Mensalista',
  ...LATER,
} as const;
const VISITS: Readonly<Record<string, VisitEntry>> = {
  A: VISIT,
  B: { lines: { consulta: ['1', '150,01'] } },
  C: { lines: { consulta: ['0,333', '99,99'] } },
};
const BATCH: Billing = { together: ['A', 'B'], alone: ['C'], terms: TERMS };

it.each(
  crossWithPayments<Billing>({
    'a visit too many': { ...BATCH, together: ['A', 'B', 'C'], alone: [] },
    'a visit too few': { ...BATCH, together: ['A'], alone: ['C'] },
    'no visit at all': { ...BATCH, together: [], alone: ['A', 'B', 'C'] },
    'a discount in reais': { ...BATCH, terms: { ...TERMS, discountMode: 'amount' } },
    'a wrong price': { ...BATCH, visits: { B: { lines: { consulta: ['1', '1500'] } } } },
    'a visit of another client': {
      ...{ ...BATCH, together: ['B'], alone: ['A', 'C'] },
      visits: { A: { ...VISIT, client: 'bruno' } },
    },
  }),
)(
  'bills a batch as if it had never had $mistake, paid $paid, before that was corrected: $isPaidFirst',
  async ({ wrong, before, after }) => {
    const enter =
      (visits: Billing['visits'] = {}): Story =>
      async (desk) => {
        // An override replaces the whole entry of its id, not single fields. Without overrides the
        // visits are entered as they should be.
        for (const [id, entry] of Object.entries({ ...VISITS, ...visits })) await desk.enter(id, entry);
      };
    const bill =
      ({ together, alone, terms }: Billing): Story =>
      async (desk) => {
        // The case without any visit in the batch gets here with an empty list and must not close
        // a batch of none.
        if (together.length > 0) await desk.closeBatch(together, terms);
        for (const id of alone) {
          await desk.takeOutOfBatch(id);
          await desk.close(id, LATER);
        }
      };
    const correct: Story = async (desk) => {
      // All three are reopened before the first is corrected, so no entry changes while another
      // visit of the same batch is still closed.
      for (const id of Object.keys(VISITS)) await desk.reopen(id);
      for (const [id, entry] of Object.entries(VISITS)) await desk.correct(id, entry);
    };
    const corrected = await tell(
      ...[enter(wrong.visits), bill(wrong), payAll(before)],
      ...[correct, bill(BATCH), payAll(after)],
    );
    expect(corrected).toEqual(await tell(enter(), bill(BATCH), payAll([...before, ...after])));
  },
);

it.each<[string, (desk: Reception, terms: typeof LATER | object) => Promise<void>]>([
  ['is closed alone', (desk, terms) => desk.close('C', terms)],
  [
    'is taken out and closed alone',
    async (desk, terms) => {
      await desk.takeOutOfBatch('C');
      await desk.close('C', terms);
    },
  ],
  ['is closed in a batch of its own', (desk, terms) => desk.closeBatch(['C'], terms)],
])('leaves a visit owed that its corrected batch left out, where it %s', async (_how, closeC) => {
  const enter: Story = async (desk) => {
    for (const id of ['A', 'C']) await desk.enter(id, VISITS[id] ?? VISIT);
  };
  // Only A is reopened, yet C has to end up owed as well. The empty terms must bring back the due
  // date that the right run states outright.
  const corrected = await tell(
    enter,
    (desk) => desk.closeBatch(['A', 'C'], LATER),
    (desk) => desk.reopen('A'),
    (desk) => desk.closeBatch(['A'], {}),
    (desk) => closeC(desk, {}),
  );
  const right = await tell(
    enter,
    (desk) => desk.closeBatch(['A'], LATER),
    (desk) => closeC(desk, LATER),
  );
  expect(corrected).toEqual(right);
});

const PAYMENT: PaymentEntry = { amount: '120' };

it.each<[string, PaymentEntry]>([
  ['a digit too few', { amount: '12' }],
  ['a digit too many', { amount: '1.200' }],
  ['interest in it', { amount: '400', excess: 'apply_as_interest' }],
  ['another method and day', { amount: '120', method: 'cash', receivedAt: '2026-03-02' }],
])('counts a payment as if it had never had %s, though another came meanwhile', async (_mistake, wrong) => {
  const bill: Story = async (desk) => {
    await desk.enter('A', VISIT);
    await desk.close('A', { ...LATER, billingType: 'installment', installmentsCount: 3 });
  };
  const other = payAll([{ amount: '50' }]);
  const correct: Story = async (desk) => {
    // What pay returns identifies the payment, so that giveBack picks the wrong one and leaves the
    // 50 that came in between.
    const paid = await desk.pay('A', wrong);
    await other(desk);
    await desk.giveBack('A', (name) => name === paid);
    await desk.pay('A', PAYMENT);
  };
  // The right run pays 120 and then 50, the corrected one has them the other way round, so the
  // reading may not depend on that order.
  expect(await tell(bill, correct)).toEqual(await tell(bill, payAll([PAYMENT]), other));
});

it('gives credit back to whose it was, also where its bill turned out to be of somebody else', async () => {
  const enter: Story = async (desk) => {
    await desk.enter('A', VISIT);
    await desk.close('A', LATER);
    await desk.pay('A', { amount: '400' });
  };
  // It corrects B instead of entering it, so the same step can bill B a second time; begin has to
  // have entered it first.
  const bill =
    (entry: VisitEntry): Story =>
    async (desk) => {
      await desk.correct('B', entry);
      await desk.close('B', LATER);
    };
  const begin: Story = (desk) => desk.enter('B', VISIT);
  const spend: Story = (desk) => desk.useCredit('B');
  const reopen: Story = (desk) => desk.reopen('B');
  const giveBack: Story = (desk) => desk.giveBack('B');
  const ofBruno = { ...VISIT, client: 'bruno' } as const;
  const corrected = await tell(enter, begin, bill(VISIT), spend, reopen, bill(ofBruno), giveBack);
  expect(corrected.credits).toEqual((await tell(enter, begin, bill(ofBruno))).credits);
});

it.each<[string, Story]>([
  [
    'got back what was paid',
    async (desk) => {
      await desk.pay('A', PAYMENT);
      await desk.giveBack('A');
    },
  ],
  ['had the bill cancelled', (desk) => desk.cancelBills('A')],
])('leaves a visit owed that turns out to be of another client than who %s', async (_settled, settle) => {
  const { bills, cash } = await tell(
    (desk) => desk.enter('A', { ...VISIT, client: 'bruno' }),
    (desk) => desk.close('A', LATER),
    settle,
    (desk) => desk.reopen('A'),
    (desk) => desk.correct('A', VISIT),
    (desk) => desk.close('A', {}),
  );
  const right = await tell(
    (desk) => desk.enter('A', VISIT),
    (desk) => desk.close('A', LATER),
  );
  // Cancelled bills are dropped from the corrected run only, since the right run cancels none.
  expect(bills.filter(({ status }) => status !== 'cancelled')).toEqual(right.bills);
  expect(cash).toEqual([]);
});

it('bills all owners of a horse, also where another one had been chosen', async () => {
  const ofBoth = { ...VISIT, animal: SHARED_HORSE };
  const bill: Story = (desk) => desk.close('A', LATER);
  const corrected = await tell(
    (desk) => desk.enter('A', VISIT),
    bill,
    (desk) => desk.reopen('A'),
    (desk) => desk.correct('A', ofBoth),
    bill,
  );
  expect(corrected).toEqual(await tell((desk) => desk.enter('A', ofBoth), bill));
});

it('takes no money as received that the owners of a horse owed before their visit was corrected', async () => {
  const corrected = await tell(
    (desk) => desk.enter('A', { ...VISIT, animal: SHARED_HORSE }),
    (desk) => desk.close('A', LATER),
    (desk) => desk.reopen('A'),
    (desk) => desk.cancelBills('A'),
    (desk) => desk.close('A', {}),
  );
  // Nobody paid in this story, so a single cash row would be money made up by the cancelling.
  expect(corrected.cash).toEqual([]);
});

type Close = (desk: Reception, terms: object) => Promise<void>;
/**
 * The names of these two constants show up in test titles through $close.name.
 */
const closeAlone: Close = (desk, terms) => desk.close('A', terms);
const closeTogether: Close = (desk, terms) => desk.closeBatch(['A', 'B'], terms);
const enterTwo: Story = async (desk) => {
  for (const id of ['A', 'B']) await desk.enter(id, { lines: { consulta: ['6', '100'] } });
};

// Alone, 6 × 100 = 600 makes installments of 200, so the amounts pay half of one, exactly one, one
// and a half, and two and a half. The batch doubles the total.
it.each(
  ['100', '200', '300', '500'].flatMap((amount) => [
    [amount, 'alone', closeAlone] as const,
    [amount, 'in a batch', closeTogether] as const,
  ]),
)(
  'goes on asking for the rest of three installments as agreed, R$ %s paid, however often their visit is corrected: %s',
  async (amount, _how, close) => {
    const readParts = async (...stories: readonly Story[]) => {
      const { bills } = await tell(
        enterTwo,
        (desk) => close(desk, { ...LATER, billingType: 'installment', installmentsCount: 3 }),
        (desk) => desk.pay('A', { amount }),
        ...stories,
      );
      return bills.map(({ openParts }) => openParts);
    };
    const correct: Story = async (desk) => {
      await desk.reopen('A');
      await close(desk, {});
    };
    // Correcting twice shows a drift that a single round might hide.
    expect(await readParts(correct, correct)).toEqual(await readParts());
  },
);

const WAYS: readonly Close[] = [closeAlone, closeTogether];
/**
 * The second settles 190 + 10 = 200, one whole installment of a visit closed alone; the first
 * leaves one half paid.
 */
const SETTLED: readonly PaymentEntry[] = [{ amount: '100' }, { amount: '190', discountAmount: '10' }];
const CHANGED = [
  { price: '720', terms: {} },
  { price: '450', terms: {} },
  { price: '600', terms: { firstDueAt: '2026-04-05' } },
];

it.each(
  WAYS.flatMap((close) =>
    SETTLED.flatMap((payment) => CHANGED.map((change) => ({ close, payment, ...change }))),
  ),
)(
  'asks for the same installments when a corrected visit is closed once more, paid $payment, corrected to R$ $price $terms: $close.name',
  async ({ close, payment, price, terms }) => {
    const readParts = async (...stories: readonly Story[]) => {
      const { bills } = await tell(
        enterTwo,
        (desk) => close(desk, { ...LATER, billingType: 'installment', installmentsCount: 3 }),
        (desk) => desk.pay('A', payment),
        (desk) => desk.reopen('A'),
        (desk) => desk.correct('A', { lines: { consulta: ['1', price] } }),
        (desk) => close(desk, terms),
        ...stories,
      );
      return bills.map(({ openParts }) => openParts);
    };
    // No terms are passed here even where the closing before moved the due date to 2026-04-05, so
    // that newer date has to be the one kept.
    const again = await readParts(
      (desk) => desk.reopen('A'),
      (desk) => close(desk, {}),
    );
    expect(again).toEqual(await readParts());
  },
);

it.each<Partial<BatchCloseFinancialForm>>([{ collectionMode: 'receive_now' }, { settlementMode: 'auto' }])(
  'counts what is paid as an overdue batch is closed again as received on that day: %o',
  async (received) => {
    const { cash } = await tell(
      enterTwo,
      (desk) => closeTogether(desk, { firstDueAt: '2026-02-10' }),
      (desk) => desk.reopen('A'),
      (desk) => closeTogether(desk, received),
    );
    // Two visits of 600 make 1200, counted in March although the batch was due in February.
    expect(cash).toEqual([['2026-03 pix', 1200]]);
  },
);
