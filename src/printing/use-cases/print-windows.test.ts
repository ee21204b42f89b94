/*
 * Tests what the user sees in the browser's print window: progress, the document, or the reason of
 * a failure. A stubbed window collects each page written to it, and the tests count and read those
 * pages. The clinic is opened anew for each test with one batch that has a charge but no visits.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, anEncounter } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createBatchClose } from '@/finance/model/batch-close.ts';

let clinic: ClinicContainer;

beforeEach(async () => {
  stubStringStorage();
  clinic = await openTestClinic();
  const batch = createBatchClose({
    id: 'batch',
    batchNumber: 'LOTE-2026-7QX2',
    clientId: 'client_ana',
    clientName: 'Ana Souza',
    encounterIds: [],
    totalAmount: 100,
    idempotencyKey: '',
    executedByUserId: '',
    now: TEST_NOW,
  });
  // The charge id makes the dossier read an account, which is where the failure test below lets it
  // break.
  await clinic.batchCloses.upsert({ ...batch, chargeId: 'charge' });
  await clinic.charges.upsert(aCharge({ id: 'charge' }));
});
afterEach(() => void vi.unstubAllGlobals());

/** What stands in the window, page after page. */
function stubPrintWindow(isBlocked = false) {
  const pages: string[] = [];
  const printWindow = {
    closed: false,
    document: { title: '', open() {}, close() {}, write: (page: string) => pages.push(page) },
    focus() {},
    addEventListener() {},
  };
  // A blocked window shows as null, just as window.open returns it in a browser.
  const open = vi.fn(() => (isBlocked ? null : printWindow));
  vi.stubGlobal('window', { open });
  return { pages, printWindow, open };
}

const printDossier = (batchCloseId = 'batch') =>
  clinic.batchDossierPrinting.orchestrateBatchCloseDossierPrint({ batchCloseId });

const printVisit = (mode?: 'share-pdf') => {
  const file = { fileName: 'x', mimeType: 'text/plain', description: '', animalId: null, contentHash: '' };
  const attachments = ['1', '2', '3'].map((id) => ({ ...file, id, size: 1, createdAt: TEST_NOW }));
  return clinic.encounterPrinting.orchestrateEncounterPrint(
    { encounter: anEncounter({ attachments }) },
    null,
    mode,
  );
};

it('shows how far it is, and then the document', async () => {
  const { pages } = stubPrintWindow();
  await printVisit();
  // One page for loading, one for each of the three attachments, and the document last; so index 2
  // is the second attachment.
  expect(pages).toHaveLength(5);
  expect(pages[2]).toContain('Preparando anexos para impressão (2/3) — x.');
  expect(pages[4]).toContain('Outros Anexos');
});

it('says so at once when the browser gives no window, and opens none for nothing', async () => {
  const { open } = stubPrintWindow(true);
  const noWindow = 'Não foi possível abrir a janela de impressão.';
  await expect(printVisit()).rejects.toThrow(noWindow);
  await expect(printDossier()).rejects.toThrow(noWindow);
  // Forgets the two blocked attempts above, so that the last check counts only the calls that
  // follow.
  open.mockClear();
  await expect(printVisit('share-pdf')).rejects.toThrow(noWindow);
  await expect(printDossier('unknown')).rejects.toThrow('Fechamento em lote não encontrado para impressão.');
  expect(open).not.toHaveBeenCalled();
});

it('leaves the reason of a failure in the window', async () => {
  const { pages } = stubPrintWindow();
  vi.spyOn(clinic.installments, 'listByCharge').mockRejectedValue(new Error('disco ilegível'));
  // The anchors matter: a failed read must arrive without the prefix print_batch_close_failed,
  // which a plain string would let pass.
  await expect(printDossier()).rejects.toThrow(/^disco ilegível$/);
  expect(pages.at(-1)).toContain('Detalhe técnico: disco ilegível');

  // Several reads fail for the same reason, so the test does not depend on which of them is
  // reached first.
  vi.spyOn(clinic.charges, 'listByEncounter').mockRejectedValue(new Error('disco cheio'));
  vi.spyOn(clinic.encounters, 'getById').mockRejectedValue(new Error('disco cheio'));
  vi.spyOn(clinic.users, 'getById').mockRejectedValue(new Error('disco cheio'));
  await expect(printVisit()).rejects.toThrow('print_encounter_failed:disco cheio');
  expect(pages.at(-1)).toContain('Detalhe técnico: disco cheio');
});

it('ends quietly when the user closes the window meanwhile', async () => {
  const { pages, printWindow } = stubPrintWindow();
  // Replaces the stub's write, so it has to collect the page itself. The window counts as closed
  // once the first attachment has been announced.
  vi.spyOn(printWindow.document, 'write').mockImplementation((page) => {
    printWindow.closed = page.includes('(1/3)');
    return pages.push(page);
  });
  await printVisit();
  // The loading page and "(1/3)", but neither further progress nor a document; and the call above
  // did not reject.
  expect(pages).toHaveLength(2);
});
