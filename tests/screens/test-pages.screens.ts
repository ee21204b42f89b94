import type { Page } from '@playwright/test';
import { SHELL_SCENES } from '@tests/browser/shell-scenes.ts';
import type { Look } from './looks.ts';
import { test } from './photographer.ts';
import { TEST_PAGES } from './test-pages.ts';

const WHOLE = { below: 50_000 };

for (const [name, forcedColors] of [
  ['components', 'none'],
  ['components-high-contrast', 'active'],
] as const) {
  test(name, async ({ page, look, takePicture }) => {
    await page.emulateMedia({ forcedColors });
    await openTestPage(page, 'gallery.html', look);
    // All 5,000 rows of the long list would make a picture that nothing can show.
    await page.getByRole('searchbox').last().fill('4999');
    await takePicture(page, name, WHOLE);
  });
}

for (const scene of Object.keys(SHELL_SCENES)) {
  test(`state ${scene}`, async ({ page, look, takePicture }) => {
    await openTestPage(page, `shell.html?scene=${scene}`, look);
    await takePicture(page, `state-${scene}`, WHOLE);
  });
}

/** These pages lack the script by which the application's own page sets its theme. */
async function openTestPage(page: Page, path: string, { theme }: Look): Promise<void> {
  // A developer's server may be using the central server's folder.
  await page.route('**/__sync_api__/**', (route) => route.abort());
  await page.goto(`${TEST_PAGES}/${path}`);
  await page.locator('#root > *').first().waitFor();
  await page.evaluate((chosen) => {
    document.documentElement.dataset['theme'] = chosen;
  }, theme);
}
