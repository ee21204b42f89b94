/*
 * Measures the visits screen as a person uses it: opening the list, searching it, opening a visit,
 * typing in its notes and saving. Each wait is set beside a raw read of all visits, and the median
 * of the repeated runs is reported. The steps share one page, so each part must leave the screen
 * as the next expects it.
 */
import { type Page, test } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { besideRawRead, type MeasureScreen } from './beside-raw-read.ts';
import { withClinicAtWork } from './clinic-at-work.ts';
import { medianTimings, type Timings } from './compare.ts';
import { reportTimings } from './results.ts';
import { reportLetters } from './typing.ts';

/**
 * An odd number of runs has one in the middle.
 */
const RUNS = [1, 2, 3, 4, 5, 6, 7];
/** Every letter leaves fewer visits. */
const SEARCHES = ['sou', 'har', 'est'];
const LIST = 'table[aria-label="Atendimentos filtrados"]';

test('the visits screen', async () => {
  await withClinicAtWork(async (page) => {
    const details = { reference: 'a raw read of all visits' };
    const measure = await besideRawRead(page, 'encounters');
    const openings: Timings[] = [];
    // One after another, because all runs share the page.
    for (const _run of RUNS) openings.push(await openList(page, measure));
    reportTimings('Opening the visits', medianTimings(openings), details);

    const letters: Timings[] = [];
    for (const text of SEARCHES) {
      for (const key of text) {
        // Each letter is measured by itself, which makes nine timings from three words of three
        // letters.
        letters.push(await measure('.encounters-listed', () => page.getByRole('searchbox').press(key)));
      }
      // The next word starts again from the whole list. Otherwise its letters would be added to
      // the last word.
      await page.getByRole('searchbox').clear();
    }
    reportTimings('The list of visits after a letter', medianTimings(letters), details);
    await reportLetters('the search for visits', page.getByRole('searchbox'), SEARCHES);

    const visits: Timings[] = [];
    const notes: Timings[] = [];
    const saves: Timings[] = [];
    await page.getByRole('button', { name: 'Em atendimento', exact: true }).click();
    for (const _run of RUNS) {
      // The name differs from visit to visit, so only its beginning is matched, and the first in
      // the list is taken.
      const opener = page.getByRole('button', { name: /^Abrir ficha de/ }).first();
      visits.push(await measure('.erp-page h1', () => opener.click()));
      notes.push(...(await writeNote(page, measure)));
      saves.push(
        await measure('.erp-toasts', () => page.getByRole('button', { name: 'Salvar', exact: true }).click()),
      );
      await page.getByRole('button', { name: 'Atendimentos', exact: true }).click();
      // Waits for the synchronisation here, between two measurements, so that it does not run into
      // the next one.
      await waitForSync(page);
      // The next save says the same: only its own message may count.
      await page.getByText('Atendimento salvo.').waitFor({ state: 'hidden' });
    }
    reportTimings('Opening a visit', medianTimings(visits), details);
    reportTimings('A keystroke in its notes', medianTimings(notes), details);
    reportTimings('Saving a visit', medianTimings(saves), details);
  });
});

async function openList(page: Page, measure: MeasureScreen): Promise<Timings> {
  // Goes to another module first, so that the list has to appear anew and is not already there
  // when the click is timed.
  await page.getByRole('button', { name: 'Abrir módulo Agenda' }).click();
  await page.getByRole('heading', { level: 1, name: 'Agenda' }).waitFor();
  const opener = page.getByRole('button', { name: 'Abrir módulo Atendimentos' });
  return measure(LIST, () => opener.click());
}

/** The first letter, and taking it back, change what the steps say. */
async function writeNote(page: Page, measure: MeasureScreen): Promise<Timings[]> {
  const fields = [
    'S — Queixa Principal',
    'O — Exame Físico',
    'A — Diagnóstico',
    'P — Plano de Tratamento / Prescrição',
  ];
  // With the other fields empty, the steps depend on the anamnesis alone, also when an earlier run
  // has left a text in it.
  for (const field of fields) await page.getByLabel(field).fill('');
  const anamnesis = page.getByLabel('S — Anamnese');
  await anamnesis.fill('');
  // The order matters: "a" fills the empty field, Backspace empties it and "b" fills it again, so
  // the text of the steps changes with each key.
  return [
    await measure('.encounter-steps', () => anamnesis.press('a')),
    await measure('.encounter-steps', () => anamnesis.press('Backspace')),
    await measure('.encounter-steps', () => anamnesis.press('b')),
  ];
}
