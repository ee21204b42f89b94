/*
 * Times the dashboard as it opens, as its period becomes another whole year, and as it follows a
 * payment made elsewhere. The first two stay on one page. For the payments a second page of the
 * same browser context opens receivables, while the first keeps showing the dashboard, so that
 * figure covers the way from one page to the other. Medians are reported beside a raw read of all
 * charges.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';

const RUNS = [1, 2, 3, 4, 5];
/** Stands there only once the debts are read. */
const DEBTS = 'table[aria-label="Cobranças vencidas"]';
const FIGURES = '.operational-summary';
const PERIOD = '.period-report__origin p';

test('the dashboard', async () => {
  await withClinicAtWork(async (page) => {
    const details = { reference: 'a raw read of all charges' };
    const measure = await besideRawRead(page, 'charges');
    const openings: Timings[] = [];
    for (const _run of RUNS) openings.push(await openDashboard(page, measure));
    reportTimings('Opening the dashboard', medianTimings(openings), details);

    const years: Timings[] = [];
    // Backwards: between two of them the period is then a day or two, not several years.
    for (const year of [2025, 2024, 2023]) years.push(await typeYear(page, measure, year));
    reportTimings("A whole year's figures on the dashboard", medianTimings(years), details);

    // Pages of one context share the sign-in and the local database, so this one needs no sign-in
    // of its own.
    const receivables = await page.context().newPage();
    await receivables.goto('/#financeiro');
    await waitForSync(receivables);
    const payments: Timings[] = [];
    for (const _run of RUNS) payments.push(await takePayment(receivables, page));
    reportTimings('A payment until receivables and dashboard show it', medianTimings(payments), details);
  });
});

async function openDashboard(page: Page, measure: MeasureScreen): Promise<Timings> {
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  const opener = page.getByRole('button', { name: 'Abrir módulo Dashboard' });
  return measure(DEBTS, () => opener.click());
}

/** Until its last digit is typed, the period stays as it is. */
async function typeYear(page: Page, measure: MeasureScreen, year: number): Promise<Timings> {
  await page.getByLabel('Fim', { exact: true }).fill(`31/12/${year}`);
  // Waits until the new end is shown; otherwise that change could be taken for the effect of the
  // digit timed below.
  await page.locator(PERIOD).getByText(`31/12/${year}`).waitFor();
  const start = page.getByLabel('Início', { exact: true });
  // For 2025 this fills in "01/01/202", and the key pressed under measurement is the missing "5".
  await start.fill(`01/01/${Math.floor(year / 10)}`);
  return measure(PERIOD, () => start.press(String(year % 10)));
}

async function takePayment(receivables: Page, dashboard: Page): Promise<Timings> {
  const measure = await besideRawRead(receivables, 'charges');
  await receivables.getByRole('button', { name: 'Baixar', exact: true }).first().click();
  await receivables.getByLabel('Valor recebido (R$)').fill('1');
  // Read before the payment, as the text that the dashboard has to leave behind.
  const before = await dashboard.locator(FIGURES).textContent();
  let paidAt = 0;
  const { raw } = await measure('table[aria-label="Cobranças"]', () => {
    // Taken inside the act because measure does its raw read first, which must not count towards
    // the payment.
    paidAt = performance.now();
    return receivables.getByRole('button', { name: 'Confirmar pagamento' }).click();
  });
  // Looks every 20 milliseconds, so the end may be noticed about that much late.
  await dashboard.waitForFunction(
    ([selector, text]) => document.querySelector(selector)?.textContent !== text,
    [FIGURES, before] as const,
    { polling: 20 },
  );
  // Replaces the time that measure returns, which ends with the table of receivables; this one
  // ends when both pages have changed.
  const ours = performance.now() - paidAt;
  // The dialog has to go before the next run can reach the button for another payment.
  await receivables.getByRole('alertdialog').getByRole('button', { name: 'Fechar' }).click();
  await waitForSync(receivables);
  return { raw, ours };
}
