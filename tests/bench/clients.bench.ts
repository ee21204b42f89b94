import { type Page, test } from '@playwright/test';
import { buildPageScript } from '@tests/support/clinic-browser/page-script.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { timeUntilChanged } from './waiting.ts';

declare const testPage: typeof import('./raw-page.ts');

const TABLE = 'table[aria-label="Clientes"]';
const RUNS = 9;
/** Every letter leaves fewer clients. */
const SEARCHES = ['sou', 'har', 'cam'];

test('the clients screen', async () => {
  await withClinicAtWork(async (page) => {
    await page.addScriptTag({ content: await buildPageScript('tests/bench/raw-page.ts') });
    const details = { reference: 'a raw read of all clients' };

    reportTimings('Opening the clients list', await repeat(page, openList), details);
    const keystrokes: Timings[] = [];
    for (const text of SEARCHES) {
      for (const key of text) keystrokes.push(await beside(page, () => typeIntoSearch(page, key)));
      await page.getByRole('searchbox').clear();
    }
    reportTimings('A keystroke in the search', medianTimings(keystrokes), details);
    await page
      .getByRole('button', { name: /^Abrir ficha/ })
      .first()
      .click();
    reportTimings('Saving a client until the list shows it', await repeat(page, saveCity), details);
  });
});

async function repeat(page: Page, act: (page: Page, run: number) => Promise<number>): Promise<Timings> {
  const timings: Timings[] = [];
  for (let run = 0; run < RUNS; run += 1) timings.push(await beside(page, () => act(page, run)));
  return medianTimings(timings);
}

async function beside(page: Page, act: () => Promise<number>): Promise<Timings> {
  return { ours: await act(), raw: await page.evaluate(() => testPage.timeReadingAllClients()) };
}

async function openList(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  return timeUntilChanged(page, TABLE, () =>
    page.getByRole('button', { name: 'Abrir módulo Clientes' }).click(),
  );
}

/** The number of clients that are still listed. */
function typeIntoSearch(page: Page, key: string): Promise<number> {
  return timeUntilChanged(page, '.erp-page', () => page.getByRole('searchbox').press(key));
}

/** The city stands in the list beside the record, and moves the client to no other place. */
async function saveCity(page: Page, run: number): Promise<number> {
  await waitForSync(page);
  await page.getByRole('button', { name: 'Editar', exact: true }).click();
  await page.getByRole('textbox', { name: 'Cidade', exact: true }).fill(`Vila ${run}`);
  return timeUntilChanged(page, '.erp-items [aria-current="true"]', () =>
    page.getByRole('button', { name: 'Salvar', exact: true }).click(),
  );
}
