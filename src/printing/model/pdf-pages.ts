import { textOr } from '@/lib/stored-values.ts';
import { isFiniteNumber, isPlainObject } from '@/lib/values.ts';
import {
  type AttachmentPrintSource,
  contentDigestOf,
  isImageDataUrl,
  PDF_TYPE,
} from './prepared-attachment.ts';

/** What came of drawing the pages of one PDF. */
export interface PdfRenderResult {
  /** "unavailable": there is nothing to draw on here. */
  status: 'rendered' | 'timeout' | 'cancelled' | 'failed' | 'unavailable';
  images: string[];
  previewImage?: string;
  /** 0 when the document could not be opened. */
  totalPages: number;
  renderedPageNumbers: number[];
  /** What failed, joined by "|"; next to pictures, it names the pages that are missing. */
  error?: string;
}

/** The drawn pages of one PDF, kept on the device. */
export interface PdfRenderCacheEntry {
  key: string;
  images: readonly string[];
  previewImage: string;
  totalPages: number;
  renderedPageNumbers: readonly number[];
  source: { contentHash: string; fallbackKey: string; mimeType: string; size: number };
  createdAt: string;
  updatedAt: string;
}

export type PdfPageSelection = Pick<AttachmentPrintSource, 'printPageNumbers' | 'printMaxPages'>;

/** To be raised when the pages that devices have kept must be drawn anew. */
const PDF_RENDER_CACHE_KEY_VERSION = 'v9';
const KEY_PART_LENGTH = 256;

export function selectPdfPrintPages(selection: PdfPageSelection, pageCount: number): number[] {
  const { printPageNumbers, printMaxPages } = selection;
  const all = Array.from({ length: pageCount }, (_page, index) => index + 1);
  const asked = new Set(
    Array.isArray(printPageNumbers) ? printPageNumbers.filter(isFiniteNumber).map(Math.trunc) : [],
  );
  const chosen = all.filter((page) => asked.has(page));
  if (chosen.length > 0) return chosen;
  return isFiniteNumber(printMaxPages) ? all.slice(0, Math.max(1, Math.trunc(printMaxPages))) : all;
}

/** Null for what is no PDF, or can't be told from another file. */
export function buildPdfRenderCacheKey(attachment: AttachmentPrintSource, contentSize = 0): string | null {
  const size = Math.max(0, Math.trunc(sizeOf(attachment, contentSize)));
  const name = contentDigestOf(attachment) || fallbackKeyOf(attachment);
  if (textOr(attachment.mimeType).trim().toLowerCase() !== PDF_TYPE || name === '' || size === 0) return null;
  const source = `${PDF_RENDER_CACHE_KEY_VERSION}:${name}`.trim().replace(/\s+/g, ' ');
  return `pdf-render:v1:${source.slice(0, KEY_PART_LENGTH)}:${size}`;
}

export function createPdfRenderCacheEntry(
  key: string,
  attachment: AttachmentPrintSource,
  contentSize: number,
  { images, previewImage = '', totalPages, renderedPageNumbers }: PdfRenderResult,
): PdfRenderCacheEntry {
  const now = new Date().toISOString();
  return {
    key,
    images,
    previewImage,
    totalPages,
    renderedPageNumbers,
    source: {
      contentHash: contentDigestOf(attachment),
      fallbackKey: fallbackKeyOf(attachment),
      mimeType: textOr(attachment.mimeType),
      size: sizeOf(attachment, contentSize),
    },
    createdAt: now,
    updatedAt: now,
  };
}

export function isPdfRenderCacheEntry(value: unknown): value is PdfRenderCacheEntry {
  return (
    isPlainObject(value) &&
    typeof value['key'] === 'string' &&
    Array.isArray(value['images']) &&
    value['images'].every(isImageDataUrl) &&
    typeof value['totalPages'] === 'number' &&
    Array.isArray(value['renderedPageNumbers']) &&
    value['renderedPageNumbers'].every((page) => typeof page === 'number')
  );
}

/** A page that once took too long may well be drawn the next time: kept, it would be missing for ever. */
export function isWorthKeeping({ images, error = '' }: PdfRenderResult): boolean {
  return images.length > 0 && !/timeout|cancelled|pdf_canvas_unavailable/i.test(error);
}

function fallbackKeyOf({ localBlobKey, storageKey, id }: AttachmentPrintSource): string {
  return localBlobKey || storageKey || id || '';
}

function sizeOf({ size }: AttachmentPrintSource, contentSize: number): number {
  return isFiniteNumber(size) ? size : contentSize;
}
