import type { Canvas2d } from '@/platform/images.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import type { Bytes } from '@/platform/web-crypto.ts';

export interface PdfRenderProfile {
  name: 'portable' | 'font_compat';
  /** Whether fonts of this device may draw the text, instead of the outlines in the document. */
  usesSystemFonts: boolean;
}

/** In the order in which they are tried. */
export const PDF_RENDER_PROFILES: readonly [PdfRenderProfile, ...PdfRenderProfile[]] = [
  { name: 'portable', usesSystemFonts: false },
  { name: 'font_compat', usesSystemFonts: true },
];

export interface PdfPage {
  readonly width: number;
  readonly height: number;
  draw(surface: Canvas2d): { done: Promise<void>; cancel(): void };
  release(): void;
}

export interface PdfDocument {
  readonly pageCount: number;
  openPage(pageNumber: number): Promise<PdfPage>;
}

interface PdfOpening {
  opened: Promise<PdfDocument>;
  /** Also ends an opening that is still under way. */
  release(): Promise<void>;
}

export interface PdfRenderer {
  /** Takes the bytes for itself: the caller's buffer is empty afterwards. */
  open(bytes: Bytes, profile: PdfRenderProfile): PdfOpening;
}

const PDF_RENDERER_IMPORT_TIMEOUT_MS = 15_000;

let loading: Promise<PdfRenderer> | null = null;

/** Loaded for the first PDF, as most days see none; a load that failed is tried again for the next one. */
export function loadPdfRenderer(): Promise<PdfRenderer> {
  if (typeof document === 'undefined') {
    return Promise.reject(new Error('O loader de PDF está disponível apenas no runtime de browser.'));
  }
  loading ??= withTimeout(
    import('./pdf-library.ts').then(({ pdfLibrary }) => pdfLibrary),
    PDF_RENDERER_IMPORT_TIMEOUT_MS,
    'pdf_renderer_import_timeout',
  ).catch((error: unknown) => {
    loading = null;
    throw error;
  });
  return loading;
}
