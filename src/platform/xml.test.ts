/*
 * Checks that readXmlFile gives back the same accented text whichever way an invoice was saved,
 * and that it rejects a file whose encoding can't be decoded.
 */
import { expect, it } from 'vitest';
import { readXmlFile } from './xml.ts';

const invoice = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><xProd>INJEÇÃO</xProd>`;
/**
 * The leading mark becomes the bytes FF FE, or FE FF after swap16, which tells the reader the byte
 * order.
 */
const utf16 = (text: string) => Buffer.from(`\uFEFF${text}`, 'utf16le');

it.each([
  ['as the rule wants it', Buffer.from(invoice('UTF-8'))],
  ['in UTF-8 though it says otherwise', Buffer.from(invoice('ISO-8859-1'))],
  ['from an older program', Buffer.from(invoice('ISO-8859-1'), 'latin1')],
  ['from an older program, under the first line of a newer one', Buffer.from(invoice('UTF-8'), 'latin1')],
  ['in UTF-16', utf16(invoice('UTF-16'))],
  ['in UTF-16, the other way round', utf16(invoice('UTF-16')).swap16()],
])('reads an invoice %s', async (_, bytes) => {
  expect(await readXmlFile(new Blob([bytes]))).toContain('<xProd>INJEÇÃO</xProd>');
});

it('refuses letters that it can only guess', async () => {
  // Ç and Ã as single bytes are no UTF-8, so the declared name is tried, and TextDecoder knows no
  // IBM850.
  const file = new Blob([Buffer.from(invoice('IBM850'), 'latin1')]);
  await expect(readXmlFile(file)).rejects.toThrow('Salve o XML em UTF-8 e tente de novo.');
});
