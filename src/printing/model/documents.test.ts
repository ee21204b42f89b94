/*
 * Checks the small rules that printed documents share: file names, document ids, dates, sizes, the
 * manifest of attachments and the messages for those that couldn't be shown. Each test calls the
 * functions directly with plain values, without building a whole document.
 */
import { expect, it } from 'vitest';
import { buildPrintableArtifactManifest, embedJsonForScript } from './artifact-manifest.ts';
import { buildPrintDocumentFileName, resolvePrintDocumentId } from './document-names.ts';
import { attachmentAvailabilityMessage } from './encounter-document/attachments.ts';
import { describeAttachment } from './prepared-attachment.ts';
import { formatDueDate, formatPrintDate, formatPrintFileSize } from './print-formats.ts';

// The cases cover a plain name, names that Windows reserves, a client name of which no character
// can be kept, accents with dots and double spaces, and the limit on length. In the last one
// "A_1_" and 135 letters make 139 characters, the cut at 140 falls after the hyphen, and the
// hyphen goes too.
it.each([
  [['RECIBO', 'ATD-2025-00042', 'Cliente Exemplo Ltda'], 'RECIBO_ATD-2025-00042_CLIENTE-EXEMPLO-LTDA'],
  [['RECIBO', 'lpt9', 'Com1'], 'RECIBO_LPT9-DOCUMENTO_COM1-DOCUMENTO'],
  [['RECIBO', '', '診断書'], 'RECIBO_SEM-NUMERO'],
  [['RECIBO', '1', 'Cliente.Exemplo_São  Jr.'], 'RECIBO_1_CLIENTE-EXEMPLO-SAO-JR'],
  [['A', '1', `${'a'.repeat(135)} b`], `A_1_${'A'.repeat(135)}`],
] as const)('names the file of %j', ([type, number, client], name) => {
  expect(buildPrintDocumentFileName(type, number, client)).toBe(name);
});

it('takes a given document id only when it is one', () => {
  const visit = { encounterNumber: '' };
  expect(resolvePrintDocumentId(visit, 'in_progress', 'ATD-2025-00042')).toBe('ATD-2025-00042');
  // The lower case and the colon rule this id out, and the visit has no number, so the name is
  // made from the type.
  expect(resolvePrintDocumentId(visit, 'in_progress', 'atd:1')).toBe('IN-PROGRESS-SEM-NUMERO');
});

it('prints each date as the day that it means in the clinic', () => {
  expect(formatPrintDate('2026-04-01')).toBe('01/04/2026');
  // A moment is turned into the clinic's time, where 01:30 UTC still belongs to the evening
  // before.
  expect(formatPrintDate('2026-04-01T01:30:00.000Z')).toBe('31/03/2026');
  // A due date stands for a day, not a moment: midnight UTC must not move it to 31 March.
  expect(formatDueDate('2026-04-01T00:00:00.000Z')).toBe('01/04/2026');
  // Text that isn't a date is printed unchanged.
  expect(formatPrintDate('abril')).toBe('abril');
  expect([1023, 1024, 1_048_576].map(formatPrintFileSize)).toEqual(['1023 B', '1.0 KB', '1.0 MB']);
});

it('tells in the manifest what became of each attachment', () => {
  const pdf = { ...describeAttachment({ fileName: '</script>', size: 0 }), mimeType: 'application/pdf' };
  const facts = { documentKind: 'encounter', documentId: '', documentType: '', emittedAt: '' } as const;
  // The page numbers 0 and -1 can't be pages of a PDF, and the second type differs from the first
  // just by its capitals.
  const manifest = buildPrintableArtifactManifest({ ...facts, version: 1, snapshotSource: 'unknown' }, [
    { ...pdf, images: ['a', 'b', 'c'], renderedPageNumbers: [1, 2, 5, 0, -1] },
    { ...pdf, mimeType: 'APPLICATION/PDF', images: ['a'] },
    { ...pdf, images: [], error: 'offline_unavailable', errorDetail: 'remote_no_source' },
    { ...pdf, mimeType: 'text/plain', images: ['a'] },
  ]);
  // The three outcomes add up to the total: 2 + 1 + 1 = 4.
  expect(manifest.attachmentSummary).toEqual({
    total: 4,
    rendered: 2,
    unavailable: 1,
    notRenderable: 1,
    renderedPdfPages: 3,
  });
  // The manifest gives the detailed cause in `error`, not the general `offline_unavailable`.
  expect(manifest.attachments[2]).toEqual({
    fileName: '</script>',
    mimeType: 'application/pdf',
    renderedPageNumbers: [],
    renderedPages: 0,
    status: 'unavailable',
    error: 'remote_no_source',
  });
  // The first file name would close the script element around the JSON. No "<" may remain, yet
  // parsing has to give back the same manifest.
  const embedded = embedJsonForScript(manifest);
  expect(embedded).not.toContain('<');
  expect(JSON.parse(embedded)).toEqual(manifest);
});

// The first case shows that a failed rendering outweighs a 404 in the detail. In the second the
// known cause stands between others in one string. The last two have no known cause; the storage
// is mentioned just for `offline_unavailable`.
it.each([
  ['render_unavailable', 'remote_not_found:404', /pré-visualização não pôde ser gerada/],
  ['offline_unavailable', 'local_blob_missing|remote_not_found:404:storage_key', /não encontrado/],
  ['offline_unavailable', 'remote_fetch_unavailable', /indisponível no armazenamento remoto/],
  ['offline_unavailable', '', /indisponível no armazenamento no momento/],
  ['Invalid PDF', 'Invalid PDF', /indisponível no momento/],
])('explains %s with %s', (error, errorDetail, message) => {
  expect(attachmentAvailabilityMessage({ error, errorDetail }).message).toMatch(message);
});
