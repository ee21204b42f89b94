/*
 * Draws the selected pages of a PDF on canvases and returns them as JPEG data URLs, with a status
 * and the errors met. One total time limit spans the work: the profiles are tried in turn, and
 * under each the document is opened afresh and its pages are drawn one after the other. A page
 * that fails is noted and the next one follows, while a failure to load or open ends the run and
 * becomes a result at the outermost function. An abort signal carries the end of the total limit
 * down to the page loop.
 */
import { failureMessage } from '@/lib/failures.ts';
import { blobToDataUrl, type Canvas2d, canvasToBlob, createCanvas2d } from '@/platform/images.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import type { Bytes } from '@/platform/web-crypto.ts';
import { type PdfPageSelection, type PdfRenderResult, selectPdfPrintPages } from '../../model/pdf-pages.ts';
import {
  PDF_RENDER_PROFILES,
  type PdfDocument,
  type PdfPage,
  type PdfRenderer,
  type PdfRenderProfile,
} from './pdf-renderer.ts';

const BLOB_READ_TIMEOUT_MS = 8_000;
const PDF_STEP_TIMEOUT_MS = 15_000;
const PDF_PAGE_RENDER_TIMEOUT_MS = 45_000;
const PDF_CANVAS_ENCODE_TIMEOUT_MS = 15_000;
/**
 * Covers both profiles together: four pages that use up their 45 s each leave nothing for a fifth.
 */
const PDF_RENDER_TOTAL_TIMEOUT_MS = 180_000;
const PDF_JPEG_QUALITY = 0.9;
const RENDERING_CANCELLED = /rendering cancelled/i;

type LoadRenderer = () => Promise<PdfRenderer>;

/** Draws the selected pages. Whatever goes wrong stands in the result. */
export async function renderPdfForPrint(
  content: Blob,
  selection: PdfPageSelection,
  loadRenderer: LoadRenderer,
): Promise<PdfRenderResult> {
  if (typeof document === 'undefined') return withoutPages('unavailable');
  // The time limit by itself ends the waiting, not the work; the page loop stops because it looks
  // at this signal.
  const givingUp = new AbortController();
  try {
    return await withTimeout(
      renderWithProfiles(content, selection, loadRenderer, givingUp.signal),
      PDF_RENDER_TOTAL_TIMEOUT_MS,
      'pdf_render_timeout',
      () => givingUp.abort(),
    );
  } catch (error) {
    const message = failureMessage(error) || 'Falha ao renderizar anexo PDF para impressão.';
    // Asked before the message is looked at: only the total limit aborts this signal, so the
    // status is certain.
    if (givingUp.signal.aborted) return withoutPages('timeout', message);
    return withoutPages(RENDERING_CANCELLED.test(message) ? 'cancelled' : 'failed', message);
  }
}

/** A document that can't be opened at all fails here at once: another profile would not open it either. */
async function renderWithProfiles(
  content: Blob,
  selection: PdfPageSelection,
  loadRenderer: LoadRenderer,
  signal: AbortSignal,
): Promise<PdfRenderResult> {
  const renderer = await withTimeout(loadRenderer(), PDF_STEP_TIMEOUT_MS, 'pdf_renderer_load_timeout');
  const buffer = await withTimeout(content.arrayBuffer(), BLOB_READ_TIMEOUT_MS, 'pdf_blob_read_timeout');
  const bytes = new Uint8Array(buffer);
  let best: PdfRenderResult | null = null;
  for (const profile of PDF_RENDER_PROFILES) {
    // The renderer empties the buffer it is given, so each profile needs a copy, and the original
    // has to stay whole for the next one.
    const result = await renderPages(renderer, bytes.slice(), profile, selection, signal);
    if (best === null || isBetter(result, best)) best = result;
    if (isComplete(result, selection)) break;
  }
  return best ?? withoutPages('failed');
}

function isComplete({ images, error, totalPages }: PdfRenderResult, selection: PdfPageSelection): boolean {
  return images.length > 0 && !error && images.length >= selectPdfPrintPages(selection, totalPages).length;
}

/**
 * More images win. With equal numbers a result without an error beats one with an error, and
 * otherwise the earlier one stays: after one page of two, a second profile with both pages is
 * taken.
 */
function isBetter(result: PdfRenderResult, best: PdfRenderResult): boolean {
  if (result.images.length !== best.images.length) return result.images.length > best.images.length;
  return !result.error && Boolean(best.error);
}

async function renderPages(
  renderer: PdfRenderer,
  bytes: Bytes,
  profile: PdfRenderProfile,
  selection: PdfPageSelection,
  signal: AbortSignal,
): Promise<PdfRenderResult> {
  const opening = renderer.open(bytes, profile);
  try {
    const pdf = await withTimeout(opening.opened, PDF_STEP_TIMEOUT_MS, 'pdf_document_load_timeout');
    const pages: { pageNumber: number; image: string }[] = [];
    const failures: string[] = [];
    for (const pageNumber of selectPdfPrintPages(selection, pdf.pageCount)) {
      // Nobody waits for it any more, and the next document needs the memory.
      signal.throwIfAborted();
      // The check of the signal stays outside this block: caught here, it would count as the
      // failure of one page and the loop would go on.
      try {
        pages.push({ pageNumber, image: await renderPage(pdf, pageNumber) });
      } catch (error) {
        failures.push(failureMessage(error) || `pdf_page_failed:${pageNumber}`);
      }
    }
    return summarize(pdf.pageCount, pages, failures);
  } finally {
    // Awaited, so that the first profile has let go of its document before the second opens its
    // own. An error here is dropped, as it would replace the result or the error that matters.
    await opening.release().catch(() => {});
  }
}

/**
 * One drawn page is enough for 'rendered'; the pages that failed then stand in the error. Images
 * and page numbers share their order, and totalPages counts the document, not the selection.
 */
function summarize(
  totalPages: number,
  pages: readonly { pageNumber: number; image: string }[],
  failures: readonly string[],
): PdfRenderResult {
  const images = pages.map(({ image }) => image);
  const [previewImage] = images;
  const error = failures.join('|');
  return {
    status: previewImage ? 'rendered' : statusOfFailure(error),
    images,
    ...(previewImage && { previewImage }),
    totalPages,
    renderedPageNumbers: pages.map(({ pageNumber }) => pageNumber),
    ...(error && { error }),
  };
}

/**
 * The text can join the failures of several pages; a timeout among them decides the status before
 * a cancellation does.
 */
function statusOfFailure(error: string): PdfRenderResult['status'] {
  if (/timeout/i.test(error)) return 'timeout';
  return RENDERING_CANCELLED.test(error) ? 'cancelled' : 'failed';
}

async function renderPage(pdf: PdfDocument, pageNumber: number): Promise<string> {
  const page = await withTimeout(
    pdf.openPage(pageNumber),
    PDF_STEP_TIMEOUT_MS,
    `pdf_page_load_timeout:${pageNumber}`,
  );
  try {
    return await drawPage(page, pageNumber, `pdf_canvas_unavailable:${pageNumber}`);
  } catch (error) {
    // Other failures go up at once: drawing again after a timeout could cost another 45 s.
    if (!RENDERING_CANCELLED.test(failureMessage(error))) throw error;
    // Browsers short of memory stop a drawing now and then; the second one mostly succeeds.
    return await drawPage(page, pageNumber, `pdf_canvas_unavailable_retry:${pageNumber}`).catch(
      (secondError: unknown) => {
        if (!RENDERING_CANCELLED.test(failureMessage(secondError))) throw secondError;
        throw new Error(`pdf_page_render_cancelled:${pageNumber}`);
      },
    );
  } finally {
    // Comes after both attempts, because the second one draws from the same page object.
    page.release();
  }
}

async function drawPage(page: PdfPage, pageNumber: number, withoutSurface: string): Promise<string> {
  // One unit of the page becomes one pixel, rounded down: 595.3 × 841.9 gives 595 × 841.
  const surface = createCanvas2d(Math.floor(page.width), Math.floor(page.height), { alpha: false });
  if (!surface) throw new Error(withoutSurface);
  try {
    const drawing = page.draw(surface);
    const expiry = `pdf_page_render_timeout:${pageNumber}`;
    // The cancel function is handed over without its object, so a renderer's version must work
    // without "this".
    await withTimeout(drawing.done, PDF_PAGE_RENDER_TIMEOUT_MS, expiry, drawing.cancel).catch(
      (error: unknown) => {
        throw failureMessage(error) ? error : new Error(`pdf_page_render_failed:${pageNumber}`);
      },
    );
    // The await is needed: without it, finally would blank the canvas while it is still being
    // encoded.
    return await canvasToJpegDataUrl(surface);
  } finally {
    // Phones grant a page little memory for surfaces, and take it back late.
    surface.canvas.width = 0;
    surface.canvas.height = 0;
  }
}

async function canvasToJpegDataUrl({ canvas }: Canvas2d): Promise<string> {
  try {
    const encoding = canvasToBlob(canvas, 'image/jpeg', PDF_JPEG_QUALITY);
    return await blobToDataUrl(
      await withTimeout(encoding, PDF_CANVAS_ENCODE_TIMEOUT_MS, 'pdf_canvas_encode_timeout'),
    );
  } catch {
    // Reached when encoding fails or takes too long. The canvas still holds the page, but this
    // call blocks and has no time limit.
    return canvas.toDataURL('image/jpeg', PDF_JPEG_QUALITY);
  }
}

function withoutPages(status: PdfRenderResult['status'], error?: string): PdfRenderResult {
  return { status, images: [], totalPages: 0, renderedPageNumbers: [], ...(error && { error }) };
}
