import { GlobalWorkerOptions, getDocument, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerScript from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url&no-inline';
import sansFont from 'pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf?url&no-inline';
import jbig2Decoder from 'pdfjs-dist/wasm/jbig2.wasm?url&no-inline';
import jpeg2000Decoder from 'pdfjs-dist/wasm/openjpeg.wasm?url&no-inline';
import jpeg2000Script from 'pdfjs-dist/wasm/openjpeg_nowasm_fallback.js?url&no-inline';
import colourDecoder from 'pdfjs-dist/wasm/qcms_bg.wasm?url&no-inline';
import type { PdfPage, PdfRenderer } from './pdf-renderer.ts';

GlobalWorkerOptions.workerSrc = workerScript;

/** The library asks for its files by their names in one folder, so the build keeps those names. */
const [decoderFolder] = [jpeg2000Decoder, jpeg2000Script, jbig2Decoder, colourDecoder].map(folderOf);
const fontFolder = folderOf(sansFont);

export const pdfLibrary: PdfRenderer = {
  open(bytes, { usesSystemFonts }) {
    const task = getDocument({
      data: bytes,
      disableStream: true,
      disableRange: true,
      disableAutoFetch: true,
      isEvalSupported: false,
      isOffscreenCanvasSupported: false,
      isImageDecoderSupported: false,
      stopAtErrors: false,
      disableFontFace: !usesSystemFonts,
      useSystemFonts: usesSystemFonts,
      // Scanners write JPEG 2000 and JBIG2, which no browser can read: without the decoders the page stays empty.
      useWasm: true,
      useWorkerFetch: true,
      ...(decoderFolder && { wasmUrl: decoderFolder }),
      ...(usesSystemFonts && { standardFontDataUrl: fontFolder }),
    });
    return {
      opened: task.promise.then((pdf) => ({
        pageCount: pdf.numPages,
        openPage: async (pageNumber) => toPage(await pdf.getPage(pageNumber)),
      })),
      release: () => task.destroy(),
    };
  },
};

function toPage(page: PDFPageProxy): PdfPage {
  const viewport = page.getViewport({ scale: 1 });
  return {
    width: viewport.width,
    height: viewport.height,
    draw: ({ canvas, context }) => {
      // For the screen, drawing waits for animation frames, which stop while a print window covers the application.
      const task = page.render({ canvas, canvasContext: context, viewport, intent: 'print' });
      return { done: task.promise, cancel: () => task.cancel() };
    },
    release: () => void page.cleanup(),
  };
}

function folderOf(file: string): string {
  return new URL('.', new URL(file, document.baseURI)).href;
}
