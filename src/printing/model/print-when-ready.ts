import { type Markup, ownMarkup } from '@/lib/markup.ts';
import { embedJsonForScript } from './artifact-manifest.ts';

/** Opens the print dialogue once, as soon as text, fonts and pictures are there. */
export function buildPrintWaitScript(title: string): Markup {
  return ownMarkup(`<script>(${printWhenReady.toString()})(${embedJsonForScript(title)})</script>`);
}

/**
 * Runs in the print window: it may use nothing from outside itself. Every wait ends, however it may, and nothing is
 * logged, so that no clinical text reaches a console.
 */
function printWhenReady(title: string): void {
  const DOM_WAIT_MS = 10_000;
  const FONT_WAIT_MS = 5_000;
  const IMAGE_WAIT_MS = 15_000;
  const IMAGE_GLOBAL_WAIT_MS = 30_000;
  const MAX_PRINT_WAIT_MS = 45_000;
  const FRAME_WAIT_MS = 100;
  let hasPrinted = false;

  const pause = (delayMs: number) => new Promise<void>((resolve) => setTimeout(resolve, delayMs));
  const atMost = (limitMs: number, wait: Promise<unknown>) =>
    Promise.race([wait.catch(() => {}), pause(limitMs)]);
  const event = (target: EventTarget, type: string) =>
    new Promise<void>((resolve) => target.addEventListener(type, () => resolve(), { once: true }));
  // biome-ignore lint/performance/useDomNodeTextContent: the text content includes this very script.
  const showsText = () => (document.body?.innerText ?? '').trim() !== '';

  // A window that lies behind another one draws no frames.
  const nextFrame = () =>
    atMost(FRAME_WAIT_MS, new Promise((resolve) => requestAnimationFrame(() => resolve(undefined))));

  const waitForImage = (image: HTMLImageElement) => {
    const isThere = image.complete && image.naturalWidth > 0 && image.naturalHeight > 0;
    if (isThere) return atMost(IMAGE_WAIT_MS, image.decode());
    const decoded = image.decode().catch(() => new Promise(() => {}));
    return atMost(IMAGE_WAIT_MS, Promise.race([event(image, 'load'), event(image, 'error'), decoded]));
  };

  const printOnce = () => {
    if (hasPrinted) return;
    hasPrinted = true;
    const openDialogue = () => {
      try {
        window.focus();
        window.print();
      } catch {
        // The user can still print from the window's own menu.
      }
    };
    if (showsText()) openDialogue();
    else setTimeout(openDialogue, 250);
  };
  const printText = () => {
    if (showsText()) printOnce();
  };

  const waitForPage = async () => {
    if (document.readyState === 'loading') {
      await atMost(DOM_WAIT_MS, Promise.race([event(document, 'DOMContentLoaded'), event(window, 'load')]));
    }
    await atMost(FONT_WAIT_MS, document.fonts.ready);
    await atMost(IMAGE_GLOBAL_WAIT_MS, Promise.all(Array.from(document.images, waitForImage)));
    await nextFrame();
    await nextFrame();
    if (showsText()) return;
    await pause(500);
    await nextFrame();
    await nextFrame();
  };

  document.title = title;
  setTimeout(printText, MAX_PRINT_WAIT_MS);
  waitForPage().then(printOnce, printText);
}
