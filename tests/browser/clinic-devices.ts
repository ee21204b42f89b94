import { randomUUID } from 'node:crypto';
import { type Browser, type BrowserContext, expect, type Page } from '@playwright/test';
import { TestDevice } from '../../server/central/test-device.ts';
import { acceptLegalDocuments } from './first-access.ts';

export const PASSWORD = 'cavalo-no-pasto';

/** Another device of somebody's clinic, or the first of a new one. */
export async function openDevice(browser: Browser): Promise<Page> {
  return openWindow(await browser.newContext());
}

export async function openWindow(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  // Everybody is asked once, before anything else can be done.
  const documents = page.getByRole('alertdialog', { name: 'Termos de Uso e Política de Privacidade' });
  await page.addLocatorHandler(documents, () => acceptLegalDocuments(page));
  await page.goto('/');
  return page;
}

/** Opens an account for a new clinic on the server, and gives the login of its master. */
export async function registerClinic(page: Page): Promise<string> {
  // Tests run side by side on one server: each has a clinic of its own.
  const login = `ana.${randomUUID().slice(0, 8)}@haras.com.br`;
  await page.getByRole('button', { name: 'Criar nova conta' }).click();
  await page.getByLabel('Código da nova conta/cliente').fill(login);
  await page.getByLabel('Nome da clínica/cliente').fill('Haras Boa Vista');
  await page.getByLabel('Responsável master').fill('Ana Prado');
  await page.getByLabel('E-mail do master').fill(login);
  await page.getByLabel('Senha do master').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expectSignedIn(page);
  return login;
}

export async function signIn(page: Page, login: string): Promise<void> {
  await page.getByLabel('Usuário (e-mail)').fill(login);
  await page.getByLabel('Senha', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expectSignedIn(page);
}

/** Somebody of the same clinic whose device never fails. */
export async function joinClinic(address: string, login: string): Promise<TestDevice> {
  const server = {
    fetch: async (request: Request) => {
      const { pathname } = new URL(request.url);
      return fetch(new Request(`${address}/__sync_api__${pathname}`, request));
    },
  };
  const colleague = new TestDevice(server, 'colleague');
  await colleague.signIn(login, PASSWORD);
  return colleague;
}

/** Sends what waits on this device, and fetches what the others sent. */
export async function synchronize(page: Page): Promise<void> {
  // An answer that was under way already may not know what the others have just sent.
  const pull = page.waitForRequest('**/sync/pull**');
  await askForSync(page);
  await (await pull).response();
  // What was joined with the others' work goes out with the next exchange, at least five seconds later.
  await expect(page.getByRole('button', { name: /Status: Operação saudável/ })).toBeVisible({
    timeout: 20_000,
  });
}

/** Whatever becomes of it. */
export async function askForSync(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Abrir central de sincronização/ }).click();
  await page.getByRole('button', { name: 'Sincronizar agora', exact: true }).click();
  await page.keyboard.press('Escape');
}

/** Before what only the person in front of the device may do. */
export async function confirmIdentity(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Confirmar identidade' });
  await dialog.getByLabel('Senha').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expect(dialog).toBeHidden({ timeout: 20_000 });
}

/** Turning the password into a key is slow on purpose, and a new device then fetches the clinic's records. */
export async function expectSignedIn(page: Page): Promise<void> {
  await expect(page.getByRole('button', { name: 'Sair', exact: true })).toBeVisible({ timeout: 20_000 });
}
