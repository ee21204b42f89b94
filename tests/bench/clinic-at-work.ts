import type { Page } from '@playwright/test';
import { acceptLegalDocuments } from '@tests/browser/first-access.ts';
import { APPLICATION } from '@tests/support/clinic-browser/address.ts';
import { withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { signIn } from '@tests/support/clinic-browser/sign-in.ts';

const DESKTOP = { width: 1440, height: 900 };

/** Hands over a page of the sample clinic with somebody signed in, once the start has calmed down. */
export async function withClinicAtWork(work: (page: Page) => Promise<void>): Promise<void> {
  await withClinicBrowser({ baseURL: APPLICATION, viewport: DESKTOP }, async (context) => {
    const page = await context.newPage();
    await signIn(page);
    await acceptLegalDocuments(page);
    await waitForQuiet(page);
    await work(page);
  });
}

/** The first sync and the upkeep of a start would slow down whatever is measured beside them. */
export async function waitForQuiet(page: Page): Promise<void> {
  await page.getByText('Estável', { exact: true }).waitFor();
}
