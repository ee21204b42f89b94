import { join } from 'node:path';
import { type BrowserContext, test as base, type Page } from '@playwright/test';
import { SAMPLE_PASSWORD } from '@tests/support/clinic/staff.ts';
import { withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { SAMPLE_CLINIC } from '@tests/support/clinic-browser/sample-clinic.ts';
import { type Look, ORIGIN, PICTURES_FOLDER } from './looks.ts';

interface Devices {
  look: Look;
  /** A device of the sample clinic where nobody is signed in yet. */
  device: BrowserContext;
  /** The same device, with the clinic's owner at work. */
  clinic: BrowserContext;
}

export const test = base.extend<{ takePicture: (page: Page, name: string) => Promise<void> }, Devices>({
  look: [
    { name: '', width: 0, height: 0, theme: 'light' },
    { scope: 'worker', option: true },
  ],
  device: [
    async ({ look: { width, height, theme } }, use) => {
      const isPhone = width < 768;
      const options = {
        baseURL: ORIGIN,
        viewport: { width, height },
        isMobile: isPhone,
        hasTouch: isPhone,
        serviceWorkers: 'block',
      } as const;
      await withClinicBrowser(options, async (context) => {
        await context.clock.setFixedTime(SAMPLE_CLINIC.today);
        await context.addInitScript((chosen) => localStorage.setItem('ost-theme', chosen), theme);
        await use(context);
      });
    },
    { scope: 'worker', timeout: 60_000 },
  ],
  clinic: [
    async ({ device }, use) => {
      const page = await device.newPage();
      await page.goto('/');
      await page.getByLabel('Usuário (e-mail)').fill('marina');
      await page.getByLabel('Senha', { exact: true }).fill(SAMPLE_PASSWORD);
      await page.keyboard.press('Enter');
      await page.locator('#erp-main-content').waitFor();
      await page.close();
      await use(device);
    },
    { scope: 'worker', timeout: 60_000 },
  ],
  takePicture: async ({ look }, use) => {
    await use(async (page, name) => {
      await page.evaluate(untilStill);
      await showWholeForm(page, look);
      await page.screenshot({
        path: join(PICTURES_FOLDER, name, `${look.name}.png`),
        animations: 'disabled',
      });
      await page.setViewportSize(look);
    });
  },
});

const LONGEST_FORM = 3000;

/** What scrolls a little is shown to its end; an endless list stays cut off. */
async function showWholeForm(page: Page, { width, height }: Look): Promise<void> {
  const hidden = await page.evaluate((longest) => {
    const heights = [...document.querySelectorAll('*')]
      .filter((element) => /auto|scroll/.test(getComputedStyle(element).overflowY))
      .concat(document.documentElement)
      .map((element) => element.scrollHeight - element.clientHeight);
    return Math.max(0, ...heights.filter((each) => each < longest));
  }, LONGEST_FORM);
  if (hidden === 0) return;
  await page.setViewportSize({ width, height: height + hidden });
  await page.evaluate(untilStill);
}

/** Runs in the page: resolves once fonts and data are there and nothing has changed for a moment. */
async function untilStill(): Promise<void> {
  await document.fonts.ready;
  const start = performance.now();
  let lastChange = start;
  const observer = new MutationObserver(() => {
    lastChange = performance.now();
  });
  observer.observe(document.documentElement, { subtree: true, childList: true, attributes: true });
  const isStill = () =>
    performance.now() - lastChange > 250 && document.querySelector('[aria-busy="true"]') === null;
  // Some pictures are of something that loads.
  while (!isStill() && performance.now() - start < 5000) {
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  observer.disconnect();
}
