/*
 * Runs a random series of goods events for several seeds and, after each step, compares what the
 * clinic shows with what the storekeeper's tally says. The comparison gathers differences as text
 * instead of stopping at the first, so a failure lists them together with the log of events that
 * led there. The clock moves on only after the comparison, which therefore sees the same moment as
 * the event.
 */
import { expect, it, vi } from 'vitest';
import { summarizePayables } from '@/finance/model/payable-list.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { monthPeriod } from '@/reports/model/day-keys.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import { SeededRandom } from '../support/clinic/random.ts';
import { chooseSeeds } from '../support/clinic/seeds.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import { openTestClinic } from '../support/test-clinic.ts';
import { GOODS, GoodsMonth } from './goods-month.ts';

const SEEDS = chooseSeeds('GOODS_TEST_SEEDS', 6);
const STEPS = 40;
const HOUR_MS = 3_600_000;

it.each(SEEDS)('shelf, debts and profit agree with the storekeeper, seed %i', async (seed) => {
  const clinic = await openTestClinic('2026-03-05T13:00:00.000Z');
  const random = new SeededRandom(seed);
  const month = new GoodsMonth(clinic, random);
  await month.begin();
  for (let step = 0; step < STEPS; step += 1) {
    await month.step().catch((error: unknown) => expect.fail(`${error}\n${month.told.join('\n')}`));
    expect(await findWrongFigures(clinic, month), month.told.join('\n')).toEqual([]);
    // Between one hour and three days pass, so 40 steps span at most 120 days and sales can fall
    // into several months.
    vi.setSystemTime(Date.now() + random.between(1, 72) * HOUR_MS);
  }
});

async function findWrongFigures(clinic: ClinicContainer, { book, sales, invoices, orders }: GoodsMonth) {
  const wrong: string[] = [];
  const compare = (what: string, shown: number, noted: number, tolerance = 0) => {
    // The small constant absorbs floating-point residue; real rounding differences need a
    // tolerance from the caller.
    if (Math.abs(shown - noted) > tolerance + 1e-6) wrong.push(`${what}: ${shown} instead of ${noted}`);
  };
  const products = await clinic.products.getMany(GOODS);
  const months = [...new Set(sales.map(({ month }) => month))];
  // The reports keep the order of the months, which lets them be found by position further down.
  const reports = await Promise.all(
    months.map(async (month) => {
      const period = { ...monthPeriod(month), basis: 'competence' } as const;
      return buildManagementReport(await clinic.managementReports.records.read(period));
    }),
  );
  const suggestions = await clinic.comprasUseCases.suggestions.execute([...products.values()]);
  for (const [id, product] of products) {
    const noted = book.value(id);
    for (const [lot, quantity] of book.listLots(id)) {
      // Several batches may bear one lot number, so they are added up before comparing.
      const lots = product.batches.filter(({ batchNumber }) => batchNumber === lot);
      compare(
        `${id} of lot ${lot}`,
        lots.reduce((sum, each) => sum + each.quantity, 0),
        quantity,
      );
      const value = lots.reduce((sum, each) => sum + each.quantity * each.unitCost, 0);
      // Rounded unit costs drift with the quantity: 200 pieces may differ by 0.21.
      compare(`worth of ${id} in lot ${lot}`, value, noted.worthOf(lot), 0.01 + quantity / 1000);
    }
    // Also catches stock in lots that the book does not know, which the loop over its own lots
    // passes by.
    compare(`all ${id}`, product.stockQuantity, book.count(id));
    const ordered = orders.filter(({ productId }) => productId === id);
    const expected = ordered.reduce((sum, each) => sum + each.ordered - each.received, 0);
    compare(`${id} to come`, suggestions.get(id)?.openPurchaseQuantity ?? 0, expected);
    months.forEach((month, place) => {
      const ofMonth = sales.filter((sale) => sale.productId === id && sale.month === month);
      const row = reports[place]?.rows.find(({ itemId }) => itemId === id);
      const cost = ofMonth.reduce((sum, sale) => sum + noted.costOf(sale.id), 0);
      // Reports count a piece in whole cents.
      const pieces = ofMonth.reduce((sum, { quantity }) => sum + quantity, 0);
      // Allows 0.006 for each piece and each sale: 3 sales with 5 pieces in all may differ by
      // 0.048. Goods without a row count as zero cost.
      compare(`${month}: cost of ${id}`, row?.costAmount ?? 0, cost, pieces * 0.006 + ofMonth.length * 0.006);
    });
  }
  // Reversed invoices are owed nothing. The rest is added in whole cents, so the total needs no
  // tolerance of its own.
  const owed = invoices
    .filter(({ isInForce }) => isInForce)
    .map(({ total, paid }) => toCents(total) - toCents(paid));
  const { totalPending } = summarizePayables(await clinic.payableTitles.list(), new Date());
  compare('owed to suppliers', totalPending, fromCents(owed.reduce((sum, cents) => sum + cents, 0)));
  return wrong;
}
