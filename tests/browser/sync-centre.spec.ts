/*
 * Tests the panel where conflicting edits are settled. Helper code is imported inside the page,
 * where it creates a held edit and later reads back the client and the state of its changes. The
 * first group takes three choices through the same steps; the last test settles several edits at
 * once and then discards a quarantine. Both the panel's words and the stored outcome count.
 */
import { expect, type Locator, type Page, test } from '@playwright/test';
import { DEVELOPMENT_ORIGIN } from '../support/clinic-browser/address.ts';

/**
 * A path for the browser, not for the test runner: the development server delivers this module
 * when the page imports it.
 */
const HELD_EDITS = '/tests/browser/held-edits.ts';

type HeldEdits = typeof import('./held-edits.ts');

const MINE = '(31) 99842-1177';
const THEIRS = '(31) 99811-0004';

// The button appears once the sample clinic is signed in and drawn, so the helpers find a prepared
// database.
test.beforeEach(async ({ page }) => {
  await page.goto(`${DEVELOPMENT_ORIGIN}/tests/browser/shell.html`);
  await expect(page.getByRole('button', { name: /^Abrir central de sincronização/ })).toBeVisible();
});

function holdEdit(page: Page, name: string, aggregateType = 'clients'): Promise<string> {
  return page.evaluate(
    async ({ modulePath, edit }) => {
      // The path arrives as an argument because this function runs in the page, where the
      // constants of the test file don't exist.
      const { holdClientEdit }: HeldEdits = await import(modulePath);
      return holdClientEdit(edit);
    },
    { modulePath: HELD_EDITS, edit: { name, aggregateType, phone: MINE, phoneOnServer: THEIRS } },
  );
}

function readClientAndChanges(page: Page, id: string) {
  return page.evaluate(
    async ({ modulePath, clientId }) => {
      const heldEdits: HeldEdits = await import(modulePath);
      return heldEdits.readClientAndChanges(clientId);
    },
    { modulePath: HELD_EDITS, clientId: id },
  );
}

async function openSyncCentre(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: /^Abrir central de sincronização/ }).click();
  return page.getByRole('dialog', { name: 'Central de sincronização' });
}

/** The edits that wait for a choice; the same records may also stand in the quarantine. */
function heldEdits(centre: Locator): Locator {
  // Filtering by this text leaves out the quarantine's entries, which would otherwise be counted
  // as open choices.
  return centre.getByRole('listitem').filter({ hasText: 'Conflito de edição' });
}

// The three choices differ in what stays stored. Keeping the newest takes the server's number,
// saving one's own keeps the local number, and both leave a pending change. Dismissing keeps the
// local number too, but its change remains in conflict.
for (const { choice, notice, outcome, quarantined } of [
  {
    choice: 'Manter a mais recente',
    notice: 'Mantida a versão mais recente (do servidor). Sua edição anterior foi descartada.',
    outcome: { phone: THEIRS, changes: ['pending'] },
    quarantined: [/Haras Serra do Cipó.*de novo na fila de envio/],
  },
  {
    choice: 'Salvar minha versão',
    notice: 'Sua versão foi recolocada na fila para sobrescrever o servidor na próxima sincronização.',
    outcome: { phone: MINE, changes: ['pending'] },
    quarantined: [/Haras Serra do Cipó.*de novo na fila de envio/],
  },
  {
    choice: 'Dispensar',
    notice: 'Conflito dispensado. Sua versão local foi mantida; nada foi enviado ao servidor.',
    outcome: { phone: MINE, changes: ['conflict'] },
    quarantined: [/Haras Serra do Cipó.*O que fazer: Reenvie/],
  },
]) {
  test(`a held edit is compared and settled: ${choice}`, async ({ page }) => {
    const id = await holdEdit(page, 'Haras Serra do Cipó');
    const centre = await openSyncCentre(page);
    const held = heldEdits(centre);
    await expect(held).toContainText('Haras Serra do Cipó');
    await expect(held).toContainText(`Telefone: "${MINE}" → "${THEIRS}"`);

    await held.getByRole('button', { name: choice }).click();
    await expect(centre.getByRole('status')).toHaveText(notice);
    // The locator is evaluated anew here: once the edit is settled no entry matches it, and that
    // counts as hidden.
    await expect(held).toBeHidden();
    // A list with one pattern demands exactly one matching entry, so a duplicate in the quarantine
    // would fail too.
    await expect(centre.getByRole('listitem').filter({ hasText: 'O que fazer' })).toHaveText(quarantined);
    expect(await readClientAndChanges(page, id)).toEqual(outcome);
  });
}

test('settling all of them stops at the first that fails and says how far it came', async ({ page }) => {
  await holdEdit(page, 'Ana');
  // The server's version of this kind can't be taken over by hand.
  await holdEdit(page, 'Bento', 'payments');
  await holdEdit(page, 'Clara');
  const centre = await openSyncCentre(page);
  await expect(heldEdits(centre)).toHaveCount(3);

  await centre.getByRole('button', { name: 'Resolver todos (manter os mais recentes)' }).click();
  // The edits are taken from the last to the first: Clara is settled, Bento fails, and Ana is not
  // tried. That makes one of three.
  await expect(centre.getByRole('status')).toHaveText(/^Resolvidos 1 de 3\. Tipo não suportado/);
  await expect(heldEdits(centre)).toHaveCount(2);
  // Clara is gone, while the failed edit and the untried one both remain open to a choice.
  await expect(heldEdits(centre)).toContainText(['Bento', 'Ana']);

  // The choice is made far below the panel that tells how it ended.
  await centre.getByRole('button', { name: 'Descartar quarentena' }).last().click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Descartar' }).click();
  await expect(centre.getByRole('status')).toHaveText(/^Quarentena de .* descartada/);
  // The panel has to be scrolled back to its message; being present somewhere above would not be
  // enough.
  await expect(centre.getByRole('status')).toBeInViewport({ ratio: 1 });
});
