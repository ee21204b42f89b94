/*
 * Times the receivables screen at four moments: opening it after a page load, a payment right
 * after that, a letter in its search, and a payment once things are calm. Each timing comes with a
 * raw read of all charges for comparison. The test keeps one page throughout, and waits for the
 * sync after each payment so that one run doesn't burden the next.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

const RUNS = [1, 2, 3, 4, 5];
const SEARCHES = ['sou', 'har', 'cam'];
const LIST = 'table[aria-label="Cobranças"]';

test('the receivables screen', async () => {
  await withClinicAtWork(async (page) => {
    const details = { reference: 'a raw read of all charges' };
    const openings: Timings[] = [];
    const earlyPayments: Timings[] = [];
    for (const _run of RUNS) {
      await page.reload();
      const measure = await besideRawRead(page, 'charges');
      // The order matters: the list has to be open before a payment can be taken, and the payment
      // has to follow at once to fall into the busy time after the start.
      openings.push(await openList(page, measure));
      // The runs that follow the start are looking through ten years of charges meanwhile.
      earlyPayments.push(await takePayment(page, measure));
      await waitForSync(page);
    }
    reportTimings('Opening the receivables after a page load', medianTimings(openings), details);
    reportTimings('A payment right after the start', medianTimings(earlyPayments), details);

    // The last reload left the earlier measure behind, which belonged to its own run of the loop.
    const measure = await besideRawRead(page, 'charges');
    // Typing starts only when the number of charges is shown, a text such as "12.345 cobranças".
    await page
      .getByText(/^[\d.]+ cobranças$/)
      .first()
      .waitFor();
    const keystrokes: Timings[] = [];
    for (const text of SEARCHES) {
      // Here every key is timed, not only the last: 'sou' gives three timings, and the three
      // searches give nine for the median.
      for (const key of text) {
        keystrokes.push(await measure(LIST, () => page.getByRole('searchbox').press(key)));
      }
      await page.getByRole('searchbox').clear();
    }
    reportTimings('The receivables after a letter', medianTimings(keystrokes), details);
    await reportLetters('the search of the receivables', page.getByRole('searchbox'), SEARCHES);

    const payments: Timings[] = [];
    for (const _run of RUNS) {
      payments.push(await takePayment(page, measure));
      await waitForSync(page);
    }
    reportTimings('A payment until the receivables show it', medianTimings(payments), details);
  });
});

async function openList(page: Page, measure: MeasureScreen): Promise<Timings> {
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  const opener = page.getByRole('button', { name: 'Abrir módulo Contas a Receber' });
  // Only the click is measured; the way to the agenda and its heading are done by then.
  return measure(LIST, () => opener.click());
}

/**
 * Needs the list on the screen with a charge that can still be paid, and takes the first one.
 * Filling in the amount and closing the dialog stay outside the measured time, which runs from the
 * confirmation on. The dialog has to be closed again, so that the next step finds the list free.
 */
async function takePayment(page: Page, measure: MeasureScreen): Promise<Timings> {
  await page.getByRole('button', { name: 'Baixar', exact: true }).first().click();
  await page.getByLabel('Valor recebido (R$)').fill('1');
  const confirm = page.getByRole('button', { name: 'Confirmar pagamento' });
  const timings = await measure(LIST, () => confirm.click());
  await page.getByRole('alertdialog').getByRole('button', { name: 'Fechar' }).click();
  return timings;
}
