import type { Page } from '@playwright/test';

const LOOKS_IN_A_ROW = 10;

/**
 * Each start begins with a sync: it would show in pictures, and slow down what is measured beside it. Between
 * its steps the state looks calm for a moment.
 */
export async function waitForSync(page: Page): Promise<void> {
  const calm = page.locator('.erp-status').getByText('Operação estável');
  await calm.waitFor();
  for (let looks = 0; looks < LOOKS_IN_A_ROW; looks += 1) {
    await page.waitForTimeout(100);
    if (!(await calm.isVisible())) looks = 0;
  }
}
