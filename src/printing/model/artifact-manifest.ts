/*
 * Builds the machine-readable record of a printed document and turns it into JSON that can stand
 * inside a script element. Each prepared attachment becomes one entry with a status, and the
 * summary is then counted from these entries, so the two agree. Callers build the manifest first
 * and embed it afterwards.
 */
import { presentFields } from '@/lib/stored-values.ts';
import { firstNonBlankText, isFiniteNumber } from '@/lib/values.ts';
import type { SnapshotSource } from './document-types.ts';
import { contentDigestOf, PDF_TYPE, type PreparedAttachment } from './prepared-attachment.ts';

/**
 * What a document is and what became of its attachments, for programs to read. It travels inside the file, which
 * can so be compared with the records without this system.
 */
export interface PrintableArtifactManifest {
  schemaVersion: 1;
  documentKind: 'encounter' | 'batch_close';
  documentId: string;
  documentType: string;
  emittedAt: string;
  version: number;
  snapshotSource: SnapshotSource;
  attachments: PrintableAttachmentEntry[];
  attachmentSummary: {
    total: number;
    rendered: number;
    unavailable: number;
    notRenderable: number;
    /**
     * Pages of PDFs alone; drawn images count under "rendered" but not here.
     */
    renderedPdfPages: number;
  };
}

export interface PrintableAttachmentEntry {
  id?: string;
  fileName?: string;
  mimeType?: string;
  size?: number;
  contentHash?: string;
  totalPages?: number;
  renderedPageNumbers: number[];
  /**
   * Can be above zero while renderedPageNumbers is empty, when only the images are known.
   */
  renderedPages: number;
  status: 'rendered' | 'unavailable' | 'not_renderable';
  error?: string;
}

/**
 * What the caller must know; the version, the entries and the counts are set here.
 */
type ManifestFacts = Omit<PrintableArtifactManifest, 'schemaVersion' | 'attachments' | 'attachmentSummary'>;

export const MANIFEST_ELEMENT_ID = 'ost-printable-artifact-manifest';

/** The order of the members is part of the format. */
export function buildPrintableArtifactManifest(
  facts: ManifestFacts,
  prepared: readonly PreparedAttachment[],
): PrintableArtifactManifest {
  // Picked by name instead of spread, so that neither the caller's order nor extra fields reach
  // the output.
  const { documentKind, documentId, documentType, emittedAt, version, snapshotSource } = facts;
  const attachments = prepared.map(buildPrintableAttachmentEntry);
  const countOf = (status: PrintableAttachmentEntry['status']) =>
    attachments.filter((entry) => entry.status === status).length;
  const pdfs = attachments.filter(({ mimeType }) => mimeType === PDF_TYPE);
  return {
    schemaVersion: 1,
    documentKind,
    documentId,
    documentType,
    emittedAt,
    version,
    snapshotSource,
    attachments,
    attachmentSummary: {
      total: attachments.length,
      rendered: countOf('rendered'),
      unavailable: countOf('unavailable'),
      notRenderable: countOf('not_renderable'),
      renderedPdfPages: pdfs.reduce((pages, { renderedPages }) => pages + renderedPages, 0),
    },
  };
}

function buildPrintableAttachmentEntry(attachment: PreparedAttachment): PrintableAttachmentEntry {
  const { id, fileName, mimeType, size, totalPages, images = [] } = attachment;
  // Values that aren't finite numbers above zero go first, then fractions are cut: [0, 2.7, NaN]
  // gives [2].
  const renderedPageNumbers = (attachment.renderedPageNumbers ?? []).filter(isCount).map(Math.trunc);
  const isShowable = isShowableType(mimeType);
  // A showable type isn't enough: without a drawn image or a page number the entry becomes
  // "unavailable".
  const isRendered = isShowable && (images.length > 0 || renderedPageNumbers.length > 0);
  // Empty texts and sizes of zero become null first, so that presentFields meets blank and missing
  // values in one form.
  return {
    ...presentFields({
      id: id || null,
      fileName: fileName || null,
      mimeType: mimeType || null,
      size: isCount(size) ? size : null,
      contentHash: contentDigestOf(attachment) || null,
      totalPages: isCount(totalPages) ? totalPages : null,
    }),
    renderedPageNumbers,
    renderedPages: renderedPageNumbers.length || (isRendered ? images.length : 0),
    status: isRendered ? 'rendered' : isShowable ? 'unavailable' : 'not_renderable',
    ...presentFields({ error: firstNonBlankText(attachment.errorDetail, attachment.error) || null }),
  };
}

/** For a script element, which a "</script>" in a file's name would end. */
export function embedJsonForScript(record: object | string): string {
  return JSON.stringify(record).replace(
    /[<>&\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

/** In any letter case, unlike the preparation, which draws only what is exactly a PDF. */
function isShowableType(mimeType: string): boolean {
  const type = mimeType.toLowerCase();
  return type === PDF_TYPE || type.startsWith('image/');
}

/**
 * Zero counts as not known, so a size or page total of 0 is treated like a missing one.
 */
function isCount(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}
