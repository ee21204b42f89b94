/*
 * Checks printing from both ends: how attachments are turned into pictures, and how finished
 * documents fall on paper. Attachments are prepared inside a page on the development origin, and
 * the pictures are judged by their pixels. Documents are served or set as plain HTML, turned into
 * a PDF by the browser and read back as lines of text with positions. Real print dialogs are kept
 * out by replacing `print` or taking its call out of the document.
 */
import { expect, type Page, test } from '@playwright/test';
import { buildPdf } from '@tests/support/pdf-files.ts';
import { readPdfPages } from '@tests/support/pdf-pages.ts';
import { printDocuments } from '@tests/support/printed-documents.ts';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { buildVaccinationDocument } from '@/clinical/model/vaccination-document.ts';
import { withBoosterStatuses } from '@/clinical/model/vaccine-list.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { AttachmentPrintSource, PreparedAttachment } from '@/printing/model/prepared-attachment.ts';
import { DEVELOPMENT_ORIGIN } from '../support/clinic-browser/address.ts';

/**
 * The part that the reports share. Each test adds the content, and with it decides whether the
 * file is sound.
 */
const REPORT = { id: 'A1', fileName: 'laudo.pdf', mimeType: 'application/pdf' };

test.beforeEach(async ({ context, page }) => {
  await context.route('**/clinica', (route) => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  await page.goto(`${DEVELOPMENT_ORIGIN}/clinica`);
});

/**
 * Runs the preparation in the browser for a single attachment. Source and result cross between
 * test and page, so both have to be plain data.
 */
function prepare(page: Page, attachment: AttachmentPrintSource): Promise<PreparedAttachment | undefined> {
  return page.evaluate(
    async ([modulePath, source]) => {
      const { attachmentPreparation }: typeof import('@/container/printing.ts') = await import(modulePath);
      const [prepared] = await attachmentPreparation.prepareAttachmentsForPrint([source]);
      return prepared;
    },
    ['/src/container/printing.ts', attachment] as const,
  );
}

/** The colour of a picture at its centre, and how many different ones it has. */
function readColours(page: Page, picture: string | undefined) {
  return page.evaluate(async (address) => {
    const image = await createImageBitmap(await (await fetch(address)).blob());
    const surface = new OffscreenCanvas(image.width, image.height).getContext('2d');
    surface?.drawImage(image, 0, 0);
    const { data = [] } = surface?.getImageData(0, 0, image.width, image.height) ?? {};
    // Puts the four bytes of a pixel into one 32-bit number, so that a set can count different
    // colours.
    const pixels = new Uint32Array(Uint8ClampedArray.from(data).buffer);
    // The byte at which the middle pixel starts. In a picture of 100 by 60 that is 4 * (30 * 100 +
    // 50) = 12200, and the three bytes from there are red, green and blue.
    const centre = 4 * (Math.floor(image.height / 2) * image.width + Math.floor(image.width / 2));
    return { centre: [...data.slice(centre, centre + 3)], different: new Set(pixels).size };
  }, picture ?? '');
}

test('draws the pages of a report, also those that a scanner stored in JPEG 2000', async ({ page }) => {
  const pdf = Buffer.from(buildPdf(['Hemograma', 'scan', 'Assinado']));
  const source = { ...REPORT, size: pdf.length, content: pdf.toString('base64') };
  const prepared = await prepare(page, source);
  expect(prepared).toMatchObject({ totalPages: 3, renderedPageNumbers: [1, 2, 3] });
  expect(prepared?.errorDetail).toBeUndefined();

  // Pictures come in page order, so the second one is the scan.
  const [text, scan] = prepared?.images ?? [];
  // The defaults are chosen to fail: without a picture's colours, red is 0 and green 255, and
  // neither check below passes.
  const [red = 0, green = 255] = (await readColours(page, scan)).centre;
  expect(red).toBeGreaterThan(150);
  expect(green).toBeLessThan(80);
  // A blank page would have a single colour. Drawn letters add the shades at their edges.
  expect((await readColours(page, text)).different).toBeGreaterThan(5);

  // Kept: the same pages come back without the file.
  expect(await prepare(page, { ...source, content: '' })).toMatchObject({ images: prepared?.images });
});

test('reports a file that only calls itself a PDF', async ({ page }) => {
  // The content is valid base64, so the failure has to come from reading it as a PDF. It is
  // reported in the result instead of being thrown.
  const prepared = await prepare(page, { ...REPORT, content: btoa('<html>Entre na rede</html>') });
  expect(prepared).toMatchObject({ images: [], errorDetail: 'Invalid PDF structure.' });
});

for (const [name, html] of Object.entries(printDocuments())) {
  test(`every sheet has its margins and its number: ${name}`, async ({ page }) => {
    // Keeps the document from opening a dialog when it loads.
    await page.addInitScript(() => {
      window.print = () => {};
    });
    await page.route('**/print-runtime/**', (route) =>
      route.fulfill({ contentType: 'text/html', body: html }),
    );
    await page.goto('/print-runtime/document');
    const sheets = await readPdfPages(await page.pdf({ preferCSSPageSize: true, printBackground: true }));
    for (const [index, lines] of sheets.entries()) {
      // The page number is the last line of a sheet. It is taken off here so that the checks below
      // see the content alone.
      const counter = lines.pop();
      expect(counter?.text).toBe(`Página ${index + 1} de ${sheets.length}`);
      expect(counter?.top).toBeGreaterThan(287);
      // Nothing but a counter would be an empty sheet.
      expect(lines[0]?.top).toBeGreaterThan(15);
      // Together with the check above, the content has to start between 15 and 25, so a sheet can
      // neither lose its top margin nor begin far down.
      expect(lines[0]?.top).toBeLessThan(25);
      expect(lines.at(-1)?.top).toBeLessThan(280);
      // The outermost lines decide for the whole sheet. The limits 11.9 and 198.1 add up to 210,
      // so both sides get the same margin.
      expect(Math.min(...lines.map(({ left }) => left))).toBeGreaterThan(11.9);
      expect(Math.max(...lines.map(({ right }) => right))).toBeLessThan(198.1);
      // Headings alone are in capitals.
      expect(lines.at(-1)?.text).not.toMatch(/^[A-ZÀ-Ý ]{5,}$/);
    }
  });
}

test('a visit prints once, also when a picture never comes', async ({ page }) => {
  // Adds a picture whose request is left unanswered by the route below, so the page's load event
  // can't arrive.
  const html = (printDocuments()['receipt'] ?? '').replace('<body>', '<body><img src="/never">');
  // Installed before the page opens, so that its timers follow this clock and the test needn't
  // wait a real minute.
  await page.clock.install();
  // Each call leaves a word in the page, which makes the number of prints countable.
  await page.addInitScript(() => {
    window.print = () => document.body.append(' IMPRESSO ');
  });
  await page.route('**/never', () => {});
  await page.route('**/print-runtime/**', (route) => route.fulfill({ contentType: 'text/html', body: html }));
  // Waiting for the full load would hang on the picture.
  await page.goto('/print-runtime/document', { waitUntil: 'domcontentloaded' });
  await page.clock.runFor(10_000);
  await expect(page.locator('body')).not.toContainText('IMPRESSO');
  await page.clock.runFor(60_000);
  // After 10 seconds nothing was printed, and after 70 exactly one print must have happened. A
  // length of 1 also rules out a second one.
  expect((await page.locator('body').innerText()).match(/IMPRESSO/g)).toHaveLength(1);
});

test('a booklet that fills its sheet leaves no signatures alone on the next', async ({ page }) => {
  const given = { vaccineName: 'Raiva', appliedAt: '2026-03-10T12:00:00.000Z' };
  // Enough equal records to fill the first sheet, so that the signatures have to move to a second.
  const records = Array.from({ length: 26 }, () => normalizeVaccineRecord(given));
  const html = buildVaccinationDocument({
    mode: 'animal',
    records: withBoosterStatuses(records, []),
    animalName: 'Estrela',
    company: createDefaultCompanyProfile(),
    responsibleProfessional: { fullName: '', crmv: '' },
  });
  // Takes out the document's first `print()`, which would otherwise ask for a dialog.
  await page.setContent(html.replace('print()', ''));
  const sheets = await readPdfPages(await page.pdf({ preferCSSPageSize: true }));
  const last = sheets.at(-1)?.map(({ text }) => text) ?? [];
  expect(sheets).toHaveLength(2);
  expect(last).toContain('Médico Veterinário / CRMV');
  // A vaccine's name on the last sheet shows that at least one record moved there along with the
  // signatures.
  expect(last).toContain('Raiva');
});
