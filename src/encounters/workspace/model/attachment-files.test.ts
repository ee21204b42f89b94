/*
 * Checks the refusals for type, name, size and first bytes, and how the size limit is written.
 */
import { expect, it } from 'vitest';
import { findAttachmentRefusal, formatAttachmentLimit } from './attachment-files.ts';

/**
 * The same bytes go with each case, so "casco.png" passes the checks of name and type and fails at
 * the signature.
 */
const PDF = new TextEncoder().encode('%PDF-1.7');
const MB = 1024 * 1024;

it.each([
  { name: 'EXAME.PDF', refusal: undefined },
  { name: 'exame.docx', refusal: 'Tipo de arquivo não permitido. Use PDF, PNG, JPG ou WebP.' },
  {
    name: 'casco.png',
    type: 'image/png',
    refusal: 'Assinatura do arquivo não confere com o tipo permitido.',
  },
  { name: 'exame.pdf', size: 0, refusal: 'Arquivo vazio. Reanexe o arquivo original.' },
  { name: 'exame.pdf', size: 10 * MB, refusal: undefined },
  { name: 'exame.pdf', size: 10 * MB + 1, refusal: 'Arquivo excede o limite de 10 MB por anexo.' },
])('$name of $size bytes: $refusal', ({ name, type = 'application/pdf', size = 9, refusal }) => {
  expect(findAttachmentRefusal({ name, type, size }, PDF, 10 * MB)).toBe(refusal);
});

it('names the limit as people do', () => {
  // 2,000,000 / 1,048,576 is 1.907, hence "1.9 MB"; a decimal of zero is dropped.
  expect([10_485_760, 2_000_000, 5_242_880, 0].map(formatAttachmentLimit)).toEqual([
    '10 MB',
    '1.9 MB',
    '5 MB',
    '0 MB',
  ]);
});
