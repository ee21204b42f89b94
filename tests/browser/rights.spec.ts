/*
 * Checks that rights which were taken away stay away, whichever device saves last. Two devices of
 * one clinic are signed in with different accounts, and the tests choose when each hears of the
 * other's changes: a form left open, an edit before the next sync, work without a network. Names
 * are edited along the way as a marker, so that a row shows both that the late edit arrived and
 * that it restored nothing. The last test signs in with a lesser profile and expects a refusal at
 * the button.
 */
import { type Browser, expect as expectSoon, type Locator, type Page, test } from '@playwright/test';
import { anEncounter, anEncounterItem } from '@tests/support/records.ts';
import { joinClinic, openDevice, PASSWORD, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { press, toast } from './page-parts.ts';

/** Each change takes passwords, whose derivation keeps a busy machine for seconds. */
const expect = expectSoon.configure({ timeout: 20_000 });

async function openUsers(page: Page): Promise<void> {
  // Asked before the first change, and again after some minutes.
  const question = page.getByRole('dialog', { name: 'Confirmar identidade' });
  // Playwright runs this by itself whenever the question stands in the way of a step, so the tests
  // below change users without typing the password each time.
  await page.addLocatorHandler(question, async () => {
    await question.getByLabel('Senha').fill(PASSWORD);
    await page.keyboard.press('Enter');
  });
  await page.goto('/#usuarios');
  await expect(page.getByRole('heading', { name: 'Workspace de usuários' })).toBeVisible();
}

async function createUser(page: Page, name: string, login: string, profile: string): Promise<void> {
  await press(page, 'Novo usuário');
  await page.getByLabel('Nome completo').fill(name);
  await page.getByLabel('Login (e-mail)').fill(login);
  // Enter leads on to the next step, where password and profile are asked.
  await page.keyboard.press('Enter');
  await page.getByLabel('Senha inicial').fill(PASSWORD);
  // Looked for in the dialog, so that a field of the same label on the page behind can't be meant.
  await page.getByRole('dialog').getByLabel('Perfil').selectOption(profile);
  await press(page, 'Salvar usuário');
  await expect(page.getByText('Usuário criado com sucesso.')).toBeVisible();
}

function openForm(page: Page, name: string): Promise<void> {
  return press(page, `Editar ${name}`);
}

/** From its first step on. */
async function saveForm(page: Page, changeAccess = async () => {}): Promise<void> {
  await press(page, 'Continuar');
  await changeAccess();
  await press(page, 'Salvar usuário');
  // The message of an earlier save may still be there.
  await expect(page.getByRole('dialog')).toBeHidden();
}

async function dismiss(page: Page, name: string): Promise<void> {
  // The button in the row only asks; the next one confirms.
  await press(page, `Inativar ${name}`);
  await press(page, 'Inativar');
  await expect(page.getByText('Usuário inativado com sucesso.')).toBeVisible();
}

/**
 * Finds the row by the name it shows now: after a renaming, the old name finds nothing.
 */
function rowOf(page: Page, name: string): Locator {
  return page.getByRole('table', { name: 'Usuários' }).getByRole('row').filter({ hasText: name });
}

/** Ana, the master, at the office; Carlos, an administrator, at the stable; and Bia. */
async function openClinic(browser: Browser) {
  const office = await openDevice(browser);
  const ana = await registerClinic(office);
  // The logins differ from Ana's only in the first "ana", which is replaced.
  const [bia, carlos] = [ana.replace('ana', 'bia'), ana.replace('ana', 'carlos')];
  await openUsers(office);
  await createUser(office, 'Carlos Lima', carlos, 'Administrador');
  await createUser(office, 'Bia Souza', bia, 'Usuário');
  const stable = await openDevice(browser);
  await signIn(stable, carlos);
  await openUsers(stable);
  // The tests start from two devices that both know Bia.
  await expect(rowOf(stable, 'Bia Souza')).toBeVisible();
  return { office, stable, carlos };
}

test('no later edit gives anybody back what was taken away', async ({ browser }) => {
  // Triples the time allowed, as three people are set up and many changes confirmed.
  test.slow();
  const { office, stable, carlos } = await openClinic(browser);

  // A form that was opened before the dismissal, and saved after it.
  await openForm(stable, 'Bia Souza');
  await dismiss(office, 'Bia Souza');
  await stable.getByLabel('Nome completo').fill('Beatriz Souza');
  await saveForm(stable);

  // Demoted, and online before the next sync.
  await openForm(office, 'Carlos Lima');
  await saveForm(office, async () => {
    await office.getByRole('dialog').getByLabel('Perfil').selectOption('Usuário');
  });
  // Carlos edits himself on the device that was signed in before his demotion.
  await openForm(stable, 'Carlos Lima');
  await stable.getByLabel('Nome completo').fill('Carlos Reis');
  await saveForm(stable);
  await expect(stable.getByRole('banner')).toContainText('Carlos Reis');
  // On both devices the new names must stand beside the lost rights: neither change may push out
  // the other.
  for (const page of [office, stable]) {
    await synchronize(page);
    await expect(rowOf(page, 'Beatriz Souza')).toContainText('Inativo');
    await expect(rowOf(page, 'Carlos Reis')).toContainText('Usuário');
  }

  // Dismissed while at work without a network.
  await stable.context().setOffline(true);
  await dismiss(office, 'Carlos Reis');
  await openForm(stable, 'Beatriz Souza');
  await stable.getByLabel('Nome completo').fill('Bia Souza');
  await saveForm(stable);
  await stable.context().setOffline(false);
  // Back on the network, the device learns of it and ends the session by itself.
  await expect(stable.getByRole('heading', { name: 'Acesse sua conta' })).toBeVisible();
  await expect(stable.getByText(/^Acesso encerrado: .* Carlos Reis/)).toBeVisible();
  await stable.getByLabel('Usuário (e-mail)').fill(carlos);
  await stable.getByLabel('Senha', { exact: true }).fill(PASSWORD);
  // The password is still the right one; it is the dismissal that keeps him out.
  await stable.keyboard.press('Enter');
  await expect(stable.getByText('Usuário inativo.')).toBeVisible();
  await synchronize(office);
  // The row is called "Bia Souza" again, so the edit made offline did arrive, and still she stays
  // inactive.
  for (const name of ['Bia Souza', 'Carlos Reis']) await expect(rowOf(office, name)).toContainText('Inativo');
});

test('rights taken away at the office are gone with the next sign-in on a phone that lay idle', async ({
  browser,
}) => {
  const { office, stable, carlos } = await openClinic(browser);
  await openForm(office, 'Carlos Lima');
  await saveForm(office, async () => {
    await office.getByRole('dialog').getByLabel('Perfil').selectOption('Usuário');
  });
  await press(stable, 'Sair');
  await stable.getByLabel('Usuário (e-mail)').fill(carlos);
  // Listening starts before the password is filled in, or the answer might already have passed.
  const accounts = stable.waitForResponse(/\/auth\/users/);
  await stable.getByLabel('Senha', { exact: true }).fill(PASSWORD);
  // Signing in waits for the fresh accounts; with the old ones Carlos could still enter as an
  // administrator.
  await accounts;
  await stable.keyboard.press('Enter');
  // The banner shows the profile next to the name, and it must be the lesser one.
  await expect(stable.getByRole('banner')).toContainText(/Carlos Lima\s*Usuário/);
});

test('who may neither register clients, close a visit nor invoice it is told before anything is typed', async ({
  browser,
  baseURL,
}) => {
  const page = await openDevice(browser);
  const ana = await registerClinic(page);
  const bia = ana.replace('ana', 'bia');
  const colleague = await joinClinic(String(baseURL), ana);
  await colleague.push('encounters', { ...anEncounter({ id: 'visit', animalNames: ['Estrela'] }) });
  await colleague.push('encounterItems', { ...anEncounterItem({ encounterId: 'visit', unitPrice: 100 }) });
  await openUsers(page);
  await createUser(page, 'Bia Souza', bia, 'Usuário');
  // Sends Bia's account and brings the colleague's visit into this browser, where she signs in
  // next.
  await synchronize(page);
  await press(page, 'Sair');
  await signIn(page, bia);
  await press(page, 'Abrir módulo Atendimentos');
  await page.getByRole('button', { name: /^Abrir ficha/ }).click();

  // Here and below, the refusal must answer the button itself, without a form being filled in
  // first.
  await press(page, 'Novo cliente');
  await expect(toast(page, 'Permissão insuficiente para salvar cliente.')).toBeVisible();
  await press(page, 'Finalizar');
  await expect(toast(page, 'Permissão insuficiente para finalizar atendimento.')).toBeVisible();
  await press(page, 'Enviar lote');
  await expect(toast(page, 'Você não tem permissão para enviar atendimentos para lote.')).toBeVisible();
  await press(page, 'Editar animais');
  await press(page, 'Cadastrar novo animal');
  await expect(toast(page, 'Permissão insuficiente para salvar animal.')).toBeVisible();
  // The dialog is still the one for choosing animals: no form for a new one has opened over it.
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Selecionar animais');
  // Closes that dialog, which would otherwise lie over the menu.
  await page.keyboard.press('Escape');
  await press(page, 'Abrir módulo Fiscal / NF-e');
  await press(page, 'Nova NFS-e');
  await expect(toast(page, 'Somente Administrador ou Master pode emitir nota fiscal.')).toBeVisible();
});
