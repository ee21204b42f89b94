import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { numberOr, presentFields, textOr } from '@/lib/stored-values.ts';
import { firstNonBlankText, isFiniteNumber, optionalString } from '@/lib/values.ts';

export const ATTACHMENT_PREVIEW_ERRORS = {
  /** Its content was found nowhere. */
  OFFLINE_UNAVAILABLE: 'offline_unavailable',
  /** There is content, but no picture could be made of it. */
  RENDER_UNAVAILABLE: 'render_unavailable',
} as const;

export const PDF_TYPE = 'application/pdf';

interface RenderedPages {
  /** Data URLs: the picture itself, or one for each drawn page of a PDF. */
  images: readonly string[];
  previewImage: string;
  totalPages: number;
  /** The page that each of the images shows. */
  renderedPageNumbers: readonly number[];
}

type Optional<Fields> = { readonly [Name in keyof Fields]?: Fields[Name] | undefined };

/** What printing reads of an attachment. One that was prepared before is such a source, too. */
export interface AttachmentPrintSource extends Optional<EncounterAttachment>, Optional<RenderedPages> {
  /** A file that was just picked and isn't stored yet. */
  readonly blob?: Blob | undefined;
}

export interface PreparedAttachment extends Partial<RenderedPages> {
  id: string;
  fileName: string;
  mimeType: string;
  size?: number;
  description: string;
  animalId: string | null;
  authorId: string;
  authorName: string;
  contentHash: string;
  createdAt: string;
  renderedPages?: number;
  /** One of `ATTACHMENT_PREVIEW_ERRORS`, or what the drawing of a PDF failed with. */
  error?: string;
  /** The codes of all steps that failed, joined by "|". */
  errorDetail?: string;
}

/** What became of a search for an attachment's content; next to a file, the detail only tells what failed before. */
export interface BlobResolution {
  blob: Blob | null;
  errorDetail?: string;
}

export interface AttachmentPrepareProgress {
  /** Those that failed included. */
  completed: number;
  total: number;
  fileName: string;
  mimeType: string;
  error?: string;
}

export function describeAttachment(source: AttachmentPrintSource): PreparedAttachment {
  return {
    id: textOr(source.id),
    fileName: textOr(source.fileName),
    mimeType: textOr(source.mimeType),
    ...presentFields({ size: isFiniteNumber(source.size) ? source.size : null }),
    description: textOr(source.description),
    animalId: optionalString(source.animalId),
    authorId: textOr(source.authorId),
    authorName: textOr(source.authorName),
    contentHash: contentDigestOf(source),
    createdAt: textOr(source.createdAt),
  };
}

export function contentDigestOf({ contentHash, remoteChecksum }: AttachmentPrintSource): string {
  return firstNonBlankText(contentHash, remoteChecksum);
}

export function failedAttachment(
  source: AttachmentPrintSource,
  error: string,
  errorDetail: string | undefined,
): PreparedAttachment {
  return { ...describeAttachment(source), images: [], error, ...presentFields({ errorDetail }) };
}

export function attachmentWithPages(
  source: AttachmentPrintSource,
  pages: Optional<RenderedPages> & Pick<RenderedPages, 'images'>,
): PreparedAttachment {
  const { images, renderedPageNumbers = [] } = pages;
  return {
    ...describeAttachment(source),
    images,
    ...presentFields({ previewImage: pages.previewImage || images[0] }),
    totalPages: numberOr(pages.totalPages, images.length),
    renderedPages: images.length,
    renderedPageNumbers:
      renderedPageNumbers.length > 0 ? renderedPageNumbers : images.map((_image, index) => index + 1),
  };
}

export function isImageDataUrl(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith('data:image/');
}
