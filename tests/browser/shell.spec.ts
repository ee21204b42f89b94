/*
 * Checks the frame around the modules: addresses and history, permissions, keyboard and focus, the
 * menu at several widths, stored appearance, print windows and failed downloads. Most tests enter
 * a new clinic; those that need a particular user open the sample clinic on the development
 * server. The tests share expectModule, which compares the visible heading with the address, so a
 * module that opens under a wrong address fails as well.
 */
import { expect, type Page, test } from '@playwright/test';
import { DEVELOPMENT_ORIGIN } from '../support/clinic-browser/address.ts';
import { enterNewClinic } from './first-access.ts';

/** The development server has the sample clinic, whose receptionist may open seven modules. */
const SAMPLE_CLINIC = `${DEVELOPMENT_ORIGIN}/tests/browser/shell.html`;
const PHONE = { width: 390, height: 844 };

/**
 * The name is matched as a part of the button's full name, so a label that says more after the
 * module's name is still found.
 */
function moduleLink(page: Page, module: string) {
  return page.getByRole('button', { name: `Abrir módulo ${module}` });
}

/**
 * The address is what follows the origin: path, query and hash. It is polled because the heading
 * may appear before the address has been rewritten.
 */
async function expectModule(page: Page, title: string, address: string): Promise<void> {
  await expect(page.getByRole('heading', { level: 1, name: title })).toBeVisible();
  await expect.poll(() => page.evaluate(() => location.href.slice(location.origin.length))).toBe(address);
}

test('an address opens its module, and the browser goes back and forth between modules', async ({ page }) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  // The query has to survive while the hash is reduced to its module: "#/clientes/123" becomes
  // "#clientes".
  await enterNewClinic(page, '/?origem=atalho#/clientes/123');
  await expectModule(page, 'Clientes', '/?origem=atalho#clientes');
  const sidebarToggle = page.getByRole('button', { name: 'Recolher menu' });
  await expect(sidebarToggle).toBeVisible();

  await moduleLink(page, 'Agenda').click();
  await expectModule(page, 'Agenda', '/?origem=atalho#agenda');
  // At the same window width the button shows in Clientes but not in Agenda, so its presence
  // depends on the open module.
  await expect(sidebarToggle).toBeHidden();
  await page.goBack();
  await expectModule(page, 'Clientes', '/?origem=atalho#clientes');
  await page.goForward();
  await expectModule(page, 'Agenda', '/?origem=atalho#agenda');

  // A module is read from the hash and not from the path: "/clientes/123" has no hash, so it ends
  // at "/#dashboard".
  await page.goto('/clientes/123');
  await expectModule(page, 'Dashboard', '/#dashboard');
});

test('a module that the user may not open gives way to the dashboard, however often it is asked for', async ({
  page,
}) => {
  await page.goto(`${SAMPLE_CLINIC}?user=recepcao#usuarios`);
  // The page was loaded from a longer path, yet the address that remains is "/" with the query
  // kept.
  await expectModule(page, 'Dashboard', '/?user=recepcao#dashboard');
  await expect(page.getByRole('navigation').getByRole('listitem')).toHaveCount(7);
  // Changing only the hash loads no new page. This covers the refusal in a running application,
  // after the one at start-up above.
  await page.evaluate(() => location.assign('#usuarios'));
  await expectModule(page, 'Dashboard', '/?user=recepcao#dashboard');
});

test('who signs in in another tab finds nothing that the first user had open', async ({ page, context }) => {
  await page.goto(`${SAMPLE_CLINIC}#clientes`);
  await page.getByRole('button', { name: 'Novo cliente' }).first().click();
  const name = page.getByLabel('Nome / Razão social');
  await name.fill('Haras ainda sem contrato');
  // A page of the same context shares its storage with the first, as a second tab does; a new
  // context would be a separate browser profile.
  const other = await context.newPage();
  await other.goto(`${SAMPLE_CLINIC}?user=recepcao#agenda`);
  await expectModule(other, 'Agenda', '/?user=recepcao#agenda');
  await expect(name).toBeHidden();
  // The first tab stays on its module, but the half-filled form must be gone.
  await expect(page.getByRole('heading', { level: 1, name: 'Clientes' })).toBeVisible();
});

test('the keyboard skips to the content of the open module', async ({ page }) => {
  await enterNewClinic(page, '/#agenda');
  // A reload puts the focus back at the start of the document, so that the first Tab reaches the
  // skip button.
  await page.reload();
  await expectModule(page, 'Agenda', '/#agenda');
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: 'Ir para o conteúdo principal' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.locator('#erp-main-content')).toBeFocused();
  // The hash names the module, so skipping must move the focus without putting "#erp-main-content"
  // into the address.
  await expectModule(page, 'Agenda', '/#agenda');
});

test('on a notebook the mouse can keep the menu open', async ({ page }) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await enterNewClinic(page);
  await moduleLink(page, 'Agenda').hover();
  await page.getByRole('button', { name: 'Fixar menu expandido' }).click();
  // The pointer leaves the menu, which hovering alone had opened; only the pinning can now keep it
  // wide. The ratio of 1 demands that the button be wholly in view.
  await page.mouse.move(800, 400);
  await expect(page.getByRole('button', { name: 'Voltar para menu compacto' })).toBeInViewport({ ratio: 1 });
});

test('on a phone the open menu has the focus, and gives it back', async ({ page }) => {
  await page.setViewportSize(PHONE);
  await enterNewClinic(page);
  const opener = page.getByRole('button', { name: 'Abrir navegação' });
  const content = page.locator('#erp-main-content');
  await expect(moduleLink(page, 'Agenda')).not.toBeInViewport();
  // It would keep a page that nobody uses from loading a new version.
  await expect(page.locator('[aria-modal="true"]')).toHaveCount(0);
  await opener.focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('navigation').getByRole('button', { name: 'Fechar navegação' })).toBeFocused();
  // While the menu is open the content is inert, so neither Tab nor a click can reach what lies
  // behind it.
  await expect(content).toHaveAttribute('inert');
  await page.keyboard.press('Escape');
  await expect(opener).toBeFocused();

  // The menu is opened a second time to cover its other way of closing: choosing a module also has
  // to make the content usable again.
  await opener.click();
  await moduleLink(page, 'Agenda').click();
  await expectModule(page, 'Agenda', '/#agenda');
  await expect(content).not.toHaveAttribute('inert');
});

test('the stored theme and density hold before anything is painted', async ({ page }) => {
  // With the bundled scripts blocked the application can't start, so the attributes checked below
  // must come from something that runs without them.
  await page.route('**/assets/*.js', (route) => route.abort());
  await page.addInitScript(() => {
    localStorage.setItem('ost-theme', 'system');
    localStorage.setItem('ost-density', 'compact');
  });
  // The stored theme is "system", so the emulated dark preference decides that the attribute
  // becomes "dark".
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.goto('/');
  const root = page.locator('html');
  await expect(root).toHaveAttribute('data-theme', 'dark');
  await expect(root).toHaveAttribute('data-density', 'compact');
});

test('a print window that is still empty starts no second application', async ({ page }) => {
  await enterNewClinic(page);
  // The wait begins before the window is opened; begun afterwards, it could miss the event.
  const opening = page.waitForEvent('popup');
  await page.evaluate(() => window.open('/print-runtime/document', '_blank', 'popup'));
  const printWindow = await opening;
  // An empty root is also what a page shows before it starts. Waiting until the network is quiet
  // gives a second application time to appear.
  await printWindow.waitForLoadState('networkidle');
  await expect(printWindow.locator('#root')).toBeEmpty();
});

test.describe('without the background worker', () => {
  // A service worker could answer the request for the module itself, and the blocked route below
  // would then never be asked.
  test.use({ serviceWorkers: 'block' });

  test('a module that could not be fetched is fetched again when the user asks', async ({ page }) => {
    await enterNewClinic(page);
    const unit = '**/assets/clients-screen-*.js';
    await page.route(unit, (route) => route.abort());
    await moduleLink(page, 'Clientes').click();
    const failure = page.getByRole('alert').filter({ hasText: 'Erro ao carregar o módulo' });
    await expect(failure).toBeVisible();

    await moduleLink(page, 'Agenda').click();
    await expectModule(page, 'Agenda', '/#agenda');
    // The user comes back while the file is still blocked, so the error shows again. The block is
    // lifted only then, which leaves the button to cause the new download.
    await moduleLink(page, 'Clientes').click();
    await page.unroute(unit);
    await failure.getByRole('button', { name: 'Tentar novamente' }).click();
    await expectModule(page, 'Clientes', '/#clientes');
  });
});
