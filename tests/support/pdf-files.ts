/*
 * Writes small PDFs by hand, byte by byte, for tests that read text or meet a scanned page.
 * `buildPdf` lays out the objects, `stream` wraps binary content, and `writeObjects` numbers them
 * by their place in the list and adds the cross-reference table. Object numbers are therefore
 * written out in advance, and the order of the list must match them.
 */
import { base64ToBytes, utf8Bytes } from '@/platform/web-crypto.ts';

/** A crimson sheet as scanners store it: in JPEG 2000, which no browser can show. */
const SCAN =
  '/0//UQAvAAAAAAAYAAAAIAAAAAAAAAAAAAAAGAAAACAAAAAAAAAAAAADBwEBBwEBBwEB/1IADAAAAAEBAAQEAAH/XAAEQED/ZAAlAAFDcmVhdGVkIGJ5IE9wZW5KUEVHIHZlcnNpb24gMi41LjD/kAAKAAAAAAAsAAH/k8fSIBFQVK//PkKfwmAUAFyv/z7fAQAUAFyv/2lsLP/Z';
const SCAN_WIDTH = 24;
const SCAN_HEIGHT = 32;

/** A PDF with a page for each text; "scan" is a page that only has a scanned picture. */
export function buildPdf(pages: readonly string[]): Uint8Array<ArrayBuffer> {
  // Objects 1 to 4 are shared, so each page takes two numbers from 5 on: the page itself, then its
  // drawing. The second page is object 7 and draws with object 8. Text goes in unescaped, so its
  // parentheses must balance.
  const pageObjects = pages.flatMap((text, index) => {
    const contents = 5 + index * 2;
    const drawing =
      text === 'scan' ? 'q 595 0 0 842 0 0 cm /Scan Do Q' : `BT /Font 40 Tf 80 600 Td (${text}) Tj ET`;
    return [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents ${contents + 1} 0 R /Resources << /Font << /Font 3 0 R >> /XObject << /Scan 4 0 R >> >> >>`,
      stream('', utf8Bytes(drawing)),
    ];
  });
  const kids = pages.map((_page, index) => `${5 + index * 2} 0 R`).join(' ');
  const picture = `/Type /XObject /Subtype /Image /Width ${SCAN_WIDTH} /Height ${SCAN_HEIGHT} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /JPXDecode`;
  return writeObjects([
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    stream(picture, base64ToBytes(SCAN)),
    ...pageObjects,
  ]);
}

type PdfObject = string | Uint8Array;

function stream(entries: string, content: Uint8Array): PdfObject {
  return joinBytes([`<< ${entries} /Length ${content.length} >>\nstream\n`, content, '\nendstream']);
}

function writeObjects(objects: readonly PdfObject[]): Uint8Array<ArrayBuffer> {
  const parts: PdfObject[] = ['%PDF-1.5\n'];
  const offsets = objects.map((object, index) => {
    // Offsets count bytes, not characters. The header takes 9 bytes, so object 1 starts at 9.
    const offset = joinBytes(parts).length;
    parts.push(`${index + 1} 0 obj\n`, object, '\nendobj\n');
    return offset;
  });
  const start = joinBytes(parts).length;
  // Readers expect entries of exactly 20 bytes, hence the padding and the space before the line
  // break.
  const entries = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`).join('');
  // One more than the objects, for the free entry 0: a single page makes 6 objects and a size of
  // 7.
  const size = objects.length + 1;
  parts.push(`xref\n0 ${size}\n0000000000 65535 f \n${entries}`);
  parts.push(`trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF`);
  return joinBytes(parts);
}

function joinBytes(parts: readonly PdfObject[]): Uint8Array<ArrayBuffer> {
  const bytes = parts.map((part) => (typeof part === 'string' ? utf8Bytes(part) : part));
  const joined = new Uint8Array(bytes.reduce((length, part) => length + part.length, 0));
  let position = 0;
  for (const part of bytes) {
    joined.set(part, position);
    position += part.length;
  }
  return joined;
}
