import { shareOrDownloadFile } from './files.ts';
import { logger } from './log.ts';
import { getNativePlugin, isNativePlatform } from './native/bridge.ts';
import { buildPrintStatusPage } from './print-status-page.ts';
import { readHtmlTitle, toPrintPathSlug } from './print-titles.ts';

export const PRINT_RUNTIME_PATH = '/print-runtime/document';
export const PRINT_WINDOW_FEATURES = 'popup';
const TITLE_PATH_PREFIX = '/print-runtime/';
export const NO_WINDOW_MESSAGE = 'Não foi possível abrir a janela de impressão.';

export interface PrintOptions {
  /** Title of the window, and with it of the PDF that the user may save. */
  documentTitle?: string | undefined;
}

export interface PrintDocumentRequest extends PrintOptions {
  html: string;
  /** Without extension. */
  fileName: string;
  /** Opened while the user's click was still being handled; later the browser blocks it. */
  printWindow?: Window | null | undefined;
}

/** Null inside the native shell, which has no windows, and when the browser blocks it. */
export function openPrintWindow(features = PRINT_WINDOW_FEATURES, path = PRINT_RUNTIME_PATH): Window | null {
  if (typeof window === 'undefined' || isNativePlatform()) return null;
  return window.open(path, '_blank', features);
}

export function showPrintPreparing(printWindow: Window, message: string): void {
  showStatusPage(printWindow, buildPrintStatusPage('Preparando impressão', message, 'status'));
}

export function showPrintFailure(printWindow: Window, message: string): void {
  showStatusPage(printWindow, buildPrintStatusPage('Falha ao preparar impressão', message, 'error'));
}

/** `beforeLoad` may listen to the window: the new document stands, and hasn't begun to print. */
export function writePrintWindow(
  printWindow: Window,
  html: string,
  options: PrintOptions = {},
  beforeLoad = () => {},
): void {
  replaceDocument(printWindow, html, () => {
    titlePrintWindow(printWindow, html, options);
    beforeLoad();
  });
  printWindow.focus();
}

/** The document opens the print dialog itself; the window closes when that dialog has ended. */
export function loadPrintWindow(printWindow: Window, html: string, options: PrintOptions = {}): void {
  const closeOnceDone = () => closeWindowQuietly(printWindow);
  writePrintWindow(printWindow, html, options, () =>
    printWindow.addEventListener('afterprint', closeOnceDone, { once: true }),
  );
}

/** Prints wherever the application runs. Completes when the document has been handed over. */
export async function printHtmlDocument(request: PrintDocumentRequest): Promise<void> {
  const { html, fileName, documentTitle, printWindow } = request;
  if (isNativePlatform()) {
    closeWindowQuietly(printWindow);
    const title = documentTitle?.trim() || fileName;
    if (await completes(() => getNativePlugin('printer')?.printHtml({ name: title, html }))) return;
    await shareOrDownloadFile({ content: html, fileName: `${fileName}.html`, mimeType: 'text/html', title });
    return;
  }
  const target = printWindow ?? openPrintWindow();
  // The user may have closed the window while the document was being built.
  if (!target || target.closed) throw new Error(NO_WINDOW_MESSAGE);
  loadPrintWindow(target, html, { documentTitle });
}

/** The short form for documents built at once. False when the browser blocked the window. */
export function printHtml(
  html: string,
  features = PRINT_WINDOW_FEATURES,
  options: PrintOptions = {},
): boolean {
  if (isNativePlatform()) {
    const fileName = options.documentTitle?.trim() || readHtmlTitle(html) || 'documento';
    void printHtmlDocument({ ...options, html, fileName });
    return true;
  }
  const printWindow = openPrintWindow(features);
  if (!printWindow) return false;
  loadPrintWindow(printWindow, html, options);
  return true;
}

/** Only the native shell makes PDFs: false in a browser. */
export async function sharePdfFromHtml({
  html,
  fileName,
}: {
  html: string;
  fileName: string;
}): Promise<boolean> {
  if (!isNativePlatform()) return false;
  if (!(await completes(() => getNativePlugin('OstPdf')?.sharePdfFromHtml({ html, fileName })))) {
    await printHtmlDocument({ html, fileName, documentTitle: fileName });
  }
  return true;
}

export function closeWindowQuietly(target: Window | null | undefined): void {
  try {
    if (target && !target.closed) target.close();
  } catch {
    // A window that can't be closed any more is not worth an error.
  }
}

function showStatusPage(printWindow: Window, page: string): void {
  // Closed by the user meanwhile: building the document must not fail over its progress.
  if (!printWindow.closed) replaceDocument(printWindow, page);
}

/**
 * `beforeLoad` runs when the new document stands but has not loaded: opening it clears the window's listeners,
 * and once loaded it may print at once, under the title and address it then has.
 */
function replaceDocument(printWindow: Window, html: string, beforeLoad = () => {}): void {
  const printDocument = printWindow.document;
  printDocument.open();
  printDocument.write(html);
  beforeLoad();
  printDocument.close();
}

function titlePrintWindow(printWindow: Window, html: string, { documentTitle = '' }: PrintOptions): void {
  const title = singleSpaced(documentTitle) || singleSpaced(readHtmlTitle(html));
  if (title === '') return;
  try {
    printWindow.document.title = title;
    const path = `${TITLE_PATH_PREFIX}${toPrintPathSlug(title)}`;
    if (path === TITLE_PATH_PREFIX || path === printWindow.location.pathname) return;
    printWindow.history.replaceState(printWindow.history.state, '', path);
  } catch {
    // The document prints under whatever title it has.
  }
}

function singleSpaced(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** A missing plugin counts as a failed call. */
async function completes(call: () => Promise<unknown> | undefined): Promise<boolean> {
  try {
    const running = call();
    await running;
    return running !== undefined;
  } catch (error) {
    logger.warn('O aplicativo não concluiu a impressão ou o compartilhamento.', { error: String(error) });
    return false;
  }
}
