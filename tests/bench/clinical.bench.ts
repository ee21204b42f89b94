/*
 * Times the screens for appointments, vaccinations, seasons and stays, and then the completing of
 * a dose. One test is declared for each entry of a table of screens, and all of them take the same
 * path: repeated openings first, then letters in the search. The dose has a test and a session of
 * its own, since it writes. In both, a raw read of the screen's table precedes each timed act and
 * serves as its reference.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import type { StoreName } from '@/store/tables.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

/**
 * The module is the name on the button that opens the screen, the records are the word for test
 * titles and reports, and the store is the table for the raw read.
 */
interface MeasuredScreen {
  module: string;
  records: string;
  store: StoreName;
  /** Shown with the first records that it lists. */
  entry: string;
}

const RUNS = [1, 2, 3, 4, 5, 6, 7];
/** Each stabled animal of the sample clinic has six that are due. */
const DOSES = [1, 2, 3, 4, 5];

/** Every letter leaves fewer records, on each of the screens. */
const SEARCHES = ['mor', 'jas'];

/**
 * Stands apart from the other screens because the test of the doses opens it too.
 */
const HOSPITAL: MeasuredScreen = {
  module: 'Internação',
  records: 'stays',
  store: 'appState',
  entry: '.stay-row',
};

const SCREENS: readonly MeasuredScreen[] = [
  {
    module: 'Agenda',
    records: 'appointments',
    store: 'appState',
    entry: '.agenda-days',
  },
  {
    module: 'Vacinas',
    records: 'vaccinations',
    store: 'vaccineRecords',
    entry: '[aria-label^="Imprimir certificado"]',
  },
  {
    module: 'Reprodução',
    records: 'seasons',
    store: 'reproducaoFichas',
    entry: 'table[aria-label="Fichas reprodutivas"]',
  },
  HOSPITAL,
];

// Runs while the file is loaded, so the tests exist before the first of them starts.
for (const screen of SCREENS) {
  test(`the ${screen.records}`, async () => {
    await withClinicAtWork(async (page) => {
      const measure = await besideRawRead(page, screen.store);
      const details = { reference: `a raw read of the table with all ${screen.records}` };
      const openings: Timings[] = [];
      for (const _run of RUNS) openings.push(await openScreen(page, measure, screen));
      reportTimings(`Opening the ${screen.records}`, medianTimings(openings), details);

      // The openings wait for the agenda's days; the search is measured in its list, so the view
      // changes in between, untimed.
      if (screen.module === 'Agenda') await page.getByRole('button', { name: 'Lista', exact: true }).click();
      const keystrokes: Timings[] = [];
      for (const text of SEARCHES) {
        for (const key of text) {
          // Two searches of three letters make six timings for a screen.
          keystrokes.push(await measure('.erp-page', () => page.getByRole('searchbox').press(key)));
        }
        await page.getByRole('searchbox').clear();
      }
      reportTimings(`The list of ${screen.records} after a letter`, medianTimings(keystrokes), details);
      await reportLetters(`the search for ${screen.records}`, page.getByRole('searchbox'), SEARCHES);
    });
  });
}

test('a dose', async () => {
  await withClinicAtWork(async (page) => {
    const measure = await besideRawRead(page, HOSPITAL.store);
    // Its timing is dropped: this opening just brings the page to the plans.
    await openScreen(page, measure, HOSPITAL);
    const doses: Timings[] = [];
    // Five doses stay below the six due for one animal, so there is still one to complete even if
    // all five belong to the same stay.
    for (const _run of DOSES) doses.push(await completeDose(page, measure));
    const details = { reference: 'a raw read of the table with all stays' };
    reportTimings('A completed dose until its stay shows it', medianTimings(doses), details);
  });
});

async function openScreen(page: Page, measure: MeasureScreen, screen: MeasuredScreen): Promise<Timings> {
  // The services screen is the common starting point, also when the measured screen is still open
  // from the run before.
  await page.getByRole('button', { name: 'Abrir módulo Serviços' }).click();
  await page.getByRole('heading', { level: 1, name: 'Serviços' }).waitFor();
  return measure(screen.entry, () =>
    page.getByRole('button', { name: `Abrir módulo ${screen.module}` }).click(),
  );
}

async function completeDose(page: Page, measure: MeasureScreen): Promise<Timings> {
  // Looked up anew by its label at the click, so each run takes the dose that is first at that
  // moment.
  const complete = page.getByRole('button', { name: /^Concluir:/ }).first();
  const sent = page.waitForResponse('**/sync/push');
  const timings = await measure('.stay-plan', () => complete.click());
  // The push and the sync are over before the next dose, or its raw read would compete with them.
  await sent;
  await waitForSync(page);
  return timings;
}
