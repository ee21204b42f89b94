import type { BrowserContextOptions, Page } from '@playwright/test';
import { acceptLegalDocuments } from '@tests/browser/first-access.ts';
import { withClinicBrowser } from '@tests/support/clinic-browser/clinic-profile.ts';
import { signIn } from '@tests/support/clinic-browser/sign-in.ts';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';

const DESKTOP = { width: 1440, height: 900 };

/** Hands over a page of the sample clinic with somebody signed in, once its start is over. */
export async function withClinicAtWork(
  work: (page: Page) => Promise<void>,
  options: BrowserContextOptions = {},
): Promise<void> {
  await withClinicBrowser({ viewport: DESKTOP, ...options }, async (context) => {
    const page = await context.newPage();
    await signIn(page);
    await acceptLegalDocuments(page);
    await waitForSync(page);
    await work(page);
  });
}
