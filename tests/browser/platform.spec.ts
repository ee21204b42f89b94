/*
 * These tests run single platform modules in a real browser, without the application around them.
 * A bare page is served on the development origin, and the modules are imported into it by path
 * from that same origin. What they do to windows, tabs and stored state is then observed from
 * inside the page or from a second one.
 */
import { expect, test } from '@playwright/test';
import { DEVELOPMENT_ORIGIN } from '../support/clinic-browser/address.ts';

test.beforeEach(async ({ context, page }) => {
  await context.route('**/clinica', (route) => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  await page.goto(`${DEVELOPMENT_ORIGIN}/clinica`);
});

test('a printed document carries its title and closes its window after the print dialog', async ({
  page,
}) => {
  // The path is passed in as an argument and imported in the browser. The `typeof import` beside
  // it is a type and leaves nothing at run time.
  const printed = await page.evaluate(async (modulePath) => {
    const { loadPrintWindow, openPrintWindow }: typeof import('@/platform/printing.ts') = await import(
      modulePath
    );
    const printWindow = openPrintWindow();
    if (!printWindow) return null;
    // The listener has to exist before the document is loaded, since the document reports just
    // once, in its load event.
    const atPrintTime = new Promise<{ title: string; path: string }>((resolve) => {
      window.addEventListener('message', ({ data }) => resolve(data), { once: true });
    });
    loadPrintWindow(
      printWindow,
      `<title>Recibo</title><script>
        addEventListener('load', () => opener.postMessage({ title: document.title, path: location.pathname }));
      </script>`,
      { documentTitle: 'Orçamento nº 12 / João' },
    );
    const { title, path } = await atPrintTime;
    const openWhilePrinting = !printWindow.closed;
    // Stands in for the end of the print dialog. Whether the window was still open is read before
    // this, as the event is what closes it.
    printWindow.dispatchEvent(new Event('afterprint'));
    return { title, path, openWhilePrinting, closedAfterwards: printWindow.closed };
  }, '/src/platform/printing.ts');

  // The given title replaces `Recibo` unchanged, while the path gets a plain form of it:
  // `Orçamento nº 12 / João` becomes `ORCAMENTO-N-12-JOAO`, without accents, the ordinal sign or
  // the slash.
  expect(printed).toEqual({
    title: 'Orçamento nº 12 / João',
    path: '/print-runtime/ORCAMENTO-N-12-JOAO',
    openWhilePrinting: true,
    closedAfterwards: true,
  });
});

test('an external page learns nothing of the application that opened it', async ({ context, page }) => {
  await context.route('http://fora.localhost/**', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<title>Fora</title>' }),
  );
  // Waiting starts before the call that opens the window, so the popup can't be missed.
  const opening = page.waitForEvent('popup');
  const opened = await page.evaluate(async (modulePath) => {
    const { openExternalUrl }: typeof import('@/platform/external-links.ts') = await import(modulePath);
    return openExternalUrl('http://fora.localhost/exame?id=1');
  }, '/src/platform/external-links.ts');
  const external = await opening;
  await external.waitForURL('http://fora.localhost/exame?id=1');

  expect(opened).toBe(true);
  expect(await external.evaluate(() => ({ opener: window.opener, referrer: document.referrer }))).toEqual({
    opener: null,
    referrer: '',
  });
});

test('a restore keeps its marker until it ends or its tab is closed', async ({ context, page }) => {
  // The marker is set in a tab of its own, so that closing this tab can be told apart from the
  // page that asks.
  const restoring = await context.newPage();
  await restoring.goto(`${DEVELOPMENT_ORIGIN}/clinica`);
  await restoring.evaluate(async (modulePath) => {
    const { setCriticalRestoreMarker }: typeof import('@/platform/restore-marker.ts') = await import(
      modulePath
    );
    setCriticalRestoreMarker();
  }, '/src/platform/restore-marker.ts');
  // Clears a stale marker first and then asks whether one is left, so true means that the marker
  // was judged to be still in use.
  const isStillMarkedAtStart = () =>
    page.evaluate(async (modulePath) => {
      const marker: typeof import('@/platform/restore-marker.ts') = await import(modulePath);
      await marker.removeStaleRestoreMarker();
      return marker.isCriticalRestoreInProgress();
    }, '/src/platform/restore-marker.ts');

  expect(await isStillMarkedAtStart()).toBe(true);
  await restoring.close();
  // Polled, because the browser may need a moment after the tab closes.
  await expect.poll(isStillMarkedAtStart).toBe(false);
});
