/*
 * Times the clients screen in one session, from reading to writing: the list after a page load,
 * the list opened again, the search, and saving a changed city. Each timing comes with a raw read
 * of the clients made just before it, and medians are reported. The order matters: the reloads
 * come before the warm openings, and the saves come last because they change the records that the
 * earlier parts list.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

const RUNS = [1, 2, 3, 4, 5, 6, 7];
/** Every letter leaves fewer clients. */
const SEARCHES = ['sou', 'har', 'cam'];

test('the clients screen', async () => {
  await withClinicAtWork(async (page) => {
    const details = { reference: 'a raw read of all clients' };
    const firstOpenings: Timings[] = [];
    for (const _run of RUNS) {
      await page.reload();
      // A reload throws away the script that the raw read needs, so it is added anew in each run.
      // That happens before openList starts, and so outside the timing.
      firstOpenings.push(await openList(page, await besideRawRead(page, 'clients')));
    }
    reportTimings('Opening the clients list after a page load', medianTimings(firstOpenings), details);

    const measure = await besideRawRead(page, 'clients');
    const openings: Timings[] = [];
    for (const _run of RUNS) openings.push(await openList(page, measure));
    reportTimings('Opening the clients list again', medianTimings(openings), details);

    const keystrokes: Timings[] = [];
    for (const text of SEARCHES) {
      for (const key of text) keystrokes.push(await typeIntoSearch(page, measure, key));
      await page.getByRole('searchbox').clear();
    }
    reportTimings('The list of clients after a letter', medianTimings(keystrokes), details);
    await reportLetters('the search for clients', page.getByRole('searchbox'), SEARCHES);

    // Opened once for all saves: saveCity starts at the button for editing this record, and
    // expects to find it again after the save before.
    await page.getByRole('button', { name: 'Abrir ficha' }).first().click();
    const saves: Timings[] = [];
    // "Vila 1", "Vila 2" and so on: the city differs from run to run, because saving the same text
    // again would leave the list nothing new to show.
    for (const run of RUNS) saves.push(await saveCity(page, measure, `Vila ${run}`));
    reportTimings('Saving a client until the list shows it', medianTimings(saves), details);
  });
});

async function openList(page: Page, measure: MeasureScreen): Promise<Timings> {
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  const opener = page.getByRole('button', { name: 'Abrir módulo Clientes' });
  return measure('table[aria-label="Clientes"]', () => opener.click());
}

/** The page tells how many clients are left. */
function typeIntoSearch(page: Page, measure: MeasureScreen, key: string): Promise<Timings> {
  return measure('.erp-page', () => page.getByRole('searchbox').press(key));
}

/** The city stands in the list beside the record, and moves the client to no other place. */
async function saveCity(page: Page, measure: MeasureScreen, city: string): Promise<Timings> {
  await page.getByRole('button', { name: 'Editar', exact: true }).click();
  await page.getByRole('textbox', { name: 'Cidade', exact: true }).fill(city);
  const save = page.getByRole('button', { name: 'Salvar', exact: true });
  // Set up before the click, since the answer may arrive before the list has changed.
  const sent = page.waitForResponse('**/sync/push');
  const timings = await measure('.erp-items [aria-current="true"]', () => save.click());
  await sent;
  // Without this wait the next run's raw read could fall into the sync of this save.
  await waitForSync(page);
  return timings;
}
