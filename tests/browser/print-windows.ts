import { expect, type Page } from '@playwright/test';

declare global {
  interface Window {
    printWindow: Window | null;
  }
}

/**
 * Gives the text of a printed document. Only the page that opened its window can read it, and a browser without a
 * print dialog would close it at once.
 */
export async function readPrinted(page: Page, print: () => Promise<void>): Promise<string> {
  await page.evaluate(() => {
    const { open } = window;
    window.open = (...details) => {
      window.open = open;
      window.printWindow = open(...details);
      if (window.printWindow) window.printWindow.print = () => {};
      return window.printWindow;
    };
  });
  await print();
  const readText = () => page.evaluate(() => window.printWindow?.document.body?.textContent ?? '');
  await expect.poll(readText).not.toBe('');
  const text = await readText();
  await page.evaluate(() => window.printWindow?.close());
  return text;
}
