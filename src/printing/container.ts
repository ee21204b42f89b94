/*
 * Wires the printing use cases to the stores, the blob store, the render cache and the server's
 * file requests. One AttachmentContents feeds one AttachmentPreparation, which both kinds of
 * printing then share together with the records and debts. The caller supplies the stores and a
 * way to reload the company profile.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import * as blobStore from '@/store/blob-store.ts';
import { readPdfRenderCacheEntry, writePdfRenderCacheEntry } from '@/store/print-render-cache.ts';
import type { Foundation } from '@/store/types.ts';
import { buildSyncApiUrl } from '@/sync/use-cases/server-api/base-address.ts';
import { getDeviceId } from '@/sync/use-cases/server-api/device-headers.ts';
import { readFileAddress, requestFile } from '@/sync/use-cases/uploads/file-requests.ts';
import { AttachmentContents } from './use-cases/attachments/attachment-contents.ts';
import { AttachmentPreparation } from './use-cases/attachments/prepare-attachments.ts';
import { CurrentDebts } from './use-cases/current-debts.ts';
import { loadPdfRenderer } from './use-cases/pdf/pdf-renderer.ts';
import { BatchDossierPrinting } from './use-cases/print-batch-dossier.ts';
import { EncounterPrinting } from './use-cases/print-encounter.ts';
import { PrintRecords } from './use-cases/print-records.ts';

export function buildPrintingUseCases(
  { stores }: Foundation,
  company: { reloadCompanyProfile(): Promise<CompanyProfile> },
) {
  const attachmentContents = new AttachmentContents(blobStore, {
    requestFile,
    readFileAddress,
    // Encoding keeps a key within one path segment: "a/b" becomes "/files/a%2Fb".
    storedFileAddress: (storageKey) => buildSyncApiUrl(`/files/${encodeURIComponent(storageKey)}`),
  });
  // The renderer's loader is handed over uncalled, so building the use cases doesn't start it.
  const attachmentPreparation = new AttachmentPreparation({
    contents: attachmentContents,
    loadPdfRenderer,
    readPdfRenderCacheEntry,
    writePdfRenderCacheEntry,
  });
  const records = new PrintRecords(stores, getDeviceId);
  const shared = {
    attachments: attachmentPreparation,
    records,
    debts: new CurrentDebts(stores, records),
  };
  return {
    attachmentContents,
    attachmentPreparation,
    encounterPrinting: new EncounterPrinting(shared),
    batchDossierPrinting: new BatchDossierPrinting({
      ...shared,
      stores,
      // Called through the object, since the bare method would lose its "this".
      reloadCompanyProfile: () => company.reloadCompanyProfile(),
    }),
  };
}
