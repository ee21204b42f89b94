import * as blobStore from '@/store/blob-store.ts';
import { readPdfRenderCacheEntry, writePdfRenderCacheEntry } from '@/store/print-render-cache.ts';
import { buildSyncApiUrl } from '@/sync/use-cases/server-api/base-address.ts';
import { readFileAddress, requestFile } from '@/sync/use-cases/uploads/file-requests.ts';
import { AttachmentContents } from './use-cases/attachments/attachment-contents.ts';
import { AttachmentPreparation } from './use-cases/attachments/prepare-attachments.ts';
import { loadPdfRenderer } from './use-cases/pdf/pdf-renderer.ts';

export function buildPrintingUseCases() {
  const attachmentContents = new AttachmentContents(blobStore, {
    requestFile,
    readFileAddress,
    storedFileAddress: (storageKey) => buildSyncApiUrl(`/files/${encodeURIComponent(storageKey)}`),
  });
  const attachmentPreparation = new AttachmentPreparation({
    contents: attachmentContents,
    loadPdfRenderer,
    readPdfRenderCacheEntry,
    writePdfRenderCacheEntry,
  });
  return { attachmentContents, attachmentPreparation };
}
