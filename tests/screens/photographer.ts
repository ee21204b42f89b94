import { join } from 'node:path';
import { type BrowserContext, test as base, type Page } from '@playwright/test';
import { acceptLegalDocuments } from '@tests/browser/first-access.ts';
import { TEN_YEAR_CLINIC } from '@tests/support/clinic/ten-year-clinic.ts';
import { withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { signIn } from '@tests/support/clinic-browser/sign-in.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { LOOKS, type Look, PICTURES_FOLDER } from './looks.ts';

interface PictureOptions {
  /** Shows at most this much of what lies below: forms to their end, but no endless list. */
  below?: number;
}

interface Fixtures {
  /** A new page of the clinic's device. */
  page: Page;
  /** A device of the sample clinic, where nobody is signed in. */
  device: BrowserContext;
  takePicture: (page: Page, name: string, options?: PictureOptions) => Promise<void>;
}

interface WorkerFixtures {
  look: Look;
  /** A device where the clinic's owner is at work. */
  clinic: BrowserContext;
}

export const test = base.extend<Fixtures, WorkerFixtures>({
  look: [LOOKS[0], { scope: 'worker', option: true }],
  clinic: [
    async ({ look }, use) => {
      await withClinicBrowser(deviceOptions(look), async (context) => {
        await arrange(context, look);
        const page = await context.newPage();
        await signIn(page);
        await acceptLegalDocuments(page);
        await waitForSync(page);
        await leave(page);
        await use(context);
      });
    },
    { scope: 'worker', timeout: 300_000 },
  ],
  device: async ({ look }, use) => {
    await withClinicBrowser(deviceOptions(look), async (context) => {
      await arrange(context, look);
      await use(context);
    });
  },
  page: async ({ clinic }, use) => {
    const page = await clinic.newPage();
    await use(page);
    await leave(page);
  },
  takePicture: async ({ look }, use) => {
    await use(async (page, name, { below = 3000 } = {}) => {
      await page.evaluate(untilStill);
      const hidden = await page.evaluate(measureHiddenContent, below);
      await page.setViewportSize({ width: look.width, height: look.height + hidden });
      if (hidden > 0) await page.evaluate(untilStill);
      await page.screenshot({
        path: join(PICTURES_FOLDER, name, `${look.name}.png`),
        animations: 'disabled',
      });
    });
  },
});

function deviceOptions({ width, height }: Look) {
  const isPhone = width < 768;
  return {
    viewport: { width, height },
    isMobile: isPhone,
    hasTouch: isPhone,
  } as const;
}

async function arrange(context: BrowserContext, { theme }: Look): Promise<void> {
  await context.clock.install({ time: TEN_YEAR_CLINIC.today });
  await context.addInitScript((chosen) => localStorage.setItem('ost-theme', chosen), theme);
}

/** Without a farewell the page would seem to be syncing still, and the next one would leave that to it. */
async function leave(page: Page): Promise<void> {
  await page.goto('about:blank');
  await page.close();
}

/** Runs in the page: how much higher the window must be to show what scrolls. */
function measureHiddenContent(longest: number): number {
  const scrolling = [...document.querySelectorAll('*')].filter(
    (element) =>
      element === document.documentElement ||
      (/auto|scroll/.test(getComputedStyle(element).overflowY) && element.closest('[inert]') === null),
  );
  const hidden = scrolling.map((element) => element.scrollHeight - element.clientHeight);
  return Math.max(0, ...hidden.filter((height) => height <= longest));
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
  // Some pictures are of something that loads: it changes no more either.
  const stillAfter = () => (document.querySelector('[aria-busy="true"]') ? 5000 : 250);
  while (performance.now() - lastChange < stillAfter() && performance.now() - start < 60_000) {
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  observer.disconnect();
}
