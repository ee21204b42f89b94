import type { Page } from '@playwright/test';

/** Each start begins with a sync: it would show in pictures, and slow down what is measured beside it. */
export async function waitForSync(page: Page): Promise<void> {
  await page.locator('.erp-status').getByText('Operação estável').waitFor();
}
