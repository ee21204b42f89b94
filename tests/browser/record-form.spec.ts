/*
 * Tries a form of 100 notes whose saves hang until "Aceitar" or "Recusar" is pressed, which lets
 * the tests type, click or reload while one is under way. The outputs "Enviado" and "A salvar"
 * show what was sent and what is still unsaved. Options in the address decide whether the form has
 * a name, under which typed text is kept, and whether it stays open after a save.
 */
import { expect, type Page, test } from '@playwright/test';
import { DEVELOPMENT_ORIGIN } from '@tests/support/clinic-browser/address.ts';
import { button, press } from './page-parts.ts';

const FORM = `${DEVELOPMENT_ORIGIN}/tests/browser/record-form.html`;

async function openForm(page: Page, options: string): Promise<void> {
  await page.goto(`${FORM}?${options}`);
  await press(page, 'Abrir');
}

/**
 * Exact, or "Nota 1" would also find "Nota 10" and "Nota 100".
 */
const note = (page: Page, place: number) => page.getByLabel(`Nota ${place}`, { exact: true });

test('typing goes on while a long form saves, and what came meanwhile is neither lost nor sent twice', async ({
  page,
}) => {
  await openForm(page, 'name=visit&staysOpen=1');
  await note(page, 1).fill('Tosse');
  await note(page, 2).fill('Febre');
  await press(page, 'Salvar');
  await note(page, 1).press('End');
  await note(page, 1).pressSequentially(' seca');
  // Pressed while the first save is still running: "Enviado" below must hold one entry, not two.
  await press(page, 'Salvar');
  await press(page, 'Aceitar');
  await expect(page.getByLabel('A salvar')).toHaveText('{"Nota 1":"Tosse seca"}');
  await expect(page.getByLabel('Enviado')).toHaveText('{"Nota 1":"Tosse","Nota 2":"Febre"}');

  // The phone ends the browser.
  await page.reload();
  // The form has opened by itself, with the words that came after the save was sent.
  await expect(note(page, 1)).toHaveValue('Tosse seca');
  await press(page, 'Salvar');
  await press(page, 'Aceitar');
  await expect(page.getByLabel('A salvar')).toHaveText('{}');
  await page.reload();
  // With everything saved nothing was left behind, so the page starts with its button again.
  await expect(page.getByRole('button', { name: 'Abrir' })).toBeVisible();
});

test('a form that closes after its save takes no more words meanwhile, and keeps them all when it is refused', async ({
  page,
}) => {
  await openForm(page, '');
  await note(page, 1).fill('Tosse');
  await press(page, 'Salvar');
  await expect(note(page, 1)).not.toBeEditable();
  await press(page, 'Recusar');
  // The refusal names "Nota 2", and the focus goes to the field at fault.
  await expect(note(page, 2)).toBeFocused();
  await expect(note(page, 2)).toHaveAccessibleDescription('Recusado.');
  await press(page, 'Salvar');
  // The second click of somebody who clicks everything twice.
  await page.mouse.down();
  // By key, as a click would move the pointer off the button it is holding down.
  await button(page, 'Recusar').press('Enter');
  // Two frames give the refusal time to be drawn before the mouse is let go, so the click ends
  // after the focus has moved.
  await page.evaluate(() => new Promise((seen) => requestAnimationFrame(() => requestAnimationFrame(seen))));
  await page.mouse.up();
  await expect(note(page, 2)).toBeFocused();
  await note(page, 2).fill('Febre');
  await expect(page.getByText('Recusado.')).toHaveCount(0);

  // Without a name nothing is kept: it may be a password.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('Tosse');
});

test('of two numbers that can’t be read, mending one doesn’t save the other', async ({ page }) => {
  await openForm(page, 'staysOpen=1');
  // Both values hold a letter O where a zero belongs.
  await note(page, 3).fill('1O0');
  await note(page, 4).fill('2O');
  await press(page, 'Salvar');
  await expect(note(page, 3)).toBeFocused();
  await note(page, 3).fill('100');
  await press(page, 'Salvar');
  await expect(note(page, 4)).toBeFocused();
  // The first number is mended, yet nothing may go out while the second can't be read.
  await expect(page.getByLabel('Enviado')).toBeEmpty();
  await note(page, 4).fill('20');
  await press(page, 'Salvar');
  await expect(page.getByLabel('Enviado')).toHaveText('{"Nota 3":"100","Nota 4":"20"}');
});

test('a postal code gives way to the one that is typed behind it', async ({ page }) => {
  await openForm(page, '');
  for (const typed of ['13010000', '37701000']) {
    await note(page, 5).click();
    await page.keyboard.type(typed);
    // Leaving the field ends the first entry; the next click goes into a field that is already
    // full.
    await note(page, 1).click();
  }
  await expect(note(page, 5)).toHaveValue('37701-000');
});

test('what the browser had not yet written to the disk when the phone died comes back, and nothing that was saved', async ({
  page,
}) => {
  const readDisk = () => page.evaluate(() => ({ ...localStorage }));
  // Puts the storage back to an earlier state and reloads, as if later writes had been lost. The
  // state is passed as an argument because the function runs in the browser and can't see the
  // test's variables.
  const die = async (onDisk: Record<string, string>) => {
    await page.evaluate((stored) => {
      localStorage.clear();
      Object.assign(localStorage, stored);
    }, onDisk);
    await page.reload();
  };
  await openForm(page, 'name=visit');
  const beforeTyping = await readDisk();
  await note(page, 1).fill('Tosse seca');
  await die(beforeTyping);
  await expect(note(page, 1)).toHaveValue('Tosse seca');

  // Taken while the text was still unsaved. Put back after the save, it must not bring the form up
  // again.
  const beforeSave = await readDisk();
  await press(page, 'Salvar');
  await press(page, 'Aceitar');
  await expect(page.getByLabel('Enviado')).toHaveText('{"Nota 1":"Tosse seca"}');
  await die(beforeSave);
  await press(page, 'Abrir');
  await expect(note(page, 1)).toHaveValue('');
});
