/*
 * Tries the building blocks of the interface on a gallery page that is loaded anew before each
 * test. Real keys, clicks and touches are used, because focus, text selection and layout are what
 * can go wrong. Dialogs come first, then form errors, toasts, numbers, dates, files, menus and a
 * very long table. The menu steps are shared: they run once with the browser's popovers and once
 * after these have been removed.
 */
import { expect, type Page, test } from '@playwright/test';
import { button, choose } from './page-parts.ts';

test.beforeEach(async ({ page }) => {
  await page.goto('/tests/browser/gallery.html');
});

/** How an open dialog changes the page behind it. */
function pageBehind(page: Page) {
  // A missing root would give undefined, which equals neither true nor false, so both comparisons
  // below would fail.
  return page.evaluate(() => ({
    overflow: document.body.style.overflow,
    isCutOff: document.getElementById('root')?.inert,
  }));
}

/**
 * An empty overflow means that the inline style is gone, and not merely set to another value.
 */
const UNTOUCHED = { overflow: '', isCutOff: false };

test.describe('dialogs', () => {
  test('one dialog takes the focus, keeps it, and gives it back', async ({ page }) => {
    const opener = button(page, 'Cadastrar cliente');
    await opener.click();
    const dialog = page.getByRole('dialog', { name: 'Cadastrar novo cliente' });
    await expect(dialog.getByLabel('Nome / Razão social')).toBeFocused();
    expect(await pageBehind(page)).toEqual({ overflow: 'hidden', isCutOff: true });

    // "Fechar diálogo" is the first stop and "Continuar" the last. Going back from the first has
    // to reach the last, and Tab from there the first again.
    const close = button(dialog, 'Fechar diálogo');
    await close.focus();
    await page.keyboard.press('Shift+Tab');
    await expect(button(dialog, 'Continuar')).toBeFocused();
    await page.keyboard.press('Tab');
    await expect(close).toBeFocused();

    await page.keyboard.press('Escape');
    // Escape only raises a question above the form. Confirming it closes both layers, and the
    // focus has to return past them to the button on the page.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Descartar' }).click();
    await expect(page.getByRole('alertdialog')).toBeHidden();
    await expect(opener).toBeFocused();
    // Two layers were open. The page must be free again after both, without a lock left over from
    // one of them.
    expect(await pageBehind(page)).toEqual(UNTOUCHED);
  });

  test('keys reach the topmost dialog only', async ({ page }) => {
    await button(page, 'Cadastrar cliente').click();
    const form = page.getByRole('dialog');
    await form.getByLabel('Nome / Razão social').fill('Haras Serra do Cipó');
    // The form asks before it discards what was typed.
    await page.keyboard.press('Escape');
    const question = page.getByRole('alertdialog', { name: 'Descartar cadastro?' });
    // The focus starts on the harmless answer, so a hasty Enter discards nothing.
    await expect(button(question, 'Cancelar')).toBeFocused();
    // The corner lies outside the box. A click there must not count as an answer to the question.
    await page.mouse.click(5, 5);
    await expect(question).toBeVisible();

    // This Escape belongs to the question alone. If it also reached the form, a new question would
    // open or the typed name would be lost.
    await page.keyboard.press('Escape');
    await expect(question).toBeHidden();
    await expect(form.getByLabel('Nome / Razão social')).toHaveValue('Haras Serra do Cipó');
    await expect(form.getByLabel('Nome / Razão social')).toBeFocused();
  });

  test('after a chain of dialogs the focus is back where it began', async ({ page }) => {
    const opener = button(page, 'Ver laudo');
    await opener.click();
    await button(page, 'Cadastrar responsável').click();
    // The gallery has a field with the same label, so the last match is the one in the dialog.
    await expect(page.getByLabel('Nome / Razão social').last()).toBeFocused();
    await page.keyboard.press('Escape');
    await button(page, 'Descartar').click();
    await expect(page.getByRole('alertdialog')).toBeHidden();
    // The form was opened from a button inside the report, yet the focus belongs to the button on
    // the page that began the chain.
    await expect(opener).toBeFocused();
  });

  test('without anything to focus, the box itself holds the focus', async ({ page }) => {
    await button(page, 'Abrir aviso').click();
    const dialog = page.getByRole('dialog', { name: 'Manutenção' });
    await expect(dialog).toBeFocused();
    // With no other stop inside, Tab would leave for the page behind unless the dialog holds it.
    await page.keyboard.press('Tab');
    await expect(dialog).toBeFocused();
  });

  test('only a click that begins outside closes a dialog', async ({ page }) => {
    await button(page, 'Abrir aviso').click();
    const dialog = page.getByRole('dialog', { name: 'Manutenção' });
    await dialog.getByText('Sem nada').hover();
    // The press starts on text inside and ends outside, as when a selection is drawn too far. The
    // browser may report that as a click outside the box, so where it began has to decide.
    await page.mouse.down();
    await page.mouse.move(5, 5);
    await page.mouse.up();
    await expect(dialog).toBeVisible();
    await page.mouse.click(5, 5);
    await expect(dialog).toBeHidden();
  });

  test('a double click on what opens a dialog neither closes it nor answers it', async ({ page }) => {
    // The first click opens the dialog under the pointer; the second one then lands on the dialog
    // or its backdrop and must have no effect there.
    await button(page, 'Cadastrar cliente').dblclick();
    await expect(page.getByRole('dialog').getByLabel('Nome / Razão social')).toBeFocused();
  });
});

test('a rejected form leads to its first invalid field, and mending that one keeps the focus there', async ({
  page,
}) => {
  await button(page, 'Cadastrar cliente').click();
  const dialog = page.getByRole('dialog');
  const name = dialog.getByLabel('Nome / Razão social');
  // Enter submits the form from a later field, so the focus has to move back to the name, the
  // first of the two invalid fields.
  await dialog.getByLabel('Telefone').press('Enter');
  await expect(name).toBeFocused();
  await expect(name).toHaveAccessibleDescription('Informe o nome do cliente.');
  await expect(dialog.getByRole('alert').first()).toContainText('Formulário contém 2 erros.');

  // The name becomes valid with its first letter. If the focus then jumped to the next invalid
  // field, the rest would land there; the pause between keys gives the page time to do so.
  await page.keyboard.type('Ana Paula', { delay: 40 });
  await expect(name).toHaveValue('Ana Paula');
  await expect(name).not.toHaveAttribute('aria-invalid');
});

test('a field in error is described by its error alone', async ({ page }) => {
  // The region keeps the search on the gallery's own fields, where this one is in error from the
  // start.
  const name = page.getByRole('region', { name: 'Campos' }).getByLabel('Nome / Razão social *');
  await expect(name).toHaveAttribute('aria-invalid', 'true');
  await expect(name).toHaveAttribute('aria-required', 'true');
  await expect(name).toHaveAccessibleDescription('Informe o nome do cliente.');
  // The usual hint has to leave the page entirely, or it would compete with the error message.
  await expect(page.getByText('Como no documento')).toHaveCount(0);
});

test('a busy button ignores further clicks until its work is done', async ({ page }) => {
  const refresh = button(page, 'Atualizar lista');
  await refresh.dblclick();
  await expect(refresh).toBeDisabled();
  await expect(refresh).toHaveAttribute('aria-busy', 'true');
  await expect(refresh).toBeEnabled();
  // The double click came as two clicks, but the counter shows one: the second fell into the busy
  // time and was dropped.
  await expect(page.getByText('1 atualizações')).toBeVisible();
});

test.describe('toasts', () => {
  test('stay readable and usable above an open dialog', async ({ page }) => {
    const stack = page.getByRole('region', { name: 'Notificações' });
    await button(page, 'Avisar').click();
    await expect(stack.getByRole('status')).toContainText('Cadastro salvo.');
    await button(page, 'Abrir aviso').click();
    // The open dialog makes the page behind it inert, so the button used above can't be pressed
    // now. The event raises the second toast without it.
    await page.evaluate(() => {
      const detail = { message: 'Erro ao salvar cliente.', tone: 'danger' as const };
      window.dispatchEvent(new CustomEvent('erp:toast', { detail }));
    });
    await expect(stack.getByRole('alert')).toContainText('Erro ao salvar cliente.');
    // Closes the earlier toast; the error remains for the next step.
    await button(stack, 'Fechar notificação').first().click();
    // Whoever presses what lies beneath it.
    await stack.getByRole('alert').click({ position: { x: 20, y: 20 } });
    await expect(stack).toBeHidden();
    // The toasts lie outside the dialog's box, yet pressing them must not count as the click
    // outside that closes it.
    await expect(page.getByRole('dialog', { name: 'Manutenção' })).toBeVisible();
  });

  test('at most five show; an undo runs once and closes its toast', async ({ page }) => {
    const stack = page.getByRole('region', { name: 'Notificações' });
    await button(page, 'Excluir com desfazer').click();
    // It rises where the finger is: a second tap takes nothing back.
    await button(stack, 'Desfazer ação').click({ force: true });
    await expect(stack).toBeHidden();
    await button(page, 'Excluir com desfazer').click();
    await button(stack, 'Desfazer ação').click();
    // The second round waits for a steady button and does undo. The counter of 1 proves that the
    // early press added nothing.
    await expect(page.getByText('1 desfeitos')).toBeVisible();
    await expect(stack).toBeHidden();

    // Six messages are raised for five places, so one of them has to give way.
    for (let count = 0; count < 6; count += 1) await button(page, 'Avisar').click();
    await expect(stack.getByRole('status')).toHaveCount(5);
  });
});

test.describe('a number', () => {
  // Playwright's tap needs a context with touch, which is set for this group only.
  test.use({ hasTouch: true });

  test('is replaced by what is typed, or the part of it that was drawn over', async ({ page }) => {
    const limit = page.getByLabel('Limite de crédito (R$)');
    // Here the field has the focus before the click comes. That click still has to mark the whole
    // number, though it brings no new focus.
    const fromTheDialog = async () => {
      await limit.focus();
      await limit.click();
    };
    for (const enter of [() => limit.click(), () => limit.tap(), fromTheDialog]) {
      // Leaving the field first makes every round a fresh entry. Were the old number not replaced,
      // the digits would be added to it.
      await limit.blur();
      await enter();
      await page.keyboard.type('1500');
      await expect(limit).toHaveValue('1500');
    }
    await limit.blur();
    await limit.click();
    const end = { position: { x: 120, y: 18 } };
    // The first click marked the whole number; a second one sets the caret where it falls. At the
    // right end, "1500" and a typed 0 give "15000".
    await limit.click(end);
    await page.keyboard.type('0');
    await expect(limit).toHaveValue('15000');

    await limit.blur();
    await limit.hover(end);
    await page.mouse.down();
    // Dragging leftwards from the end marks only a part of the digits. How many depends on the
    // font, so the pattern asks for a kept beginning followed by 9; a bare "9" would mean that
    // everything was replaced.
    await limit.hover({ position: { x: 30, y: 18 } });
    await page.mouse.up();
    await page.keyboard.type('9');
    await expect(limit).toHaveValue(/^15*0*9$/);

    // Typed after Tab, and not yet finished.
    await limit.blur();
    await limit.focus();
    await page.keyboard.type('150');
    // Typing has already begun, so this click only places the caret: "150" becomes "1500". Marking
    // everything again would leave just "0".
    await limit.click(end);
    await page.keyboard.type('0');
    await expect(limit).toHaveValue('1500');

    // What closes above it with the press takes the field from under the finger.
    await limit.blur();
    // The field jumps 90 pixels upwards when it gets the focus, so the end of the tap no longer
    // meets it. The number must be marked all the same.
    await limit.evaluate((field) =>
      field.addEventListener('focus', () => field.style.setProperty('translate', '0 -90px')),
    );
    await limit.tap();
    await page.keyboard.type('2');
    await expect(limit).toHaveValue('2');
  });
});

test('half a number goes on after a look at another window, and a marked one is what gets pasted over', async ({
  page,
  context,
}) => {
  const limit = page.getByLabel('Limite de crédito (R$)');
  // Switching off the emulated focus goes through Chromium's own protocol, which other browsers
  // don't offer here.
  const devTools = await context.newCDPSession(page);
  // Tests otherwise let every page believe that it has the focus.
  await devTools.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  await limit.click();
  await page.keyboard.type('15');
  const other = await context.newPage();
  await other.bringToFront();
  // Focus moves between windows with a delay, so both changes are awaited before any further key
  // is sent.
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(false);
  await page.bringToFront();
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(true);
  // The field gets a focus event when the window returns. If that marked the "15", the two zeros
  // would replace it instead of making "1500".
  await page.keyboard.type('00');
  await expect(limit).toHaveValue('1500');

  await limit.blur();
  await limit.click();
  // The right click opens the way to "paste", so it must leave the number marked. The text
  // inserted next stands for the pasted one.
  await limit.click({ button: 'right' });
  await page.keyboard.insertText('250');
  await expect(limit).toHaveValue('250');
});

test.describe('a date', () => {
  test.use({ hasTouch: true });

  test('gives way to the one that is typed, and its time alone to another time', async ({ page }) => {
    const dueDate = page.getByLabel('Vencimento');
    // Click, touch and focus by script each have to mark the whole date. Only digits are typed;
    // the field adds the slashes.
    for (const enter of [() => dueDate.click(), () => dueDate.tap(), () => dueDate.focus()]) {
      await enter();
      await page.keyboard.type('30042026');
      await expect(dueDate).toHaveValue('30/04/2026');
      await dueDate.blur();
    }
    const visitedAt = page.getByLabel('Data e hora');
    // The position lies over the date, so only that part is marked, and the time of 07:30 has to
    // stay.
    await visitedAt.click({ position: { x: 20, y: 18 } });
    await page.keyboard.type('30042026');
    await visitedAt.blur();
    await expect(visitedAt).toHaveValue('30/04/2026 07:30');
    // Further right lies the time. Typing there replaces it and keeps the new date.
    await visitedAt.tap({ position: { x: 110, y: 18 } });
    await page.keyboard.type('08:15');
    await expect(visitedAt).toHaveValue('30/04/2026 08:15');
  });
});

test('a money field never rewrites what is being typed, nor what it can’t read', async ({
  page,
  context,
}) => {
  // The clipboard is written by script further down, which needs this permission.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const limit = page.getByLabel('Limite de crédito (R$)');
  // The third character is the letter O. Dropping it would silently turn the entry into 150, so
  // the text stays and the field reports an error.
  await limit.fill('15O0');
  await limit.blur();
  await expect(limit).toHaveValue('15O0');
  await expect(limit).toHaveAccessibleDescription('Informe só o número.');
  await limit.selectText();
  await page.keyboard.type('1500,5');
  // While the field is in use the text stands as typed; the second decimal is added only on
  // leaving.
  await expect(limit).toHaveValue('1500,5');
  await limit.blur();
  await expect(limit).toHaveValue('1500,50');

  await page.evaluate(() => navigator.clipboard.writeText('R$ 1.234,5'));
  await limit.selectText();
  // A pasted amount is tidied at once, without leaving the field: the currency sign and the
  // thousands point go, and 1.234,5 becomes 1234,50.
  await page.keyboard.press('ControlOrMeta+V');
  await expect(limit).toHaveValue('1234,50');
});

test('scrolling over a number does not change it', async ({ page }) => {
  const quantity = page.getByLabel('Quantidade');
  // The field needs the focus, because browsers change a number by the wheel only while it is
  // focused.
  await quantity.click();
  await page.mouse.wheel(0, 200);
  // The page must really have scrolled; otherwise the unchanged value would prove nothing.
  await page.waitForFunction(() => window.scrollY > 0);
  await expect(quantity).toHaveValue('40');
});

test('a date is typed the Brazilian way, and an impossible one is not swallowed', async ({ page }) => {
  const dueDate = page.getByLabel('Vencimento');
  await expect(dueDate).toHaveValue('12/03/2026');
  await dueDate.selectText();
  await page.keyboard.type('310426');
  await dueDate.blur();
  // April has 30 days. The date is kept with its short year for correction, and is neither cleared
  // nor moved on to May.
  await expect(dueDate).toHaveValue('31/04/26');
  await expect(dueDate).toHaveAccessibleDescription('Data inválida.');
  await dueDate.fill('30/04/26');
  await dueDate.blur();
  // A valid date gets its full year on leaving: 26 becomes 2026.
  await expect(dueDate).toHaveValue('30/04/2026');
  await expect(dueDate).not.toHaveAttribute('aria-invalid');
});

test('what is said of a field that is left does not move the button that is being pressed', async ({
  page,
}) => {
  const dueDate = page.getByLabel('Vencimento');
  await dueDate.selectText();
  await page.keyboard.type('310426');
  await page.getByLabel('Limite de crédito (R$)').hover();
  await page.mouse.down();
  await expect(dueDate).not.toBeFocused();
  // The field has lost the focus, but the button of the mouse is still down. An error shown now
  // could shift the layout and move the target away before the release.
  await expect(dueDate).not.toHaveAttribute('aria-invalid');
  await page.mouse.up();
  await expect(dueDate).toHaveAccessibleDescription('Data inválida.');
});

test('a field speaks up after its context menu, which keeps the release of the mouse to itself', async ({
  page,
}) => {
  const dueDate = page.getByLabel('Vencimento');
  await dueDate.hover();
  // No release follows on purpose: the context menu keeps it. A field that went on waiting for it
  // would never show its error.
  await page.mouse.down({ button: 'right' });
  await dueDate.selectText();
  await page.keyboard.type('310426');
  await page.keyboard.press('Tab');
  await expect(dueDate).toHaveAccessibleDescription('Data inválida.');
});

test('the same file can be picked twice', async ({ page }) => {
  const photo = { name: 'estrela.png', mimeType: 'image/png', buffer: Buffer.from('') };
  // Browsers report no change when an input is given the file it already holds. The second pick
  // therefore counts only if the input was emptied after the first.
  for (let pick = 1; pick <= 2; pick += 1) {
    // The wait starts before the click, so the event can't pass unnoticed.
    const chooser = page.waitForEvent('filechooser');
    await button(page, 'Escolher foto').click();
    await (await chooser).setFiles(photo);
    await expect(page.getByText('Foto: estrela.png')).toHaveCount(pick);
  }
});

/**
 * Goes through a menu on the page and then one inside a dialog. The page must be at rest
 * beforehand, and the dialog is still open afterwards.
 */
async function useMenus(page: Page): Promise<void> {
  await button(page, 'Mais ações').press('Enter');
  await expect(page.getByRole('menuitem', { name: 'Editar' })).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('menuitem', { name: 'Excluir' })).toBeFocused();
  await page.keyboard.press('Escape');

  await button(page, 'Ver laudo').click();
  const trigger = button(page, 'Ações do laudo');
  await trigger.press('Enter');
  await expect(page.getByRole('menuitem', { name: 'Imprimir' })).toBeFocused();
  // This one key press must close the menu and stop there; the checks below find the focus on the
  // trigger and the dialog still open.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('menu')).toBeHidden();
  await expect(trigger).toBeFocused();
  await expect(page.getByRole('dialog', { name: 'Hemograma completo' })).toBeVisible();
}

test('a menu is used by keyboard, and closing it leaves the dialog around it open', async ({ page }) => {
  await useMenus(page);
});

test('a name that is pasted over the chosen one is searched for as a whole', async ({ page }) => {
  const field = page.getByRole('combobox', { name: 'Proprietário' });
  await field.selectText();
  // The text arrives in one piece and without key presses, so the field has to react to the input
  // itself.
  await page.keyboard.insertText('Dona Ana Paula Teles Neta');
  await expect(field).toHaveValue('Dona Ana Paula Teles Neta');
});

test('menus and choices open in browsers without popovers, too', async ({ page }) => {
  // The script runs before the page's own at the next load, which is why a reload follows: the
  // gallery had already been opened with popovers.
  await page.addInitScript(() => Reflect.deleteProperty(HTMLElement.prototype, 'showPopover'));
  await page.reload();
  const field = page.getByRole('combobox', { name: 'Proprietário' });
  await choose(field, 'ana');
  await expect(field).toHaveValue(/Ana/);
  await useMenus(page);
});

test.describe('a worklist of five thousand rows', () => {
  test('draws only what is near, wherever it is scrolled', async ({ page }) => {
    const table = page.getByRole('table', { name: 'Fila operacional' });
    const rows = table.getByRole('row');
    // The table holds five thousand rows, but fewer than a hundred may exist in the document at a
    // time.
    expect(await rows.count()).toBeLessThan(100);
    await page.evaluate(() => window.scrollTo(0, document.documentElement.scrollHeight));
    await expect(table.getByText('Centro Hípico Vale Verde Ltda 5000')).toBeVisible();
    expect(await rows.count()).toBeLessThan(100);
    // The filter is set while the page is scrolled to the very end. The short result must still be
    // drawn, though that position no longer exists.
    await page.getByLabel('Nome do cliente').fill('ltda 4997');
    await expect(table.getByText('Centro Hípico Vale Verde Ltda 4997')).toBeVisible();
    await page.getByLabel('Nome do cliente').fill('');
    // The exact text is needed because a longer number that begins with 1 would match as well.
    await expect(table.getByText('Ana Paula Teles 1', { exact: true })).toBeVisible();
    // A window that was small is maximised.
    const drawn = await rows.count();
    await page.setViewportSize({ width: 1280, height: 3000 });
    // The taller window has room for more rows, which are drawn some time after the resize; hence
    // the polling.
    await expect.poll(() => rows.count()).toBeGreaterThan(drawn + 20);
  });

  test('comes back to the record that was left', async ({ page }) => {
    await page.evaluate(() => window.scrollTo(0, document.documentElement.scrollHeight / 2));
    const table = page.getByRole('table', { name: 'Fila operacional' });
    const open = table.getByRole('button', { name: /^Abrir ficha de/ }).nth(20);
    // The name is remembered instead of the position, since the rows in the document change with
    // scrolling and the twentieth may be another one later.
    const name = (await open.getAttribute('aria-label'))?.replace('Abrir ficha de ', '') ?? '';
    await open.click();
    await button(page, 'Voltar lista').click();
    const row = table.getByRole('row').filter({ hasText: name });
    // The row has to be drawn again before it can take the focus, so this covers the restored
    // position as well.
    await expect(row).toBeFocused();
    await expect(row).toBeInViewport();
  });
});
