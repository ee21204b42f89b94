/*
 * Times three things in the product catalog within one signed-in session: opening it, narrowing
 * its list letter by letter, and writing off stock. Each of these acts goes through the same
 * measure, which finishes a raw read before it starts the act, and the median of the runs is
 * reported. The same searches then go to reportLetters. The writes come last, so openings and
 * searches meet stock that this test has not touched yet.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

const RUNS = [1, 2, 3, 4, 5, 6, 7];
/** Every letter leaves fewer products. */
const SEARCHES = ['vac', 'flu', 'gar'];
const LIST = 'table[aria-label="Produtos"]';

test('the catalog', async () => {
  await withClinicAtWork(async (page) => {
    const measure = await besideRawRead(page, 'products');
    const details = { reference: 'a raw read of all products' };
    const openings: Timings[] = [];
    for (const _run of RUNS) openings.push(await openCatalog(page, measure));
    reportTimings('Opening the catalog', medianTimings(openings), details);

    const keystrokes: Timings[] = [];
    for (const text of SEARCHES) {
      for (const key of text) {
        // Three searches of three letters give nine timings, watched on the page as a whole
        // instead of on the table.
        keystrokes.push(await measure('.erp-page', () => page.getByRole('searchbox').press(key)));
      }
      await page.getByRole('searchbox').clear();
    }
    reportTimings('The products after a letter', medianTimings(keystrokes), details);
    await reportLetters("the catalog's search", page.getByRole('searchbox'), SEARCHES);

    const saves: Timings[] = [];
    for (const run of RUNS) saves.push(await writeOff(page, measure, run));
    reportTimings('Writing off stock until the list shows it', medianTimings(saves), details);
  });
});

async function openCatalog(page: Page, measure: MeasureScreen): Promise<Timings> {
  // The catalog may still be open from the run before, so the way starts at the agenda, and
  // getting there is not timed.
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  return measure(LIST, () => page.getByRole('button', { name: 'Abrir módulo Produtos' }).click());
}

async function writeOff(page: Page, measure: MeasureScreen, quantity: number): Promise<Timings> {
  await page
    .getByRole('button', { name: /^Dar baixa/ })
    .first()
    .click();
  // Run 3 fills in "3,5", with a decimal comma.
  await page.getByLabel('Quantidade a baixar').fill(`${quantity},5`);
  const save = page.getByRole('button', { name: 'Registrar baixa' });
  // Listening starts before the click: a push answered while the list is still being timed would
  // otherwise be missed.
  const sent = page.waitForResponse('**/sync/push');
  const timings = await measure(LIST, () => save.click());
  await sent;
  await waitForSync(page);
  return timings;
}
