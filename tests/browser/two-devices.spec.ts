/*
 * Lets two people change the same client, first on separate devices and then in two windows of one
 * device. The first test creates a conflict by cutting the office off the network, settles it by
 * choice and ends with a deletion that reaches the other device. The second has no network
 * conflict: the form itself notices that the stored text changed after it was opened. The helper
 * change makes a complete edit and returns to the list, so a further edit can start there.
 */
import { expect, type Locator, type Page, test } from '@playwright/test';
import { openDevice, openWindow, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { press } from './page-parts.ts';

const CLIENT = 'Haras Serra do Cipó';
const PHONE = '(31) 99811-0004';

/**
 * The search is tied to the table of clients, so the same name elsewhere on the page is not taken
 * for the row.
 */
function rowOf(page: Page): Locator {
  return page.getByRole('table', { name: 'Clientes' }).getByRole('row').filter({ hasText: CLIENT });
}

/**
 * Must start on the list of clients, and ends there again. The keys of the fields are the labels
 * shown in the form.
 */
async function change(page: Page, fields: Readonly<Record<string, string>>): Promise<void> {
  await press(page, `Abrir ficha de ${CLIENT}`);
  await press(page, 'Editar');
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text);
  await press(page, 'Salvar');
  // The confirmation is awaited before leaving, so the list is not opened while the save is still
  // running.
  await expect(page.getByText('Cliente atualizado.')).toBeVisible();
  await press(page, 'Voltar lista');
}

test('of two notes written without a network somebody chooses one, all else stands, and a deletion reaches everybody', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await press(office, 'Abrir módulo Clientes');
  await press(office, 'Novo cliente');
  await office.getByLabel('Nome / Razão social').fill(CLIENT);
  await press(office, 'Salvar');
  await press(office, 'Voltar lista');
  await synchronize(office);
  const stable = await openDevice(browser);
  await signIn(stable, login);
  await press(stable, 'Abrir módulo Clientes');
  await expect(rowOf(stable)).toBeVisible();
  await stable.getByRole('button', { name: /^Abrir central de sincronização/ }).click();
  // A time of the last synchronization shows that the stable has finished one, so its next edit
  // starts from the shared version of the client.
  await expect(stable.getByText(/^Último: \d+ · /)).toBeVisible();
  await stable.keyboard.press('Escape');

  // Being offline belongs to the office's context alone; the stable, in another one, keeps its
  // network.
  await office.context().setOffline(true);
  await change(office, { 'Notas internas': 'Portão azul' });
  // Both devices change the notes, but only the stable changes the phone. Just the notes should
  // need a choice; the phone number has to pass without a question.
  await change(stable, { 'Notas internas': 'Portão verde', 'Telefone / WhatsApp': PHONE });
  await synchronize(stable);
  await office.context().setOffline(false);

  // Nobody presses anything in the office here: the return of the network has to be enough to
  // fetch the other text and announce the choice.
  await expect(office.getByRole('button', { name: /^Abrir central de sincronização/ })).toHaveAccessibleName(
    /Escolha um texto/,
  );
  await press(office, `Abrir ficha de ${CLIENT}`);
  await expect(office.getByText('Outra pessoa também escreveu em “Observações”')).toBeVisible();
  await press(office, 'Escolher o texto');
  const choice = office.getByRole('dialog', { name: 'Qual texto fica?' });
  await expect(choice).toContainText('Portão azul');
  await expect(choice).toContainText('Portão verde');
  // The button is sought within the dialog. From the office's side "mine" is "Portão azul", the
  // text expected on the stable later.
  await press(choice, 'Fica o meu');
  await expect(office.getByRole('button', { name: 'Escolher o texto' })).toBeHidden();
  await press(office, 'Voltar lista');
  await office.getByRole('button', { name: /^Abrir central de sincronização/ }).click();
  await press(office, 'Sincronizar agora');
  await expect(office.getByRole('dialog').getByRole('status')).toHaveText('Sincronização concluída.');
  await office.keyboard.press('Escape');
  await synchronize(stable);
  // The office never typed this number. Its presence shows that sending the chosen note did not
  // undo the stable's other change.
  await expect(rowOf(stable)).toContainText(PHONE);

  await press(stable, `Abrir ficha de ${CLIENT}`);
  await expect(stable.getByText('Portão azul')).toBeVisible();
  await press(stable, 'Excluir');
  await press(stable.getByRole('alertdialog'), 'Excluir cliente');
  await expect(rowOf(stable)).toBeHidden();
  await synchronize(stable);
  // The stable has sent the deletion by now; the office has to drop its own copy instead of
  // bringing the client back.
  await synchronize(office);
  await expect(rowOf(office)).toBeHidden();
});

test('what somebody wrote in another window while a form was open is read before it is replaced', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  await registerClinic(office);
  await press(office, 'Abrir módulo Clientes');
  await press(office, 'Novo cliente');
  await office.getByLabel('Nome / Razão social').fill(CLIENT);
  await press(office, 'Salvar');
  await press(office, 'Editar');
  await office.getByLabel('Notas internas').pressSequentially('Portão azul');
  // A window of the same context works on the same local data, so no synchronization takes part in
  // this conflict.
  const other = await openWindow(office.context());
  await press(other, 'Abrir módulo Clientes');
  await change(other, { 'Notas internas': 'Portão verde' });

  await press(office, 'Salvar');
  // The first save must not go through: it shows the other text and leaves one's own in the field.
  await expect(office.getByText('Outra pessoa escreveu aqui: Portão verde', { exact: true })).toBeVisible();
  await expect(office.getByLabel('Notas internas')).toHaveValue('Portão azul');
  // The caret goes to the end so that the addition follows the text: "Portão azul" becomes "Portão
  // azul ou verde".
  await office.getByLabel('Notas internas').press('End');
  await office.getByLabel('Notas internas').pressSequentially(' ou verde');
  // The other text has been shown by now, so this second save may replace it.
  await press(office, 'Salvar');
  await expect(office.getByText('Cliente atualizado.')).toBeVisible();
  await expect(office.getByText('Portão azul ou verde')).toBeVisible();
});
