import { buildPdf } from '@tests/support/pdf-files.ts';
import { batchClosesRepository, encountersRepository, initializeLocalDatabase } from '@/container/index.ts';
import { attachmentPreparation, batchDossierPrinting } from '@/container/printing.ts';
import { createBatchClose } from '@/finance/model/batch-close.ts';
import { compare, type Timings, timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

const VISITS = 40;
const BATCH_ID = 'batch_bench';

/** Leaves a batch of the clinic's latest visits. */
export async function closeBatch(): Promise<void> {
  await initializeLocalDatabase();
  const visits = await encountersRepository.page({ index: 'encounterDate', limit: VISITS, descending: true });
  const now = new Date().toISOString();
  const batch = createBatchClose({
    id: BATCH_ID,
    batchNumber: 'LOTE-2026-0040',
    clientId: 'client_bench',
    clientName: 'Haras Boa Vista',
    encounterIds: visits.map(({ id }) => id),
    totalAmount: 100,
    idempotencyKey: '',
    executedByUserId: '',
    now,
  });
  await batchClosesRepository.upsert({ ...batch, status: 'completed', completedAt: now });
}

/** From the click until the document stands in its window, beside the raw reads of the same rows. */
export async function timeDossier(): Promise<Timings> {
  const raw = await RawDatabase.open();
  const batch = await batchClosesRepository.getById(BATCH_ID);
  const ids = batch?.encounterIds ?? [];
  // A window of its own would measure the browser.
  const frame = document.body.appendChild(document.createElement('iframe'));
  window.open = () => frame.contentWindow;
  return compare({
    ours: async () => {
      await batchDossierPrinting.orchestrateBatchCloseDossierPrint({ batchCloseId: BATCH_ID });
      while (frame.contentDocument?.readyState !== 'complete') await new Promise(requestAnimationFrame);
      const sections = frame.contentDocument.querySelectorAll('.batch-encounter-document');
      if (sections.length !== VISITS) throw new Error(`The dossier has ${sections.length} visits.`);
      // Otherwise the browser would lay it out while the raw reads are being measured.
      frame.contentDocument.body.getBoundingClientRect();
    },
    raw: () =>
      Promise.all(
        ids.flatMap((id) => [
          raw.readBy('encounterItems', 'encounterId', id),
          raw.readBy('charges', 'encounterId', id),
          raw.readById('encounters', id),
        ]),
      ),
  });
}

/** Ten pages, drawn and then taken from where they were kept. */
export async function timePdf(): Promise<{ drawn: number; kept: number }> {
  const content = buildPdf(
    Array.from({ length: 10 }, (_page, index) => (index % 2 ? 'scan' : `Laudo ${index}`)),
  );
  const blob = new Blob([content]);
  const prepare = async (id: string) => {
    const source = { id, mimeType: 'application/pdf', size: blob.size, blob };
    const [prepared] = await attachmentPreparation.prepareAttachmentsForPrint([source]);
    if (prepared?.images?.length !== 10) throw new Error(`Not drawn: ${prepared?.errorDetail}`);
  };
  // The first one also loads the renderer.
  await prepare('first');
  return { drawn: await timeOf(() => prepare('second')), kept: await timeOf(() => prepare('second')) };
}
