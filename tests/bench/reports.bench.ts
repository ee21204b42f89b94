/*
 * Times how soon the management report follows a payment, a change of month and a change to a
 * longer period. The report stays open in one page while payments are taken in a second one of the
 * same browser context. Each figure is set beside raw reads for the days that the report's own
 * date fields show at that moment, so those reads always follow the period on the screen.
 */
import { type Page, test } from '@playwright/test';
import { TEN_YEAR_CLINIC } from '@tests/support/clinic/ten-year-clinic.ts';
import { buildPageScript } from '@tests/support/clinic-browser/page-script.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { timeUntilChanged } from './waiting.ts';

declare const testPage: typeof import('./raw-page.ts');

const RUNS = [1, 2, 3, 4, 5];
const FIGURES = '.reports__headline';
const CASH_BOOK = '.reports__further:has([aria-label="Livro Caixa readonly"]) .erp-metrics';

test('the management report', async () => {
  await withClinicAtWork(async (page) => {
    // Puts the raw reads into the application's page, where they reach the same database as the
    // report.
    await page.addScriptTag({ content: await buildPageScript('tests/bench/raw-page.ts') });
    await page.getByRole('button', { name: 'Abrir módulo Relatórios' }).click();
    // The sample clinic's last day doesn't move on with the calendar: the present month is empty.
    const start = page.getByLabel('Início');
    // Gives the first day of the sample clinic's last month in the form that the field takes: a
    // day in March 2031 is cut to '2031-03' and turned round to '01/03/2031'.
    const firstDay = `01/${TEN_YEAR_CLINIC.today.toISOString().slice(0, 7).split('-').reverse().join('/')}`;
    await start.fill(firstDay);
    await page.getByText(`Período ${firstDay}`).first().waitFor();
    // The balance of ten years is added up behind the first view.
    await page.getByText(/^Saldo inicial -?R\$/).waitFor();

    const details = { reference: 'a raw read of its visits, lines, charges and payments' };
    const payments: Timings[] = [];
    const reception = await page.context().newPage();
    await reception.goto('/#financeiro');
    for (const _run of RUNS) {
      // The sync of the previous payment has to be over, or it would run into this measurement.
      await waitForSync(page);
      // The two are awaited one after the other, so the raw read doesn't compete with the report
      // for the database.
      payments.push({ ours: await takePayment(reception, page), raw: await readRaw(page) });
    }
    reportTimings('A payment until the report shows it', medianTimings(payments), details);
    await reception.close();

    const months: Timings[] = [];
    const month = page.getByLabel('Mês');
    for (const _run of RUNS) {
      // In a list of months the next one is the month before.
      const ours = await timeUntilChanged(page, FIGURES, () => month.press('ArrowDown'));
      months.push({ ours, raw: await readRaw(page) });
    }
    reportTimings("A month's report", medianTimings(months), details);

    const [, monthNumber, year] = (await start.inputValue()).split('/');
    // Moves only the start of the period, one year back, and holds back the last digit. From 2031
    // the year 2030 is wanted: '203' is filled in untimed, and the '0' pressed next completes the
    // date and starts the clock.
    await start.fill(`01/${monthNumber}/${String(Number(year) - 1).slice(0, 3)}`);
    const ours = await timeUntilChanged(page, FIGURES, () => start.press(String(Number(year) - 1).slice(3)));
    reportTimings("A year's report", { ours, raw: await readRaw(page) }, details);
  });
});

async function readRaw(page: Page): Promise<number> {
  const days = [page.getByLabel('Início'), page.getByLabel('Fim')];
  const [first = '', last = ''] = await Promise.all(days.map((day) => day.inputValue()));
  // The fields show '05/03/2031' where the index holds '2031-03-05'. The 'T99' added to the last
  // day sorts behind every time of that day, so its visits are included.
  const stored = (typed: string) => typed.split('/').reverse().join('-');
  return page.evaluate(
    ([from = '', to = '']) => testPage.timeReadingVisits(from, to),
    [stored(first), `${stored(last)}T99`],
  );
}

/** The period of the report has to hold the present day, on which the money comes in. */
async function takePayment(reception: Page, page: Page): Promise<number> {
  await reception.getByRole('button', { name: 'Baixar', exact: true }).first().click();
  await reception.getByLabel('Valor recebido (R$)').fill('1');
  // The payment is confirmed in one page and awaited in the other: the clock covers the whole way
  // from the reception to the cash book of the report.
  const waited = await timeUntilChanged(page, CASH_BOOK, async () => {
    await page.getByRole('heading', { level: 1 }).click();
    await reception.getByRole('button', { name: 'Confirmar pagamento' }).click();
  });
  await reception.getByRole('alertdialog').getByRole('button', { name: 'Fechar' }).click();
  return waited;
}
