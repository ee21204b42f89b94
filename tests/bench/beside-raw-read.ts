import type { Page } from '@playwright/test';
import { buildPageScript } from '@tests/support/clinic-browser/page-script.ts';
import type { StoreName } from '@/store/tables.ts';
import type { Timings } from './compare.ts';
import { timeUntilChanged } from './waiting.ts';

declare const testPage: typeof import('./raw-page.ts');

export type MeasureScreen = (selector: string, act: () => Promise<void>) => Promise<Timings>;

/** Times what a screen does beside a raw read of the table that it lists. */
export async function besideRawRead(page: Page, store: StoreName): Promise<MeasureScreen> {
  await page.addScriptTag({ content: await buildPageScript('tests/bench/raw-page.ts') });
  return async (selector, act) => {
    // First: after a save the sync would get in its way.
    const raw = await page.evaluate((table) => testPage.timeReadingAll(table), store);
    return { raw, ours: await timeUntilChanged(page, selector, act) };
  };
}
