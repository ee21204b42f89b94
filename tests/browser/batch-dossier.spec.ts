/*
 * Closes two visits in a batch and prints its dossier, first on the device that closed it, then on
 * a second device with and without a network. A colleague's device supplies the visits, with real
 * files on the first and an attachment on both whose content was never uploaded. The print window
 * is caught by a wrapper around window.open, which has to be in place before the print button is
 * pressed. Its content is then read through the page that opened it.
 */
import { expect, type Page, test } from '@playwright/test';
import { buildPdf } from '@tests/support/pdf-files.ts';
import { aClient, anEncounter, anEncounterItem } from '@tests/support/records.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { TestDevice } from '../../server/central/test-device.ts';
import { joinClinic, openDevice, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { press } from './page-parts.ts';

/**
 * It has to be an image the browser can really decode, because readDossier leaves out pictures
 * without a width.
 */
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
const CLIENT = aClient({ id: 'client_haras', name: 'Haras Serra do Cipó' });

/** A colleague's device, from which a visit and its files have already reached the server. */
async function sendVisits(colleague: TestDevice): Promise<void> {
  await colleague.push('clients', { ...CLIENT });
  for (const number of [1, 2]) {
    const id = `visit_${number}`;
    // The PDF gets three pages, and the dossier is expected to show each as a picture of its own.
    const files = [
      { id: 'photo', fileName: 'membro.png', mimeType: 'image/png', content: PHOTO },
      {
        id: 'report',
        fileName: 'laudo.pdf',
        mimeType: 'application/pdf',
        content: buildPdf(['Um', 'scan', 'Tres']),
      },
    ];
    const attachments: EncounterAttachment[] = [];
    // Only the first visit gets files. The content is split off here, so that it goes into the
    // upload but not into the attachment's record.
    for (const { content, ...file } of number === 1 ? files : []) {
      const form = new FormData();
      form.set('file', new File([content], file.fileName, { type: file.mimeType }));
      for (const [name, value] of Object.entries({ ...file, encounterId: id, attachmentId: file.id }))
        form.set(name, value);
      const stored = await colleague.call('/upload/encounter-attachment', form);
      // Later spreads win: what the server answers replaces fields of the same name from describe,
      // and size and status are set last.
      attachments.push({ ...describe(file), ...stored, size: content.length, uploadStatus: 'uploaded' });
    }
    // Recorded as uploaded though nothing was sent for it. Both visits carry it, so the dossier
    // has to report it twice.
    const missing = { id: 'missing', fileName: 'raio-x.pdf', mimeType: 'application/pdf' };
    attachments.push({
      ...describe(missing),
      size: 9,
      storageKey: `encounters/${id}/attachments/missing/raio-x.pdf`,
      uploadStatus: 'uploaded',
    });
    const visit = anEncounter({
      id,
      encounterNumber: `ATD-2026-0000${number}`,
      clientId: CLIENT.id,
      clientName: CLIENT.name,
      status: 'batch_pending',
      attachments,
    });
    await colleague.push('encounters', { ...visit });
    await colleague.push('encounterItems', { ...anEncounterItem({ encounterId: id, unitPrice: 250 }) });
  }
}

/**
 * Fills in what the real and the missing attachments have in common; size, storage key and upload
 * status are left to the caller.
 */
function describe(file: Pick<EncounterAttachment, 'id' | 'fileName' | 'mimeType'>) {
  return {
    ...file,
    description: '',
    animalId: null,
    contentHash: `sha256:${file.id}`,
    createdAt: '2026-03-10',
  };
}

/** The test tool doesn't see windows that are written before they have loaded anything. */
async function watchPrintWindows(page: Page): Promise<void> {
  // The wrapper lives in the page's own window object, so a reload would remove it.
  await page.evaluate(() => {
    // The original is kept and bound first; calling window.open inside the wrapper would call the
    // wrapper again.
    const open = window.open.bind(window);
    window.open = (...details) => {
      window.printWindow = open(...details);
      // window.open gives null when the browser refuses the window. Printing is replaced so that
      // no print dialog holds up the test.
      if (window.printWindow) window.printWindow.print = () => {};
      return window.printWindow;
    };
  });
}

declare global {
  interface Window {
    printWindow: Window | null;
  }
}

/** What stands in the dossier once it has come, and how many of its pictures show something. */
function readDossier(page: Page) {
  return page.evaluate(() => {
    // Before the first print, and after a window was dropped, there is nothing to read. The result
    // is then an empty text and no pictures, which lets the caller keep polling.
    const { document: dossier } = window.printWindow ?? {};
    // A picture that is still loading or has failed has a natural width of 0.
    const images = [...(dossier?.images ?? [])].filter(({ naturalWidth }) => naturalWidth > 0);
    return { text: dossier?.body?.textContent ?? '', pictures: images.map(({ alt }) => alt) };
  });
}

/**
 * Prints once and checks the result, then drops the window so that it can be called again on the
 * same page. The caller gives the message expected for the missing file, since it differs without
 * a network.
 */
async function expectDossier(page: Page, missing = 'não encontrado no armazenamento remoto.'): Promise<void> {
  await press(page, 'Imprimir relatório do lote');
  const pictures = ['membro.png', ...[1, 2, 3].map((number) => `Página ${number} do PDF anexado`)];
  // Files are fetched and PDF pages drawn after the window opens, hence the polling. The list must
  // match in full and in order: the photo, then pages 1 to 3.
  await expect.poll(async () => (await readDossier(page)).pictures, { timeout: 30_000 }).toEqual(pictures);
  const { text } = await readDossier(page);
  expect(text).toContain('2 atendimentos consolidados');
  expect(text.match(/Em Lote \(\w+\)/g)).toEqual(['Em Lote (Finalizado)', 'Em Lote (Finalizado)']);
  // Splitting gives one part more than there are matches, so 3 parts mean the message stands there
  // twice, once for each visit.
  expect(text.split(missing)).toHaveLength(3);
  await page.evaluate(() => {
    window.printWindow?.close();
    // It can still be read for a moment, and would pass for the next one.
    window.printWindow = null;
  });
}

test('the dossier of a batch prints with its files on every device, and again without a network', async ({
  browser,
  baseURL,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await sendVisits(await joinClinic(baseURL ?? '', login));
  await synchronize(office);
  await press(office, 'Abrir módulo Fechamento em Lote');
  await press(office, 'Selecionar itens visíveis');
  await press(office, 'Revisar fechamento');
  await press(office, 'Continuar para confirmação');
  await press(office, 'Confirmar fechamento');
  await watchPrintWindows(office);
  await expectDossier(office);
  // The batch must be on the server before the second device signs in and looks for its charge.
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await press(stable, 'Abrir módulo Contas a Receber');
  await press(stable, /^Abrir detalhes da cobrança/);
  await watchPrintWindows(stable);
  // This print with a network comes first; the one after it expects the same four pictures
  // offline, so they must by then be available on the device.
  await expectDossier(stable);
  await stable.context().setOffline(true);
  await expectDossier(stable, 'indisponível no armazenamento remoto');
});
