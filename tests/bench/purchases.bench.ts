/*
 * Measures three lists of the purchasing side in the clinic's own screens, one test for each entry
 * of a table. Each test times how long a list takes to appear after a click on its module and how
 * long it takes to follow a typed character, both set beside a raw read of the store behind it.
 * The median of the runs is what gets reported.
 */
import { type Page, test } from '@playwright/test';
import { besideRawRead } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

const RUNS = [1, 2, 3, 4, 5, 6, 7];

interface MeasuredList {
  module: string;
  store: 'suppliers' | 'inventoryMovements' | 'xmlImports';
  /** The element that holds the list. */
  list: string;
  reference: string;
  /** The last key of each leaves other rows. */
  searches: readonly string[];
  /** Where the list has no search box: the filter that is typed into. */
  filter?: string;
}

const LISTS: readonly MeasuredList[] = [
  {
    module: 'Fornecedores',
    store: 'suppliers',
    list: 'table[aria-label="Fornecedores"]',
    reference: 'a raw read of all suppliers',
    searches: ['13', '16', '18'],
  },
  {
    module: 'Compras',
    store: 'inventoryMovements',
    list: 'table[aria-label="Recomendações de reposição"]',
    reference: 'a raw read of all movements of stock',
    searches: ['3', '4', '6', '7', '8'],
  },
  {
    module: 'Importação XML',
    store: 'xmlImports',
    list: 'table[aria-label="Histórico de entradas"]',
    reference: 'a raw read of all invoices',
    searches: ['1001', '1002'],
    filter: 'Número do documento',
  },
];

for (const { module, store, list, reference, searches, filter } of LISTS) {
  test(`what the clinic buys: ${module}`, async () => {
    await withClinicAtWork(async (page) => {
      const measure = await besideRawRead(page, store);
      const openings: Timings[] = [];
      for (const _run of RUNS) {
        // Each run starts from the agenda, so that the click that is timed really has to change
        // the module.
        await openAnotherModule(page);
        const open = page.getByRole('button', { name: `Abrir módulo ${module}` });
        openings.push(await measure(list, () => open.click()));
      }
      reportTimings(`Opening "${module}"`, medianTimings(openings), { reference });

      const search = filter ? page.getByLabel(filter) : page.getByRole('searchbox');
      const keystrokes: Timings[] = [];
      for (const text of searches) {
        // Everything but the last character goes in untimed: of '13' the '1' is filled in, and
        // only the press of '3' is measured. A text of one character starts from an empty field.
        await search.fill(text.slice(0, -1));
        keystrokes.push(await measure('.erp-page', () => search.press(text.slice(-1))));
        // The next text has to start from the unfiltered list again.
        await search.clear();
      }
      reportTimings(`The list of "${module}" after a letter`, medianTimings(keystrokes), { reference });
      await reportLetters(`the search of "${module}"`, search, searches);
    });
  });
}

async function openAnotherModule(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  // Waiting for the heading keeps the rest of this change of module out of the timing that
  // follows.
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
}
