/*
 * Builds the section of a printed visit that shows its attachments. They are split by type into
 * images, PDFs and others, and each is printed with a line of facts about it. Images and PDFs were
 * prepared beforehand: this code places the pictures it is given, and where a PDF has none it
 * prints a table with the reason. That reason is found by `attachmentAvailabilityMessage` from the
 * error codes kept with the attachment.
 */
import { joinPresent } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import {
  ATTACHMENT_PREVIEW_ERRORS,
  contentDigestOf,
  isImageDataUrl,
  PDF_TYPE,
  type PreparedAttachment,
} from '../prepared-attachment.ts';
import { formatPrintDateTime, formatPrintFileSize, infoRow } from '../print-formats.ts';
import type { AnimalNames } from './encounter-print-input.ts';

/**
 * Returns null when there are no attachments, so that no empty heading is printed.
 */
export function buildAttachmentsSection(
  attachments: readonly PreparedAttachment[],
  animalNames: AnimalNames,
): Markup | null {
  if (attachments.length === 0) return null;
  const pdfs = attachments.filter(isPdf);
  const images = attachments.filter(isImage);
  // Defined as whatever the other two filters leave, so each attachment lands in exactly one group
  // and none is lost.
  const others = attachments.filter((attachment) => !isPdf(attachment) && !isImage(attachment));
  // With nothing but PDFs, the general heading and the group's heading are left out. The title
  // goes into the block of the first PDF instead, where it shares a sheet with the first page.
  const isPdfOnly = pdfs.length === attachments.length;
  const describe = (attachment: PreparedAttachment) => buildAttachmentMeta(attachment, animalNames);
  const documents = pdfs.map((pdf, index) =>
    buildPdfBlock(pdf, describe(pdf), isPdfOnly && index === 0 ? 'Anexos — Documentos PDF' : ''),
  );
  return html`<section class="print-section print-section--attachments${isPdfOnly && ' print-section--pdf-only'}">
${!isPdfOnly && html`<h2>Anexos</h2>`}
${buildGroup('Imagens Clínicas', images, (image) => html`${describe(image)}${buildImage(image)}`)}
${pdfs.length > 0 && html`<div class="print-attachment-group">${!isPdfOnly && html`<h3>Documentos PDF</h3>`}${documents}</div>`}
${buildGroup('Outros Anexos', others, (file) => html`${describe(file)}${buildFileTable(file)}`)}
</section>`;
}

/**
 * Shared by images and other files; PDFs have their own path, since one of them can fill several
 * sheets. An empty group gives null, heading included.
 */
function buildGroup(
  title: string,
  attachments: readonly PreparedAttachment[],
  build: (attachment: PreparedAttachment) => Markup,
): Markup | null {
  if (attachments.length === 0) return null;
  return html`<div class="print-attachment-group"><h3>${title}</h3>${attachments.map(
    (attachment) => html`<div class="print-attachment-item">${build(attachment)}</div>`,
  )}</div>`;
}

/**
 * The line has the same order for every kind of attachment. Facts that are missing, such as the
 * author or the digest, are passed on as empty values for `joinPresent` to deal with.
 */
function buildAttachmentMeta(attachment: PreparedAttachment, animalNames: AnimalNames): Markup {
  const { description, mimeType, animalId, authorName, createdAt, size } = attachment;
  const kind = isImage(attachment) ? 'imagem' : isPdf(attachment) ? 'pdf' : mimeType || 'outro';
  // An attachment without an animal is looked up under an empty id; when no name is found, the
  // part about the animal is omitted.
  const animal = animalNames.get(animalId ?? '');
  const digest = contentDigestOf(attachment);
  const parts = [
    description,
    `Tipo: ${kind}`,
    animal && `Animal: ${animal}`,
    authorName && `Autor: ${authorName}`,
    formatPrintDateTime(createdAt),
    formatPrintFileSize(size),
    digest && `Hash: ${digest}`,
  ];
  return html`<p class="print-attachment-meta">${joinPresent(parts)}</p>`;
}

/**
 * Uses the first picture and ignores further ones. Without any, the file name is still printed, so
 * the reader knows that the image exists.
 */
function buildImage({ images: [image] = [], description, fileName }: PreparedAttachment): Markup {
  return image
    ? html`<img class="print-attachment-img" src="${image}" alt="${description || fileName}">`
    : html`<p class="print-muted">${fileName} — imagem não disponível offline</p>`;
}

function buildFileTable({ fileName, mimeType, size }: PreparedAttachment): Markup {
  return html`<table class="print-info-table"><tbody>
${infoRow('Arquivo', fileName)}${infoRow('Tipo', mimeType)}${infoRow('Tamanho', formatPrintFileSize(size))}
</tbody></table>`;
}

/**
 * Puts each page on a sheet of its own. The first sheet carries the title, the facts and the page
 * summary; the following ones repeat the description or file name with the page number, so that a
 * loose sheet can be matched to its document.
 */
function buildPdfBlock(pdf: PreparedAttachment, meta: Markup, sheetTitle: string): Markup {
  // Anything that isn't an image data URL is dropped here. If nothing remains, the fallback is
  // printed in place of the pages.
  const pages = (pdf.images ?? []).filter(isImageDataUrl);
  const title = sheetTitle && html`<h2>${sheetTitle}</h2>`;
  if (pages.length === 0) return buildPdfFallback(pdf, meta, title);
  // The printed number is that of the page in the PDF, where known: with `renderedPageNumbers` [1,
  // 2, 5] the third sheet reads "página 5". Without that list, sheets count from 1.
  return html`<div class="print-pdf-attachment">${pages.map((page, index) => {
    const pageNumber = pdf.renderedPageNumbers?.[index] ?? index + 1;
    const heading =
      index === 0
        ? html`${title}${meta}${buildPageSummary(pdf)}`
        : html`<p class="print-attachment-meta">${pdf.description || pdf.fileName} · página ${pageNumber}</p>`;
    return html`<div class="print-pdf-sheet">${heading}<img class="print-pdf-page" src="${page}" alt="Página ${pageNumber} do PDF anexado"></div>`;
  })}</div>`;
}

function buildPageSummary({ totalPages, renderedPages, renderedPageNumbers = [] }: PreparedAttachment) {
  // A count that is missing or 0 gives a falsy entry, which the filter removes; otherwise a bare 0
  // could be printed.
  const lines = [
    totalPages && `Total de páginas: ${totalPages}`,
    renderedPages && `Páginas renderizadas: ${renderedPages}`,
    renderedPageNumbers.length > 0 && `Páginas incluídas: ${renderedPageNumbers.join(', ')}`,
  ].filter(Boolean);
  // Gives `false` when nothing is known, which the templates use like null to leave a block out.
  return (
    lines.length > 0 &&
    html`<p class="print-attachment-meta">${lines.map((line) => html`<span>${line}</span>`)}</p>`
  );
}

/**
 * Takes the place of the page sheets, and therefore also has to print the title, which would
 * otherwise be lost when the first of several PDFs has no pages. A preview image is shown if there
 * is one, but the row with the reason is printed either way.
 */
function buildPdfFallback(pdf: PreparedAttachment, meta: Markup, title: Markup | ''): Markup {
  const { previewImage, fileName, size, description } = pdf;
  const { label, message } = attachmentAvailabilityMessage(pdf);
  return html`<div class="print-attachment-fallback">${title}${meta}
${previewImage && html`<img class="print-pdf-preview" src="${previewImage}" alt="Pré-visualização do PDF anexado">`}
${buildPageSummary(pdf)}
<table class="print-info-table"><tbody>
${infoRow('Arquivo', fileName)}${infoRow('Tamanho', formatPrintFileSize(size))}${infoRow('Descrição', description)}
<tr><th>${label}</th><td class="print-muted">${message}</td></tr>
</tbody></table></div>`;
}

/** The first that matches says what a reader can do about it. */
const AVAILABILITY_MESSAGES: readonly [RegExp, string][] = [
  [
    /remote_authorization_failed:401/,
    'Documento não pôde ser recuperado por falha de autorização do armazenamento remoto.',
  ],
  [
    /remote_permission_failed:403/,
    'Documento não pôde ser recuperado por permissão insuficiente no armazenamento remoto.',
  ],
  [/remote_not_found:404/, 'Documento não encontrado no armazenamento remoto.'],
  [
    /remote_server_failed|remote_http_failed/,
    'O armazenamento remoto retornou um erro ao recuperar o documento. Tente imprimir novamente em instantes.',
  ],
  [
    /remote_blob_timeout|remote_blob_empty|remote_fetch_invalid_blob/,
    'O documento foi localizado no armazenamento remoto, mas não pôde ser baixado por completo no momento da impressão.',
  ],
  [
    /remote_fetch_failed|remote_fetch_timeout|remote_fetch_unavailable/,
    'Documento indisponível no armazenamento remoto no momento da impressão.',
  ],
  [
    /remote_no_source|attachment_content_missing/,
    'Anexo sem vínculo com um arquivo recuperável (sem referência local nem no armazenamento remoto).',
  ],
];

/**
 * `error` is the general kind of failure and `errorDetail` the technical cause, which may hold
 * several codes in one string. A failed rendering is answered first, whatever the detail says,
 * because the document itself is there.
 */
export function attachmentAvailabilityMessage({
  error,
  errorDetail = '',
}: Pick<PreparedAttachment, 'error' | 'errorDetail'>): { label: string; message: string } {
  const { RENDER_UNAVAILABLE, OFFLINE_UNAVAILABLE } = ATTACHMENT_PREVIEW_ERRORS;
  if (error === RENDER_UNAVAILABLE) {
    const message = 'Documento disponível, mas a pré-visualização não pôde ser gerada.';
    return { label: 'Renderização', message };
  }
  // The order of the list decides, not the order in the text:
  // "remote_fetch_timeout|remote_not_found:404" is reported as not found. The empty array lets the
  // destructuring give undefined when no pattern matches.
  const [, known] = AVAILABILITY_MESSAGES.find(([pattern]) => pattern.test(errorDetail)) ?? [];
  // Used just in the general message, for a cause that the list doesn't know.
  const place = error === OFFLINE_UNAVAILABLE ? ' no armazenamento' : '';
  return {
    label: 'Disponibilidade',
    message: known ?? `Documento indisponível${place} no momento da impressão.`,
  };
}

/** Only what is exactly a PDF was drawn. */
function isPdf({ mimeType }: PreparedAttachment): boolean {
  return mimeType === PDF_TYPE;
}

/**
 * Accepts every image subtype, but compares case: "IMAGE/PNG" would go to the other files.
 */
function isImage({ mimeType }: PreparedAttachment): boolean {
  return mimeType.startsWith('image/');
}
