/*
 * Checks the rules that decide money and numbering for service invoices: the taxes worked out from
 * the settings, the settings read back from the form, and whether another note of the same charge
 * already stands.
 */
import { expect, it } from 'vitest';
import { createFiscalConfig } from './fiscal-config.ts';
import { fiscalConfigFromForm, fiscalConfigToForm } from './fiscal-config-form.ts';
import { normalizeNotaFiscal } from './fiscal-readers.ts';
import { calculateNfseTaxes } from './nfse-taxes.ts';
import { findStandingNote } from './nota-fiscal-rules.ts';

const rates = createFiscalConfig('');
const allWithheld = {
  ...rates,
  retencaoIss: true,
  retencaoIr: true,
  retencaoCsll: true,
  retencaoCofins: true,
  retencaoPis: true,
  retencaoInss: true,
};

// The expected values follow the order of the list in the test body. For 1000 with everything
// withheld, 20 + 15 + 10 + 30 + 6.5 + 110 makes 191.5, which leaves 808.5 net. Without
// withholding, ISS is still worked out, but the net stays the full amount.
it.each([
  [1000, allWithheld, [20, 20, 15, 10, 30, 6.5, 110, 808.5]],
  [150, rates, [3, 0, 0, 0, 0, 0, 0, 150]],
  [333.33, allWithheld, [6.67, 6.67, 5, 3.33, 10, 2.17, 36.67, 269.49]],
  // 1.035 in binary lies just below: the municipal systems say 1.03.
  [51.75, rates, [1.03, 0, 0, 0, 0, 0, 0, 51.75]],
])('taxes services of %s as the municipal systems do', (baseAmount, config, expected) => {
  const taxes = calculateNfseTaxes({ ...config, baseAmount });
  expect([
    taxes.valorIss,
    taxes.valorIssRetido,
    taxes.valorIr,
    taxes.valorCsll,
    taxes.valorCofins,
    taxes.valorPis,
    taxes.valorInss,
    taxes.valorLiquido,
  ]).toEqual(expected);
});

// The form still shows 7 while the stored settings have moved on to 9, so 9 has to win. The series
// nfeSerie isn't in the form and must come through from the stored settings.
it('reads the settings as typed, and never goes back to a number that a draft has used', () => {
  const form = fiscalConfigToForm({ ...rates, nfseNextNumber: 7 });
  const typed = { ...form, nfseSerie: ' ', aliquotaIss: '5%', aliquotaIr: '-2', aliquotaPis: '1.234,5' };
  const saved = fiscalConfigFromForm(typed, { ...rates, nfseNextNumber: 9, nfeSerie: '2' }, '');
  expect(saved).toMatchObject({
    nfseSerie: '001',
    nfseNextNumber: 9,
    nfeSerie: '2',
    aliquotaIss: 5,
    aliquotaIr: 2,
    aliquotaPis: 0,
    aliquotaCofins: 3,
  });
  expect(fiscalConfigFromForm({ ...form, nfseNextNumber: 'x' }, null, '')).toMatchObject({
    nfseNextNumber: 1,
  });
});

it.each([
  ['draft', 'draft', false],
  ['draft', 'transmitted', true],
  ['pending_transmission', 'authorized', true],
  ['rejected', 'draft', true],
  ['rejected', 'cancelled', false],
] as const)('a %s note beside a %s one of its charge: a second invoice? %s', (status, other, isSecond) => {
  // Neither note names a charge, so both get the same default and count as belonging to one.
  const [note, beside] = [
    normalizeNotaFiscal({ id: 'a', status }),
    normalizeNotaFiscal({ id: 'b', status: other }),
  ];
  // The list holds the note itself too, which must not be reported as its own rival.
  expect(findStandingNote(note, [note, beside])).toBe(isSecond ? beside : undefined);
});
