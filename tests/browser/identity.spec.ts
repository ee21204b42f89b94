/*
 * Checks who gets into the application, in browser tests that go through the sign-in screen: first
 * masters, lockout, accounts begun on one device, second factors, forgotten passwords, deactivated
 * users and a change of clinic. A page from openDevice stands for a device, and what one does
 * reaches another through the server. signIn ends at the Enter and expects nothing, because some
 * callers want a refusal, while signOut waits for the login form that the next sign-in needs.
 */
import { randomUUID } from 'node:crypto';
import { type APIRequestContext, expect as expectSoon, type Page, test } from '@playwright/test';
import { readAuthenticator } from '@tests/support/authenticator.ts';
import {
  confirmIdentity,
  expectSignedIn,
  openDevice,
  PASSWORD,
  registerClinic,
  synchronize,
} from './clinic-devices.ts';
import { button } from './page-parts.ts';
import { beginVisit } from './visit-steps.ts';

/** Each sign-in takes a password, whose derivation keeps a busy machine for seconds. */
const expect = expectSoon.configure({ timeout: 20_000 });

/** From the first field on with the keyboard alone. */
async function signIn(page: Page, login: string, password = PASSWORD): Promise<void> {
  // Tab has to lead from the login to the password, as the text goes wherever the focus is. Typing
  // adds to what the field holds, so callers that try again after a refusal clear it first.
  await page.getByLabel('Usuário (e-mail)').fill(login);
  await page.keyboard.press('Tab');
  await page.keyboard.type(password);
  await page.keyboard.press('Enter');
}

async function signOut(page: Page): Promise<void> {
  await button(page, 'Sair').click();
  await expect(page.getByRole('heading', { name: 'Acesse sua conta' })).toBeVisible();
}

async function openUsers(page: Page): Promise<void> {
  await page.goto('/#usuarios');
  await expect(page.getByRole('heading', { name: 'Workspace de usuários' })).toBeVisible();
}

test('an empty installation gets its first master, and whoever guesses is locked out', async ({
  browser,
}) => {
  const page = await openDevice(browser);
  await expect(page.getByText('Nenhum usuário local foi encontrado')).toBeVisible();
  await button(page, 'Criar usuário master somente local').click();
  await page.getByLabel('Nome completo').fill('Ana Prado');
  await page.getByLabel('E-mail').fill('ana@haras.com.br');
  await page.getByLabel('Senha').fill(PASSWORD);
  await page.getByLabel('Número CRMV').fill('12345');
  await page.keyboard.press('Enter');
  await expectSignedIn(page);
  await signOut(page);

  // After five guesses the right password opens nothing either. Each refusal is checked with the server.
  for (const password of ['palpite-1', 'palpite-2', 'palpite-3', 'palpite-4', 'palpite-5', PASSWORD]) {
    // The wait is set up before the sign-in, so that a quick answer isn't missed, and it is
    // awaited before the form is judged.
    const answered = page.waitForResponse('**/auth/login');
    await page.getByLabel('Senha', { exact: true }).clear();
    await signIn(page, 'ana@haras.com.br', password);
    await answered;
    await expect(button(page, 'Continuar')).toBeVisible();
  }
  // The page's clock is set six minutes ahead, 360,000 ms, after which the lock has to be over.
  // The right password still stands in the field from the last try, so Enter is enough.
  await page.clock.setFixedTime(Date.now() + 6 * 60_000);
  await page.getByLabel('Senha', { exact: true }).press('Enter');
  await expectSignedIn(page);
});

test('whoever began on this device alone goes on where they were with an account on the server', async ({
  browser,
}) => {
  const page = await openDevice(browser);
  // Eight characters of a random id keep the login unused on the server, where it becomes the
  // account's code too.
  const login = `eva.${randomUUID().slice(0, 8)}@haras.com.br`;
  await button(page, 'Criar usuário master somente local').click();
  await page.getByLabel('Nome completo').fill('Eva Nunes');
  await page.getByLabel('E-mail').fill(login);
  await page.getByLabel('Senha').fill(PASSWORD);
  await page.getByLabel('Número CRMV').fill('4411');
  await page.keyboard.press('Enter');
  await expectSignedIn(page);
  await beginVisit(page);
  // Stops in the middle of a word, and no button saves it; the sign-out right after has to keep
  // it.
  await page.getByLabel('S — Anamnese').fill('Cólica desde ontem, não com');
  await signOut(page);

  await button(page, 'Criar nova conta').click();
  await page.getByLabel('Código da nova conta/cliente').fill(login);
  await page.getByLabel('Nome da clínica/cliente').fill('Nunes Equinos');
  await page.getByLabel('Responsável master').fill('Eva Nunes');
  await page.getByLabel('E-mail do master').fill(login);
  await page.getByLabel('Senha do master').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expectSignedIn(page);
  await button(page, 'Abrir módulo Atendimentos').click();
  await expect(page.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem, não com');
  // The number 4411 was typed for the local user and isn't asked for in the account form, so it
  // shows that the two became one person.
  await expect(page.getByLabel('Veterinário responsável')).toContainText('Eva Nunes — CRMV-SP 4411');
});

test('two-step verification guards an account on its own device and on the next', async ({
  browser,
  request,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await openUsers(office);
  await button(office, 'Ativar verificação em 2 etapas').click();
  const key = (await office.locator('code').textContent()) ?? '';
  // Kept for later: having switched the verification on, this code must not open a sign-in.
  const usedCode = readAuthenticator(key);
  await office.getByLabel('Código do aplicativo').fill(usedCode);
  await office.getByLabel('Sua senha').fill(PASSWORD);
  await office.keyboard.press('Enter');
  const shownCodes = office.getByRole('status').filter({ hasText: 'Guarde estes' }).getByRole('listitem');
  // allTextContents reads at once without waiting, so the count of eight has to hold first.
  await expect(shownCodes).toHaveCount(8);
  const recoveryCodes = await shownCodes.allTextContents();
  await button(office, 'Já guardei').click();
  await signOut(office);

  const code = (page: Page) => page.getByLabel('Código do aplicativo autenticador');
  await signIn(office, login);
  await expect(code(office)).toBeFocused();
  await expect(office.getByRole('status')).toContainText('Senha conferida.');
  await code(office).fill(usedCode);
  await office.keyboard.press('Enter');
  await expect(office.getByRole('alert')).toContainText('Código inválido ou já utilizado.');
  // The code spent above would be refused again, so a different one is asked for with 1.
  await code(office).fill(readAuthenticator(key, 1));
  await office.keyboard.press('Enter');
  await expectSignedIn(office);

  const stable = await openDevice(browser);
  // A new password doesn't replace the second factor: the new device still asks for a code, and
  // one of the eight recovery codes answers it.
  await resetPassword(stable, request, login);
  // The new password stands there already.
  await code(stable).fill(recoveryCodes[0] ?? '');
  await stable.keyboard.press('Enter');
  await expectSignedIn(stable);
  await openUsers(stable);
  await expect(stable.getByText('Ativa', { exact: true }).first()).toBeVisible();
});

/**
 * Goes from the login form through the request for a token to a new password, and ends at the
 * Enter: one caller then expects to be signed in, the other to be asked for a code. The notice has
 * to be there before the token is read, since it shows that the request was answered. A test route
 * of the server hands out the token in place of the e-mail.
 */
async function resetPassword(page: Page, request: APIRequestContext, login: string): Promise<void> {
  await button(page, 'Esqueci minha senha').click();
  await page.getByLabel('E-mail cadastrado').fill(login);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Se a conta existir')).toBeVisible();
  const reply = await request.get('/__sync_api__/test/reset-token', { params: { login } });
  await page.getByLabel('Token recebido por e-mail').fill((await reply.json()).token);
  await page.getByLabel('Nova senha').fill('outra-senha-boa');
  await page.keyboard.press('Enter');
}

test('somebody new gets a forgotten password back, and is shut out of a second device', async ({
  browser,
  request,
}) => {
  // Tests run side by side on one server.
  const login = `bia.${randomUUID().slice(0, 8)}@haras.com.br`;
  const office = await openDevice(browser);
  await registerClinic(office);
  await openUsers(office);
  await button(office, 'Novo usuário').click();
  await office.getByLabel('Nome completo').fill('Bia Souza');
  await office.getByLabel('Login (e-mail)').fill(login);
  await office.keyboard.press('Enter');
  await office.getByLabel('Senha inicial').fill(PASSWORD);
  await office.keyboard.press('Enter');
  await confirmIdentity(office);
  await expect(office.getByText('Usuário criado com sucesso.')).toBeVisible();

  const stable = await openDevice(browser);
  await resetPassword(stable, request, login);
  await expectSignedIn(stable);

  await button(office, 'Abrir Bia Souza').click();
  // She has never signed in here, so this device can't know whether she has a second factor.
  await expect(button(office, 'Resetar 2FA')).toBeVisible();
  await button(office, 'Inativar usuário').click();
  await button(office, 'Inativar').click();
  await expect(office.getByText('Usuário inativado com sucesso.')).toBeVisible();
  // Coming back to the network starts a sync.
  await stable.context().setOffline(true);
  await stable.context().setOffline(false);
  await expect(stable.getByRole('heading', { name: 'Acesse sua conta' })).toBeVisible({ timeout: 20_000 });
  await signIn(stable, login, 'outra-senha-boa');
  await expect(stable.getByText('Usuário inativo.')).toBeVisible();
});

test('a device changes clinics only once nothing of the old one would be lost', async ({ browser }) => {
  const other = await registerClinic(await openDevice(browser));
  const device = await openDevice(browser);
  const own = await registerClinic(device);
  // With pushes cut off, the new client stays on this device as a change that hasn't been sent.
  // Other requests still go through, so the sign-ins below can be answered.
  await device.route('**/sync/push', (route) => route.abort());
  await device.goto('/#clientes');
  await button(device, 'Novo cliente').first().click();
  await device.getByLabel('Nome / Razão social').fill('Haras da Ana');
  await button(device, 'Salvar').click();
  await expect(device.getByText('Haras da Ana').first()).toBeVisible();
  await signOut(device);

  await signIn(device, other);
  await expect(device.getByText(/^Este aparelho tem \d+ alteraç\S+ ainda não sincronizada/)).toBeVisible();
  // Pushes are let through again, but the change belongs to the old clinic: somebody has to sign
  // in there and synchronize before the device may change over.
  await device.unroute('**/sync/push');
  await device.getByLabel('Senha', { exact: true }).clear();
  await signIn(device, own);
  await expectSignedIn(device);
  await synchronize(device);
  await signOut(device);

  await signIn(device, other);
  await expect(device.getByText('0 clientes listados')).toBeVisible();
  await synchronize(device);
  await signOut(device);
  await signIn(device, own);
  // Back in the first clinic the client is there once, neither lost nor doubled.
  await expect(device.getByText('1 cliente listado')).toBeVisible();
});
