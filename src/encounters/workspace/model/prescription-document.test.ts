/*
 * Checks the printed prescription as text: the captions of its copies, the marks for missing
 * facts, dates, escaping and the names of its sheets. Each case gives only the fields it is about,
 * and normalizePrescription fills in the others before the document is built.
 */
import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { normalizePrescription, type Prescription } from '@/encounters/domain/model/prescription.ts';
import { findNamedDrug, renameDrug } from './drug-suggestions.ts';
import { buildPrescriptionDocument } from './prescription-document.ts';
import { createEmptyPrescriptionItem } from './prescription-form.ts';

const MISSING = '<strong class="missing">[NÃO INFORMADO]</strong>';

/**
 * A fact is read from the first copy only, as the text between its label and the next closing tag.
 */
function print(fields: Partial<Record<keyof Prescription, unknown>>, fileCopy = false) {
  const company = { ...createDefaultCompanyProfile(), legalName: 'Clínica Sol' };
  const document = buildPrescriptionDocument(normalizePrescription(fields), company, { fileCopy });
  const factOf = (label: string) => document.split(`<dt>${label}</dt><dd>`)[1]?.split('</dd>')[0];
  return {
    document,
    factOf,
    captions: [...document.matchAll(/class="caption">([^<]*)/g)].map(([, text]) => text),
  };
}

// A simple prescription still prints one copy, but its caption is empty and gets no paragraph,
// hence the empty list.
it.each([
  ['simples', false, []],
  ['simples', true, ['Cópia para arquivo — SEM VALOR PARA DISPENSAÇÃO']],
  [
    'controlado',
    true,
    [
      '1ª via — retenção da farmácia ou drogaria',
      '2ª via — orientação ao responsável pelo animal',
      'Cópia para arquivo — SEM VALOR PARA DISPENSAÇÃO',
    ],
  ],
])('says on each copy of "%s" whose it is', (kind, fileCopy, captions) => {
  expect(print({ kind }, fileCopy).captions).toEqual(captions);
});

it('marks what the law asks for and nobody knows', () => {
  // The breed is asked for in each kind, the age only for an antimicrobial and the tax number only
  // for a controlled drug. Elsewhere a blank one is a dash.
  const [simple, antimicrobial, controlled] = ['simples', 'antimicrobiano', 'controlado'].map((kind) => {
    const { factOf } = print({ kind, animalWeightKg: 452.5 });
    return ['Idade', 'CPF / CNPJ', 'Peso', 'Raça'].map(factOf);
  });
  expect(simple).toEqual(['—', '—', '452,5 kg', MISSING]);
  expect(antimicrobial).toEqual([MISSING, '—', '452,5 kg', MISSING]);
  expect(controlled).toEqual(['—', MISSING, '452,5 kg', MISSING]);
  // A weight of zero stands for one that nobody took.
  expect(print({ animalWeightKg: 0 }).factOf('Peso')).toBe(MISSING);
});

it('dates a prescription by the day in Brazil, and prints what was typed as it was typed', () => {
  // 01:30 in UTC is 22:30 of the day before in São Paulo, so the sheet must say 31 March.
  const { document } = print({
    issuedAt: '2026-04-01T01:30:00.000Z',
    items: [{ drugName: 'Soro <5% & "NaCl"' }],
  });
  expect(document).toContain('<strong>Emitida em:</strong> 31/03/2026');
  expect(document).toContain('Soro &lt;5% &amp; &quot;NaCl&quot;');
});

it('tells the owner how the product that was chosen is stored', () => {
  // The storage text has to pass from the product to the prescribed item, and from there to the
  // sheet.
  const antibiotic = aProduct({ name: 'Ceftiofur', storageConditions: 'Conservar de 2 °C a 8 °C' });
  const chosen = findNamedDrug([antibiotic], 'Ceftiofur', 'Equino');
  const medicine = renameDrug(createEmptyPrescriptionItem(), 'Ceftiofur', chosen);
  expect(print({ items: [medicine] }).document).toContain('Conservar de 2 °C a 8 °C');
});

it('names each sheet, whatever the animal is called', () => {
  const { document } = print({ prescriptionNumber: 'REC-2026-00012', animalName: 'Raio </style> "II"' });
  const [, styles = ''] = document.split(/<\/?style>/);
  // A raw closing tag in the name would end the stylesheet early. Each special character becomes a
  // CSS escape that ends in a space, so two spaces in a row are the escape's and the name's own.
  expect(styles).toContain('Raio \\3c \\2f style\\3e  \\22 II\\22  ');
  expect(styles.match(/counter\(page\)/g)).toHaveLength(1);
});
