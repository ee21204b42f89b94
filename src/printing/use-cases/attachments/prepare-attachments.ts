/*
 * Makes a printable result of each attachment in turn: a picture becomes a data URL, a PDF a
 * series of page images, and any other type just its description. For a PDF the cheap sources come
 * first, namely pages already on the record, then the render cache, then its content, and drawing
 * is the last resort. Failures end up as codes in the result instead of stopping the run. All
 * attachments of a run share one server connection.
 */
import { failureMessage } from '@/lib/failures.ts';
import { presentFields, textOr } from '@/lib/stored-values.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import { blobToDataUrl, shrinkPicture } from '@/platform/images.ts';
import {
  buildPdfRenderCacheKey,
  createPdfRenderCacheEntry,
  isWorthKeeping,
  type PdfRenderCacheEntry,
} from '../../model/pdf-pages.ts';
import {
  ATTACHMENT_PREVIEW_ERRORS,
  type AttachmentPrepareProgress,
  type AttachmentPrintSource,
  attachmentWithPages,
  describeAttachment,
  failedAttachment,
  isImageDataUrl,
  PDF_TYPE,
  type PreparedAttachment,
} from '../../model/prepared-attachment.ts';
import type { PdfRenderer } from '../pdf/pdf-renderer.ts';
import { renderPdfForPrint } from '../pdf/render-pdf.ts';
import type { AttachmentContents } from './attachment-contents.ts';
import type { RemoteAttachments } from './remote-attachments.ts';

export interface PrepareOptions {
  onProgress?: ((progress: AttachmentPrepareProgress) => void) | undefined;
  /** Pictures that are larger become smaller; on paper nobody sees it, and a document of originals is too long. */
  longestSidePx?: number | undefined;
  /** Asked before each attachment: true when nobody waits for the others any more. */
  isGivenUp?: (() => boolean) | undefined;
}

export interface AttachmentPreparationDependencies {
  contents: AttachmentContents;
  loadPdfRenderer: () => Promise<PdfRenderer>;
  readPdfRenderCacheEntry(key: string): Promise<PdfRenderCacheEntry | null>;
  writePdfRenderCacheEntry(entry: PdfRenderCacheEntry): Promise<void>;
}

/**
 * The caller's options together with the connection that belongs to this one run.
 */
interface Preparation extends PrepareOptions {
  connection: RemoteAttachments;
}

/** Turns attachments into pictures. One that can't be shown says why, and never keeps the others from printing. */
export class AttachmentPreparation {
  private readonly deps: AttachmentPreparationDependencies;

  constructor(deps: AttachmentPreparationDependencies) {
    this.deps = deps;
  }

  /** In their order, one after the other: a phone has the memory for one PDF. */
  async prepareAttachmentsForPrint(
    attachments: readonly AttachmentPrintSource[] = [],
    options: PrepareOptions = {},
  ): Promise<PreparedAttachment[]> {
    // Opened once for the whole list, because the connection remembers a dead line: after two
    // files without an answer, the rest are looked for on the device without further requests.
    const preparation = { ...options, connection: this.deps.contents.openConnection() };
    const prepared: PreparedAttachment[] = [];
    for (const attachment of attachments) {
      // What is finished by then is still returned, so the list can be shorter than the input.
      if (options.isGivenUp?.()) break;
      // Catches what the steps below let through, such as a cache that can't be read. The
      // attachment keeps its place in the list with an error.
      const result = await this.prepare(attachment, preparation).catch((error: unknown) =>
        renderFailure(attachment, failureMessage(error) || 'attachment_prepare_failed'),
      );
      prepared.push(result);
      // Comes after the push, so `completed` counts this attachment too, failed or not. The
      // detailed codes are preferred to the general error.
      options.onProgress?.({
        completed: prepared.length,
        total: attachments.length,
        fileName: result.fileName,
        mimeType: result.mimeType,
        ...presentFields({ error: result.errorDetail ?? result.error }),
      });
    }
    return prepared;
  }

  private async prepare(
    attachment: AttachmentPrintSource,
    preparation: Preparation,
  ): Promise<PreparedAttachment> {
    const type = textOr(attachment.mimeType);
    if (type === PDF_TYPE) return this.preparePdf(attachment, preparation);
    const { blob, errorDetail } = await this.find(attachment, preparation);
    // Neither a picture nor a PDF: it is described without images and without an error, whether
    // its content was found or not.
    if (!type.startsWith('image/')) return describeAttachment(attachment);
    if (!blob) return notFound(attachment, errorDetail);
    try {
      const { longestSidePx } = preparation;
      // Without a limit, the picture is embedded in its original size.
      const picture = longestSidePx ? await shrinkPicture(blob, longestSidePx) : blob;
      return { ...describeAttachment(attachment), images: [await blobToDataUrl(picture)] };
    } catch (error) {
      return renderFailure(attachment, failureMessage(error) || 'image_render_failed');
    }
  }

  private async preparePdf(
    attachment: AttachmentPrintSource,
    preparation: Preparation,
  ): Promise<PreparedAttachment> {
    // An attachment that was prepared before brings its pages along; strings that aren't image
    // data URLs are dropped, and if none is left the PDF is treated as undrawn.
    const images = (attachment.images ?? []).filter(isImageDataUrl);
    if (images.length > 0) return attachmentWithPages(attachment, { ...attachment, images });
    // Before the content is looked for: a PDF that was drawn once prints without it.
    const kept = await this.readKeptPages(buildPdfRenderCacheKey(attachment));
    if (kept) return attachmentWithPages(attachment, kept);
    const { blob, errorDetail } = await this.find(attachment, preparation);
    if (!blob) return notFound(attachment, errorDetail);
    const key = buildPdfRenderCacheKey(attachment, blob.size);
    // Where the record has no size, the first key was built without one, and the found blob now
    // supplies it: 48,213 bytes give a key with that size, under which an earlier run may have
    // kept its pages. A record with a size skips this second look.
    const keptUnderItsSize = isFiniteNumber(attachment.size) ? null : await this.readKeptPages(key);
    if (keptUnderItsSize) return attachmentWithPages(attachment, keptUnderItsSize);
    return this.drawPdf(attachment, blob, key);
  }

  private async drawPdf(
    attachment: AttachmentPrintSource,
    content: Blob,
    key: string | null,
  ): Promise<PreparedAttachment> {
    const { loadPdfRenderer, writePdfRenderCacheEntry } = this.deps;
    const drawn = await renderPdfForPrint(content, attachment, loadPdfRenderer);
    // The key is null when nothing identifies the PDF reliably enough to be built into one; its
    // pages then serve this run alone.
    if (key && isWorthKeeping(drawn)) {
      await writePdfRenderCacheEntry(createPdfRenderCacheEntry(key, attachment, content.size, drawn));
    }
    const { RENDER_UNAVAILABLE } = ATTACHMENT_PREVIEW_ERRORS;
    // Nothing to show, so this is a failure, but the page count is kept. Without a message from
    // the drawing, the general render error stands in.
    if (drawn.images.length === 0) {
      const failed = failedAttachment(attachment, drawn.error || RENDER_UNAVAILABLE, drawn.error);
      return { ...failed, totalPages: drawn.totalPages, renderedPages: 0, renderedPageNumbers: [] };
    }
    // Pages that were drawn are printed even if others failed: the message goes to `errorDetail`,
    // while `error` stays unset. With 2 of 5 pages drawn, `renderedPages` is 2 and `totalPages` 5.
    return { ...attachmentWithPages(attachment, drawn), ...presentFields({ errorDetail: drawn.error }) };
  }

  private async readKeptPages(key: string | null): Promise<PdfRenderCacheEntry | null> {
    const entry = key && (await this.deps.readPdfRenderCacheEntry(key));
    // An entry without images counts as none, so the PDF is looked for and drawn again.
    return entry && entry.images.length > 0 ? entry : null;
  }

  private find(attachment: AttachmentPrintSource, { connection }: Preparation) {
    // The connection has to be passed on: left out, `resolveAttachmentBlob` would open a new one
    // for each file and forget a dead line.
    return this.deps.contents.resolveAttachmentBlob(attachment, connection);
  }
}

function notFound(attachment: AttachmentPrintSource, errorDetail: string | undefined): PreparedAttachment {
  return failedAttachment(attachment, ATTACHMENT_PREVIEW_ERRORS.OFFLINE_UNAVAILABLE, errorDetail);
}

function renderFailure(attachment: AttachmentPrintSource, errorDetail: string): PreparedAttachment {
  return failedAttachment(attachment, ATTACHMENT_PREVIEW_ERRORS.RENDER_UNAVAILABLE, errorDetail);
}
