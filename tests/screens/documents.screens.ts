/*
 * Prints each document to a PDF in the browser, turns the PDF's pages back into images with the
 * app's own renderer and photographs them together. Both steps use addresses that the test answers
 * itself.
 */
import { printDocuments } from '@tests/support/printed-documents.ts';
import { LOOKS } from './looks.ts';
import { test } from './photographer.ts';
import { TEST_PAGES } from './test-pages.ts';

/** What the clinic hands out, sheet by sheet as it comes out of the printer. */
for (const [name, html] of Object.entries(printDocuments())) {
  test(`document ${name}`, async ({ page, look, takePicture }) => {
    test.skip(look.name !== LOOKS[0].name, 'Paper has one look.');
    // Set before the document's scripts run, so that one which prints itself opens no dialog.
    await page.addInitScript(() => {
      window.print = () => {};
    });
    await page.route('**/printed', (route) => route.fulfill({ contentType: 'text/html', body: html }));
    await page.goto(`${TEST_PAGES}/printed`);
    // The document's own CSS decides the size of the paper.
    const pdf = await page.pdf({ preferCSSPageSize: true, printBackground: true });
    await page.route('**/sheets', (route) =>
      route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }),
    );
    // The next step needs a page of this origin, from which the app's modules can be imported.
    await page.goto(`${TEST_PAGES}/sheets`);
    // The function is sent to the page as text: it can use nothing from around it, and the PDF has
    // to travel as a string.
    await page.evaluate(showSheets, pdf.toString('base64'));
    await takePicture(page, `document-${name}`, { below: 50_000 });
  });
}

/** Runs in the page. */
async function showSheets(pdf: string): Promise<void> {
  const folder = '/src/printing/use-cases/pdf';
  const { renderPdfForPrint }: typeof import('@/printing/use-cases/pdf/render-pdf.ts') = await import(
    `${folder}/render-pdf.ts`
  );
  const { loadPdfRenderer }: typeof import('@/printing/use-cases/pdf/pdf-renderer.ts') = await import(
    `${folder}/pdf-renderer.ts`
  );
  const content = await (await fetch(`data:application/pdf;base64,${pdf}`)).blob();
  const { images } = await renderPdfForPrint(content, {}, loadPdfRenderer);
  document.body.style.cssText =
    'margin: 12px; display: grid; grid-template-columns: 1fr 1fr 1fr; gap: 12px; background: #999';
  const sheets = images.map((image) => Object.assign(new Image(), { src: image, style: 'width: 100%' }));
  document.body.replaceChildren(...sheets);
  // An image not yet decoded would leave a gap in the picture.
  await Promise.all(sheets.map((sheet) => sheet.decode()));
}
