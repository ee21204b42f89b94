/*
 * Checks the drawing of PDFs for print against a made-up renderer and canvas, and the page
 * selection and cache keys along with it. aRenderer turns rows of fates into a document per
 * profile and notes the drawings; the canvas keeps the text drawn on it, so an image tells which
 * profile and page it came from. Stubs and fake timers are undone after each test, so that none
 * reaches the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { buildPdfRenderCacheKey, isWorthKeeping, selectPdfPrintPages } from '../../model/pdf-pages.ts';
import type { PdfRenderer } from './pdf-renderer.ts';
import { renderPdfForPrint } from './render-pdf.ts';

/** What becomes of the drawing of a page; "cancelled" is the browser's doing. */
type Fate = 'drawn' | 'cancelled' | 'endless';

const PDF = new Blob(['%PDF']);

beforeEach(() => {
  vi.stubGlobal('document', {
    createElement: () => {
      const canvas = { width: 0, height: 0, drawn: '', getContext: () => ({}) };
      return Object.assign(canvas, {
        // A surface whose size was set to nothing is blank.
        toBlob: (give: (content: Blob) => void) => give(new Blob([canvas.width ? canvas.drawn : 'blank'])),
      });
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Each profile has its own fates; each drawing of a page takes the next one of its row. */
function aRenderer(...profiles: Fate[][][]) {
  const drawn: string[] = [];
  let left = 4; // bytes of the caller's buffer
  const renderer: PdfRenderer = {
    open(bytes, { name }) {
      // Keeps the smallest length an opening was given: a buffer already emptied by the first
      // profile would bring it to 0.
      left = Math.min(left, bytes.length);
      structuredClone(bytes.buffer, { transfer: [bytes.buffer] });
      const pages = (name === 'portable' ? profiles[0] : profiles[1]) ?? [];
      return {
        opened: Promise.resolve({
          pageCount: pages.length,
          openPage: async (pageNumber) => {
            // A copy, as shift takes fates away and the same rows can serve both profiles. A
            // second drawing of the opened page goes on in this copy.
            const fates = [...(pages[pageNumber - 1] ?? [])];
            return {
              width: 595.3,
              height: 841.9,
              release: () => {},
              draw({ canvas }) {
                drawn.push(`${name} ${pageNumber}`);
                const fate = fates.shift();
                let cancel = () => {};
                // The fate 'endless' settles nothing here, so the promise stays open until the
                // time limit calls cancel.
                const done = new Promise<void>((resolve, reject) => {
                  cancel = () => reject(new Error(`Rendering cancelled, page ${pageNumber}`));
                  if (fate === 'cancelled') cancel();
                  if (fate === 'drawn') resolve();
                });
                Object.assign(canvas, { drawn: `${name} ${pageNumber}` });
                return { done, cancel };
              },
            };
          },
        }),
        release: async () => {},
      };
    },
  };
  const render = () => renderPdfForPrint(PDF, {}, async () => renderer);
  return { render, drawn, bytesLeft: () => left };
}

/**
 * The made-up canvas gives blobs without a type, hence octet-stream in place of image/jpeg.
 */
const pictureOf = (text: string) => `data:application/octet-stream;base64,${btoa(text)}`;

it('draws with the first profile, and with the second only what the first could not', async () => {
  const whole = aRenderer([['drawn'], ['drawn']]);
  expect(await whole.render()).toEqual({
    status: 'rendered',
    images: [pictureOf('portable 1'), pictureOf('portable 2')],
    previewImage: pictureOf('portable 1'),
    totalPages: 2,
    renderedPageNumbers: [1, 2],
  });
  expect(whole.drawn).toEqual(['portable 1', 'portable 2']);

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The first profile gets one page of two and the second gets both, so the second result wins.
  // The spare 'drawn' is there for a repeated attempt, which would show up in the list of
  // drawings.
  const stuck = aRenderer([['drawn'], ['endless', 'drawn']], [['drawn'], ['drawn']]);
  const rendering = stuck.render();
  await vi.advanceTimersByTimeAsync(45_000);
  expect((await rendering).images).toEqual([pictureOf('font_compat 1'), pictureOf('font_compat 2')]);
  // A page that took too long isn't drawn a second time under the same profile.
  expect(stuck.drawn).toEqual(['portable 1', 'portable 2', 'font_compat 1', 'font_compat 2']);
  expect(stuck.bytesLeft()).toBe(4);
});

it('draws a page again that the browser cancelled, and names it when that fails too', async () => {
  const once = aRenderer([['cancelled', 'drawn']]);
  expect(await once.render()).toMatchObject({ status: 'rendered', images: [pictureOf('portable 1')] });

  // Both profiles end with one image and an error; on a tie the first result stays, hence portable
  // 2.
  const twice: Fate[][] = [['cancelled', 'cancelled'], ['drawn']];
  const result = await aRenderer(twice, twice).render();
  expect(result).toMatchObject({
    status: 'rendered',
    images: [pictureOf('portable 2')],
    totalPages: 2,
    renderedPageNumbers: [2],
    error: 'pdf_page_render_cancelled:1',
  });
  expect(isWorthKeeping(result)).toBe(false);
});

it('reports a file that is no PDF, and gives up on one that takes for ever', async () => {
  const broken = {
    open: () => ({ opened: Promise.reject(new Error('Invalid PDF')), release: async () => {} }),
  };
  expect(await renderPdfForPrint(PDF, {}, async () => broken)).toMatchObject({
    status: 'failed',
    error: 'Invalid PDF',
  });

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Nine pages of 45 s would take 405 s under one profile, well over the 180 s allowed for the
  // whole.
  const pages: Fate[][] = Array.from({ length: 9 }, () => ['endless']);
  const endless = aRenderer(pages, pages);
  const rendering = endless.render();
  await vi.advanceTimersByTimeAsync(1_000_000);
  expect(await rendering).toMatchObject({ status: 'timeout', error: 'pdf_render_timeout', images: [] });
  // Four drawings of 45 s fill the 180 s, and the bound leaves room for a fifth. The clock runs
  // far beyond the limit, so drawings that went on after it would be counted.
  expect(endless.drawn.length).toBeLessThan(6);
});

// Numbers come out sorted, without repeated or out-of-range ones. If none is left, the first pages
// up to the maximum are taken, and a maximum of 0 still gives one page.
it.each([
  [{ printPageNumbers: [3, 1, 3, 0, 9.7] }, 5, [1, 3]],
  [{ printPageNumbers: [8], printMaxPages: 2 }, 5, [1, 2]],
  [{ printMaxPages: 0 }, 5, [1]],
  [{ printMaxPages: 10 }, 3, [1, 2, 3]],
])('selects of %j and %d pages %j', (selection, pageCount, pages) => {
  expect(selectPdfPrintPages(selection, pageCount)).toEqual(pages);
});

// The key rests on the checksum, or on the local blob key where there is none; the id A1 appears
// in neither. An empty file or another type gets no key.
it('tells drawn pages apart by the content of their PDF', () => {
  const pdf = { id: 'A1', mimeType: 'application/pdf', size: 48_213 };
  expect(buildPdfRenderCacheKey({ ...pdf, remoteChecksum: 'sha256:ab' })).toBe(
    'pdf-render:v1:v9:sha256:ab:48213',
  );
  expect(buildPdfRenderCacheKey({ ...pdf, localBlobKey: 'encounters:E1' })).toBe(
    'pdf-render:v1:v9:encounters:E1:48213',
  );
  expect(buildPdfRenderCacheKey({ ...pdf, size: 0 })).toBeNull();
  expect(buildPdfRenderCacheKey({ ...pdf, mimeType: 'image/png' })).toBeNull();
});
