/*
 * Runs small sets of records through `buildManagementReport` and compares revenue, cost, money
 * received and money still open with sums that can be done by hand. `report` supplies one visit in
 * March with one line and one charge, so a test names only what differs from that. Many cases are
 * read on two bases: by competence, where the visit's date counts, and by cash, where the
 * payment's date counts. The later tests turn to what goods cost and how their lines merge into
 * rows, and the last one narrows a finished report with `applyReportFilters`.
 */
import { aCharge, anEncounter, anEncounterItem, aPayment, aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeEncounterItem } from '@/encounters/domain/model/item.ts';
import { createClientCredit } from '@/finance/model/receivables.ts';
import { buildManagementReport } from './management-report.ts';
import type { ReportInput, ReportPeriod } from './report.ts';
import { applyReportFilters } from './report-filters.ts';

const MARCH: ReportPeriod = { startDate: '2026-03-01', endDate: '2026-03-31', basis: 'competence' };
/**
 * The same days on the other basis, so that a difference between two results comes from the basis
 * alone.
 */
const BY_CASH: ReportPeriod = { ...MARCH, basis: 'cash' };

const visit = anEncounter({ id: 'visit', status: 'completed', encounterDate: '2026-03-10' });
/**
 * The cost is 40 % of the price, a ratio that returns in the cash figures: 50 paid carries a cost
 * of 20, and 60 paid a cost of 24.
 */
const consultation = anEncounterItem({ id: 'line', encounterId: 'visit', unitPrice: 100, referenceCost: 40 });
const charge = aCharge({ id: 'charge', encounterId: 'visit', total: 100 });
/**
 * `more` is spread last and may set an id, a charge, a method or an entry type.
 */
const paid = (amount: number, receivedAt = '2026-03-12', more = {}) =>
  aPayment({ amount, receivedAt, ...more });

/**
 * A list given in `input` replaces the default list whole; nothing is merged. A test that adds a
 * line has to pass `consultation` again if it should still count.
 */
function report(input: Partial<ReportInput>) {
  return buildManagementReport({
    period: MARCH,
    encounters: [visit],
    encounterItems: [consultation],
    charges: [charge],
    payments: [],
    products: [],
    services: [],
    exams: [],
    ...input,
  });
}

it('counts by competence what was done, and by cash the part that was paid', () => {
  // Done in February and paid in March: by cash the visit belongs to March, by competence March
  // has no rows.
  const february = { ...visit, encounterDate: '2026-02-28' };
  const halfPaid = { charges: [{ ...charge, paidAmount: 50 }], payments: [paid(50)] };
  expect(report(halfPaid).summary).toMatchObject({
    netRevenue: 100,
    costAmount: 40,
    receivedAmount: 50,
    openReceivableAmount: 50,
    salesCount: 1,
  });
  // Half of the charge is paid, so half of the revenue and half of the cost count: 50 less 20
  // leaves 30.
  const byCash = report({ ...halfPaid, encounters: [february], period: BY_CASH });
  expect(byCash.summary).toMatchObject({
    netRevenue: 50,
    costAmount: 20,
    grossProfit: 30,
    receivedAmount: 50,
  });
  // The payment decides whether the sale counts in the period, but the series still places it on
  // the day of the visit.
  expect(byCash.timeSeries.map(({ date }) => date)).toEqual(['2026-02-28']);
  expect(report({ ...halfPaid, encounters: [february] }).rows).toEqual([]);
});

// A quote or a deleted line is no sale, so nothing waits to be billed. With its charge cancelled
// the line still stands, and its whole 100 is billed to nobody.
it.each([
  ['a quote', { encounters: [{ ...visit, status: 'quote' as const }] }, 0],
  ['a deleted line', { encounterItems: [{ ...consultation, deletedAt: '2026-03-11' }] }, 0],
  ['a visit without a living charge', { charges: [{ ...charge, cancelledAt: '2026-03-11' }] }, 100],
])('knows what to do with %s', (_name, input, unbilledAmount) => {
  expect(report(input).summary.unbilledAmount).toBe(unbilledAmount);
});

it('takes the discount that was given when the bill was settled, but not one that old charges only seem to have', () => {
  // The line is worth 100 and the total is 90: the gap of 10 is a discount.
  const settled = { ...charge, netAmount: 100, totalAmount: 90 };
  expect(report({ charges: [settled] }).summary).toMatchObject({ netRevenue: 90, discountAmount: 10 });
  // Here the total of 100 covers the line in full, so the gap to the net amount of 130 must not be
  // taken for a discount.
  const billedAnew = { ...charge, netAmount: 130, totalAmount: 100 };
  expect(report({ charges: [billedAnew] }).summary).toMatchObject({ netRevenue: 100, discountAmount: 0 });
});

it.each([
  ['nothing else', 0],
  ['interest', 10],
])('earns what was billed to the cent, where lines round up and a payment brought %s', (_name, interest) => {
  // Each line is worth 0.495. Rounded one by one they would make 1.50, added up first they make
  // 1.485 and so 1.49, which is what was billed. Interest raises the total to 11.49 and must leave
  // the revenue alone.
  const lines = ['a', 'b', 'c'].map((id) => ({ ...consultation, id, unitPrice: 0.33, quantity: 1.5 }));
  const billed = {
    ...aCharge({ ...charge, grossAmount: 1.49, netAmount: 1.49 }),
    totalAmount: 1.49 + interest,
  };
  expect(report({ encounterItems: lines, charges: [billed] }).summary.netRevenue).toBe(1.49);
});

it('takes what a discount leaves of its worth beyond the goods off the road', () => {
  // The road is worth 10 km at 8, so 80, and the goods 10. A discount of 20 uses up the goods and
  // takes the remaining 10 from the road, which leaves 70.
  const far = { ...visit, kmRidden: 10, kmRateApplied: 8 };
  const cheap = { ...consultation, unitPrice: 10, totalPrice: 10 };
  const batch = aCharge({
    id: 'charge',
    encounterId: 'visit',
    batchCloseId: 'batch',
    grossAmount: 90,
    discountAmount: 20,
    total: 70,
  });
  const { netRevenue } = report({ encounters: [far], encounterItems: [cheap], charges: [batch] }).summary;
  expect(netRevenue).toBe(70);
});

it('counts by cash no more than was paid while a visit is corrected whose bill still stands', () => {
  // The lines now make 160 while the charge still says 100. Applying the paid half of the charge
  // to the lines would count 80 by cash, though only 50 came in; by competence the full 160
  // counts.
  const forgotten = { ...consultation, id: 'vaccine', unitPrice: 60, totalPrice: 60 };
  const input = { encounterItems: [consultation, forgotten], payments: [paid(50)] };
  expect(report({ ...input, period: BY_CASH }).summary).toMatchObject({ netRevenue: 50 });
  expect(report(input).summary).toMatchObject({ netRevenue: 160 });
});

it('adds up the charges of an animal with two owners', () => {
  // The shared group id marks both charges as parts of one bill. Ana has paid her 60, so what is
  // open is Rui's 40, on either basis.
  const share = { encounterId: 'visit', ownerSplitGroupId: 'split' };
  const charges = [
    aCharge({ id: 'ana', total: 60, paidAmount: 60, ...share }),
    aCharge({ id: 'rui', total: 40, ...share }),
  ];
  const payments = [paid(60, '2026-03-12', { chargeId: 'ana' })];
  const figures = { receivedAmount: 60, openReceivableAmount: 40 };
  expect(report({ charges, payments }).summary).toMatchObject({ netRevenue: 100, ...figures });
  expect(report({ charges, payments, period: BY_CASH }).summary).toMatchObject({
    netRevenue: 60,
    ...figures,
  });
});

it('counts nothing of a bill that its payments let off whole', () => {
  // This charge hides the shared one inside the test. No payment is passed in, so the zero total
  // and the recorded difference have to be enough.
  const charge = aCharge({ encounterId: 'visit', totalAmount: 0, paymentDifferences: { payment: -100 } });
  expect(report({ charges: [charge] }).summary).toMatchObject({ netRevenue: 0, openReceivableAmount: 0 });
});

it('takes off what one owner was let off, though another paid interest', () => {
  const share = { encounterId: 'visit', ownerSplitGroupId: 'split' };
  // Ana was let off 3 and Rui paid 30 on top. Set against each other, 127 asked for 100 would hide
  // the 3; taken charge by charge the revenue is 97.
  const charges = [
    aCharge({ id: 'ana', total: 57, grossAmount: 60, netAmount: 60, ...share }),
    aCharge({ id: 'rui', total: 70, grossAmount: 40, netAmount: 40, ...share }),
  ];
  expect(report({ charges }).summary.netRevenue).toBe(97);
});

it('tells what nobody is asked for any more, once an owner has no share in the bill', () => {
  const share = { encounterId: 'visit', ownerSplitGroupId: 'split' };
  const charges = [
    aCharge({ id: 'ana', total: 60, status: 'cancelled', ...share }),
    aCharge({ id: 'rui', total: 40, paidAmount: 40, ...share }),
  ];
  // By competence the work is still worth 100, of which Ana's cancelled 60 is asked of nobody. By
  // cash only Rui's 40 exists, so nothing shows as unbilled.
  const input = { charges, payments: [paid(40, '2026-03-12', { chargeId: 'rui' })] };
  expect(report(input).summary).toMatchObject({ netRevenue: 100, receivedAmount: 40, unbilledAmount: 60 });
  const byCash = report({ ...input, period: BY_CASH }).summary;
  expect(byCash).toMatchObject({ netRevenue: 40, receivedAmount: 40, unbilledAmount: 0 });
});

it("takes a visit's own discount off its own lines before a batch shares its discount", () => {
  // The batch charge is given no `encounterId`; the visits name it through their snapshots
  // instead.
  const named = { ...anEncounter().financialSnapshot, chargeId: 'charge' } as typeof visit.financialSnapshot;
  const inBatch = { ...visit, status: 'batch_finalized' as const, financialSnapshot: named };
  // Its own 10 % brings this visit to 90 before the batch is shared out. The batch discount of 19
  // is a tenth of 190, so it takes 10 from the first visit and 9 from this one: 90 and 81.
  const discounted = { ...inBatch, id: 'discounted', discountAmount: 10, discountType: 'percent' as const };
  const lines = [
    consultation,
    { ...consultation, id: 'other', encounterId: 'discounted', catalogItemId: 'other' },
  ];
  const batch = aCharge({
    id: 'charge',
    batchCloseId: 'batch',
    grossAmount: 190,
    discountAmount: 19,
    netAmount: 171,
    total: 171,
  });
  const { rows } = report({ encounters: [inBatch, discounted], encounterItems: lines, charges: [batch] });
  expect(rows.map(({ netRevenue }) => netRevenue)).toEqual([90, 81]);
});

it("counts a client's credit as money once, when it was paid in, though it pays the charge", () => {
  // Both payments settle the charge, so the revenue is 100, but the 70 is money that came in
  // earlier: only 30 is received, in a single cash book entry.
  const payments = [paid(30), paid(70, '2026-03-12', { method: 'client_credit' })];
  const byCash = report({ payments, charges: [{ ...charge, paidAmount: 100 }], period: BY_CASH });
  expect(byCash.summary).toMatchObject({ netRevenue: 100, receivedAmount: 30 });
  expect(byCash.cashBook.summary).toMatchObject({ totalInflow: 30, entryCount: 1 });
});

// The charge of 100 caps what payments can earn, and earlier ones fill it first. 150 in February
// leaves nothing for March; 80 in February leaves 20 of March's 70. A reversal counts in its own
// month, hence -50.
it.each([
  ['more than the charge in an earlier month', [paid(150, '2026-02-20')], 0],
  ['too much, over two months', [paid(80, '2026-02-20'), paid(70)], 20],
  ['and taken back', [paid(50, '2026-02-20'), paid(-50, '2026-03-05', { entryType: 'reversal' })], -50],
])('counts by cash what was paid %s', (_name, payments, netRevenue) => {
  expect(report({ payments, period: BY_CASH }).summary.netRevenue).toBe(netRevenue);
});

it.each([
  ['brought interest', 10, { netRevenue: 60, discountAmount: 0 }],
  ['was let off a part', -10, { netRevenue: 50, discountAmount: 10 }],
])(
  'leaves by cash what was paid in its month as it was once a later payment %s',
  (_name, difference, rest) => {
    // The difference is stored under the id of the payment that caused it, which lets the report
    // place it in that payment's month.
    const settled = {
      netAmount: 100,
      totalAmount: 100 + difference,
      paymentDifferences: { late: difference },
    };
    // The second payment is 70 with interest and 50 with a part let off, yet it settles the same
    // 60 of the bill in both cases.
    const payments = [paid(40, '2026-02-20'), paid(60 + difference, '2026-03-12', { id: 'late' })];
    const february = { startDate: '2026-02-01', endDate: '2026-02-28', basis: 'cash' as const };
    const summaryOf = (period: ReportPeriod) =>
      report({ charges: [{ ...charge, ...settled }], payments, period }).summary;
    // February has to read the same in both cases: 40 of 100 was paid, with 40 % of it as cost.
    // What happens in March must not reach back.
    const paidFirst = { grossRevenue: 40, netRevenue: 40, costAmount: 16, grossProfit: 24 };
    expect(summaryOf(february)).toMatchObject(paidFirst);
    expect(summaryOf(BY_CASH)).toMatchObject({ grossRevenue: 60, costAmount: 24, ...rest });
  },
);

it('takes what a payment let off from the goods by cash, not from the road to them', () => {
  // Of the net 200, the line makes 100 and the road 50 km at 2 the other 100. The 10 let off
  // lowers the line to 90 and leaves the road whole.
  const settled = { ...charge, netAmount: 200, totalAmount: 190, paymentDifferences: { payment: -10 } };
  const far = { ...visit, kmRidden: 50, kmRateApplied: 2 };
  const payments = [paid(190, '2026-03-12', { id: 'payment' })];
  const { summary } = report({ encounters: [far], charges: [settled], payments, period: BY_CASH });
  expect(summary).toMatchObject({ travelRevenue: 100, serviceRevenue: 90, discountAmount: 10 });
});

it('adds up by cash to what was paid and what went back, month by month and in all', () => {
  const payments = [
    paid(50, '2026-01-20'),
    paid(-50, '2026-02-05', { entryType: 'reversal' }),
    paid(100.05, '2026-03-05'),
  ];
  // Three equal lines make 100.05 together. A payment of 50 does not divide evenly among them:
  // 16.67 each would add up to 50.01, so the shares have to be fitted to the payment.
  const encounterItems = ['a', 'b', 'c'].map((id) => ({ ...consultation, id, unitPrice: 33.35 }));
  const charges = [aCharge({ id: 'charge', encounterId: 'visit', total: 100.05 })];
  const read = (first: string, last = first) => {
    const period = { startDate: `2026-${first}-01`, endDate: `2026-${last}-31`, basis: 'cash' as const };
    const { netRevenue, receivedAmount } = report({ payments, encounterItems, charges, period }).summary;
    return [netRevenue, receivedAmount];
  };
  // The months are read one by one and then together; 50 and -50 cancel out, which leaves 100.05
  // for the whole span.
  expect([read('01'), read('02'), read('03'), read('01', '03')]).toEqual(
    [50, -50, 100.05, 100.05].map((amount) => [amount, amount]),
  );
});

it('counts money that became credit as revenue where it was used, and as received where it came in', () => {
  const credit = createClientCredit({
    id: 'credit',
    clientId: 'client_ana',
    clientName: 'Ana',
    originChargeId: 'charge',
    originEncounterId: 'visit',
    amount: 100,
    reason: '',
    now: '2026-03-13T12:00:00.000Z',
  });
  const other = { ...visit, id: 'other' };
  // Of the 300 paid, 100 became credit and was used on the second visit. Revenue is 200 here and
  // 100 there; received is the 300 that came in, without counting the credit payment again.
  const corrected = report({
    period: BY_CASH,
    encounters: [visit, other],
    encounterItems: [
      { ...consultation, unitPrice: 300 },
      { ...consultation, id: 'line2', encounterId: 'other' },
    ],
    charges: [
      { ...charge, totalAmount: 300, paidAmount: 200 },
      aCharge({ id: 'charge2', encounterId: 'other' }),
    ],
    payments: [paid(300), paid(100, '2026-03-14', { chargeId: 'charge2', method: 'client_credit' })],
    clientCredits: [credit],
  });
  expect(corrected.summary).toMatchObject({ netRevenue: 300, receivedAmount: 300 });

  // The charge of 100 was already settled in February, so the whole 500 of March turned into
  // credit: money received, but no revenue yet.
  const settled = {
    payments: [paid(100, '2026-02-20'), paid(500)],
    clientCredits: [{ ...credit, amount: 500 }],
  };
  const figures = { netRevenue: 0, receivedAmount: 500 };
  expect(report({ ...settled, period: BY_CASH }).summary).toMatchObject(figures);
  // The same must hold once the visit is cancelled and its charge stands at zero: the 500 still
  // came in.
  const cancelled = { ...visit, status: 'cancelled' as const };
  const freed = {
    ...settled,
    encounters: [cancelled],
    charges: [{ ...charge, totalAmount: 0, netAmount: 0, grossAmount: 0 }],
  };
  expect(report({ ...freed, period: BY_CASH }).summary).toMatchObject(figures);
});

it('finds the money of a visit that has nothing but kilometres', () => {
  // The visit is given no rate here, so the report's own 2.5 per km applies: 10 km make 25. With
  // no lines at all, the payment and the open 15 have only the road to belong to.
  const ride = { ...visit, kmRidden: 10 };
  const input = { encounters: [ride], encounterItems: [], kmRatePerKm: 2.5 };
  const billed = report({
    ...input,
    charges: [aCharge({ id: 'charge', encounterId: 'visit', total: 25, paidAmount: 10 })],
    payments: [paid(10)],
  });
  expect(billed.summary).toMatchObject({ travelRevenue: 25, receivedAmount: 10, openReceivableAmount: 15 });
  expect(report({ ...input, charges: [] }).summary).toMatchObject({ netRevenue: 25, unbilledAmount: 25 });
});

/**
 * The lot costs 120 by now while the product still says 80. A cost of 24 instead of 16 for ten
 * millilitres would show that the lot's present price was used.
 */
const dearerByNow = normalizeProductBatch({ batchNumber: 'L1', unitCost: 120 }, '2026-01-05T12:00:00.000Z');
const bottle = aProduct({
  ...{ id: 'bottle', name: 'Flunixin 50 mL', realCost: 80, avgCost: 80 },
  batches: [dearerByNow],
});
/**
 * Sold by the millilitre, 50 to a bottle: 10 of them are 0.2 bottle, sold for 30.
 */
const sold = anEncounterItem({
  id: 'sold',
  encounterId: 'visit',
  type: 'product',
  catalogItemId: 'bottle',
  catalogItemName: 'Flunixin',
  unitPrice: 3,
  quantity: 10,
  saleUnitConversionFactorToBase: 50,
});
/**
 * Quantities and costs are in bottles here, not millilitres. The `deviceId` matters: with it
 * `movementCostOf` takes the cost written on the movement, without it the lot's 120 would come
 * first.
 */
const moved = (movementType: string, quantity: number, unitCost: number) =>
  normalizeInventoryMovement({
    ...{ movementType, quantity, unitCost, productId: 'bottle', batchNumber: 'L1', deviceId: 'phone' },
    ...{ sourceType: 'encounter', sourceItemId: 'sold', encounterId: 'visit' },
  });

it.each([
  ['what was taken', { inventoryMovements: [moved('OUT', 0.2, 80)] }, 'inventoryCostCount'],
  [
    'what was taken and not returned',
    { inventoryMovements: [moved('REVERSAL', 0.3, 120), moved('OUT', 0.5, 80)] },
    'inventoryCostCount',
  ],
  ['the catalog', {}, 'catalogCostFallbackCount'],
])('costs ten millilitres a fifth of their bottle, by %s', (_name, input, source) => {
  const { rows } = report({ ...input, encounterItems: [sold], products: [bottle] });
  expect(rows).toMatchObject([{ quantity: 10, netRevenue: 30, costAmount: 16, [source]: 1 }]);
});

it('costs what was sold before anybody knew its cost as much as the first that came, whatever is bought later', () => {
  const aLot = (batchNumber: string, day: string, quantity: number, unitCost: number) =>
    normalizeProductBatch({ batchNumber, quantity, unitCost, createdAt: `${day}T12:00:00.000Z` }, '');
  const line = { ...sold, createdAt: '2026-03-10T12:00:00.000Z' };
  // The lot counted before the sale has no known cost. Of the later ones the April lot came first,
  // so its 80 applies although it is used up and is listed after the dearer one.
  const batches = [
    aLot('counted', '2026-03-01', 8, 0),
    aLot('dearer', '2026-05-10', 9, 120),
    aLot('first', '2026-04-10', 0, 80),
  ];
  const { rows } = report({ encounterItems: [line], products: [aProduct({ id: 'bottle', batches })] });
  expect(rows).toMatchObject([{ costAmount: 16 }]);
});

it('costs a hundred needles what they cost, though one is worth no whole cent', () => {
  // Rounded to the cent a needle would cost 0.03 and a hundred 3.00, so the unit cost has to keep
  // its further places until it is multiplied.
  const needles = { ...sold, quantity: 100, unitPrice: 0.5, saleUnitConversionFactorToBase: 1 };
  const { rows } = report({ encounterItems: [needles], inventoryMovements: [moved('OUT', 100, 0.034)] });
  expect(rows).toMatchObject([{ costAmount: 3.4 }]);
});

it('costs a box of sixty tablets all sixty, though its factor can only be written nearly', () => {
  // 0.0167 stands for one sixtieth. Dividing by it as written gives 59.88 tablets and about 92.81;
  // the count has to come back to 60 for 60 × 1.55 = 93.
  const box = { ...sold, quantity: 1, unitPrice: 170, saleUnitConversionFactorToBase: 0.0167 };
  const { rows } = report({ encounterItems: [box], inventoryMovements: [moved('OUT', 60, 1.55)] });
  expect(rows).toMatchObject([{ costAmount: 93 }]);
});

it('reports on everything else, though one line names its lots in no list', () => {
  // The allocations are an object where a list is expected. They must neither stop the report nor
  // count as an allocation: lot L1 would give 24, the product's own cost gives 16.
  const odd = normalizeEncounterItem({ ...sold, inventoryBatchAllocations: { L1: 0.2 } });
  const { rows } = report({ encounterItems: [odd], products: [bottle] });
  expect(rows).toMatchObject([{ costAmount: 16 }]);
});

// The ten millilitres are 0.2 bottle. Two whole bottles make that 2.2; two doses at five to the
// bottle add 0.4 and make 0.6. The row takes the product's name, since the lines name it
// differently.
it.each([
  ['bottles', 1, 2.2],
  ['doses of 10 mL', 5, 0.6],
])('counts %s and millilitres of one product together as its bottles', (_name, factor, quantity) => {
  const others = {
    ...sold,
    id: 'others',
    quantity: 2,
    saleUnitConversionFactorToBase: factor,
    unitPrice: 120,
  };
  const millilitres = { ...sold, catalogItemName: 'Flunixin (ML)' };
  const { rows } = report({ encounterItems: [millilitres, others], products: [bottle] });
  expect(rows).toMatchObject([{ itemName: 'Flunixin 50 mL', quantity, costAmount: 80 * quantity }]);
});

it('counts doses as doses, though their vaccine was stocked by the box before', () => {
  // Both lines are sold by the dose, but their factors are 50 and 1. Converted to stock units they
  // would make 1.02; sharing one sale unit, they are simply added.
  const dose = { ...sold, saleUnitId: 'dose', saleUnit: 'DOSE', quantity: 1 };
  const later = { ...dose, id: 'later', saleUnitConversionFactorToBase: 1 };
  expect(report({ encounterItems: [dose, later] }).rows).toMatchObject([{ quantity: 2 }]);
});

it('puts duplicates of a product together: by link, else by barcode', () => {
  // The first product points to the bottle by its link. The last shares only the barcode, written
  // with spaces, and is inactive; neither may keep it apart.
  const products = [
    aProduct({ id: 'old', canonicalProductId: 'bottle', updatedAt: '2026-01-01' }),
    { ...bottle, ean: '7891234567895' },
    aProduct({ id: 'again', ean: '789 1234 567895', status: 'INATIVO' }),
  ];
  const encounterItems = products.map(({ id }) => ({ ...sold, id, catalogItemId: id }));
  expect(report({ encounterItems, products }).rows).toMatchObject([{ itemId: 'bottle', salesCount: 3 }]);
});

it('narrows the items and leaves kilometres and cash book alone', () => {
  const whole = report({
    encounters: [{ ...visit, kmRidden: 10, kmRateApplied: 2 }],
    encounterItems: [consultation, sold],
    products: [bottle],
    payments: [paid(50)],
  });
  // The item's name does not contain "prod", so the search has to match something other than the
  // name, ignoring case and the leading space. The sale's 30 and the road's 20 then make the 50
  // expected below.
  const view = applyReportFilters(whole, { itemType: 'all', search: ' PROD' });
  expect(view.rows.map(({ itemName }) => itemName)).toEqual(['Flunixin']);
  expect(view.summary).toMatchObject({ netRevenue: 50, serviceRevenue: 0, travelRevenue: 20, salesCount: 1 });
  // `toBe` asks for the very same object: the cash book is handed on, not rebuilt. A search of
  // blanks likewise gives back the whole report's summary.
  expect(view.cashBook).toBe(whole.cashBook);
  expect(applyReportFilters(whole, { itemType: 'all', search: ' ' }).summary).toBe(whole.summary);
});
