/*
 * Pins down the prescription rules, the number parsers and the expiry date, mostly through tables
 * of cases. Prescriptions are built by aPrescription, which starts from a complete one and lets a
 * case override single fields, so a finding can be traced to what the case changed. Expected
 * values are written out, not computed, and several cases sit right on a limit.
 */
import { describe, expect, it } from 'vitest';
import {
  computePrescriptionExpiry,
  normalizePrescription,
  type Prescription,
  type PrescriptionItem,
} from '@/encounters/domain/model/prescription.ts';
import { computeDoseVolumeMl, parseConcentrationMgPerMl, parseDoseValue } from './prescription-numbers.ts';
import {
  checkControlledDuration,
  checkDoseAgainstRange,
  validatePrescription,
} from './prescription-rules.ts';

/**
 * Fills all the required fields, so that a case can blank one and expect exactly one finding.
 */
const FLUNIXIN: Partial<PrescriptionItem> = {
  drugName: 'Flunixina',
  concentration: '50 mg/mL',
  pharmaceuticalForm: 'solução injetável',
  totalQuantity: '1 frasco de 50 mL',
  dose: '1,1 mg/kg',
  amountPerAdministration: '10 mL',
  frequency: 'a cada 24 horas',
  duration: '5 dias',
};

/**
 * Values are unknown so that cases can pass incomplete or invalid data through
 * normalizePrescription. Kind, document and age are left out on purpose: the controlled and
 * antimicrobial cases rely on their absence.
 */
function aPrescription(fields: Partial<Record<keyof Prescription, unknown>> = {}): Prescription {
  return normalizePrescription({
    veterinarianName: 'Ana Prado',
    veterinarianCrmv: 'CRMV-SP 1234',
    animalName: 'Lua',
    animalSpecies: 'Equino',
    animalBreed: 'Mangalarga',
    animalCoat: 'Tordilha',
    animalWeightKg: 450,
    clientName: 'Haras Sol',
    clientAddress: 'Estrada do Sol, 1',
    items: [FLUNIXIN],
    ...fields,
  });
}

describe('validatePrescription', () => {
  // The last column lists severity and field in the order of the rules, so moving a rule can break
  // a case. The wording of messages is not compared.
  it.each<[string, Partial<Record<keyof Prescription, unknown>>, string[]]>([
    ['complete', {}, []],
    ['simple, without document and age', { clientDocument: '', animalAge: '' }, []],
    ['a kitten of half a kilo', { animalWeightKg: 0.5 }, []],
    ['without a weight', { animalWeightKg: 0 }, ['impeditivo animalWeightKg']],
    ['controlled, without document', { kind: 'controlado' }, ['aviso clientDocument']],
    ['antimicrobial, without age', { kind: 'antimicrobiano' }, ['aviso animalAge']],
    ['with half a registration', { veterinarianCrmv: '1234' }, ['aviso veterinarianCrmv']],
    ['without medicines', { items: [], animalCoat: ' ' }, ['impeditivo animalCoat', 'impeditivo items']],
    [
      'a medicine without dose',
      { items: [FLUNIXIN, { ...FLUNIXIN, dose: '' }] },
      ['impeditivo items[1].dose'],
    ],
  ])('%s', (_case, fields, findings) => {
    const found = validatePrescription(aPrescription(fields));
    expect(found.map(({ severity, field }) => `${severity} ${field}`)).toEqual(findings);
  });

  it('names every field that an empty medicine lacks, counting from one', () => {
    const findings = validatePrescription(aPrescription({ items: [{}] }));
    // Eight is the length of PRESCRIPTION_REQUIRED_ITEM_FIELDS and index 4 is the dose there;
    // adding or moving a required field changes these lines.
    expect(findings).toHaveLength(8);
    expect(findings[4]?.message).toBe('Medicamento 1: informe dose.');
  });
});

it('warns of controlled drugs for more than 30 days, where the text says how long', () => {
  // The first two come to exactly 30 days and the third has no length; the others come to 31, 35
  // and 60.
  const durations = ['30 dias', '1 mês', 'uso contínuo', '31 dias', '5 semanas', '2 meses'];
  const items = durations.map((duration) => ({ ...FLUNIXIN, duration }));
  const warnings = checkControlledDuration(aPrescription({ kind: 'controlado', items }));
  expect(warnings.map((warning) => warning.field)).toEqual(
    [3, 4, 5].map((index) => `items[${index}].duration`),
  );
  expect(warnings[1]?.message).toContain('(informado: 35 dias)');
  // The same durations bring no warning when the kind is not "controlado".
  expect(checkControlledDuration(aPrescription({ items }))).toEqual([]);
});

it.each([
  [
    '2,5 mg/kg',
    1,
    2,
    'Dose ACIMA da faixa cadastrada (1 a 2 mg/kg): você informou 2,5 mg/kg. Confira a vírgula.',
  ],
  ['0,5 mg/kg', 1, null, 'Dose abaixo da faixa cadastrada (1 mg/kg): você informou 0,5 mg/kg.'],
  ['2 mg/kg', 1, 2, undefined],
  ['2500 mcg/kg', 1, 2, undefined],
  ['22.000 UI/kg', 22_000, 44_000, undefined],
  [
    '220.000 UI/kg',
    22_000,
    44_000,
    'Dose ACIMA da faixa cadastrada (22000 a 44000 UI/kg): você informou 220000 UI/kg. Confira a vírgula.',
  ],
])('a dose of %s in a range of %s to %s', (dose, min, max, message) => {
  // The unit belongs to the range, not to the dose: "2500 mcg/kg" is checked against mg/kg, and
  // its undefined means "not comparable" and not "within range".
  const unit = dose.includes('UI') ? 'UI/kg' : 'mg/kg';
  expect(checkDoseAgainstRange(dose, min, max, unit)?.message).toBe(message);
});

it('reads doses and concentrations out of free text', () => {
  expect(parseDoseValue('dar 2.2 MG / KG', 'mg/kg')).toBe(2.2);
  expect(parseDoseValue('0 mg/kg', 'mg/kg')).toBeUndefined();
  expect(parseConcentrationMgPerMl('10%')).toBe(100);
  // 1.1 × 10 has a floating-point tail, so exact equality with 11 holds only because the product
  // is rounded.
  expect(parseConcentrationMgPerMl('1,1%')).toBe(11);
  // A percentage counts only when it is the whole text.
  expect(parseConcentrationMgPerMl('solução a 10%')).toBeUndefined();
});

// The first row is 1.1 × 450 ÷ 50 = 9.9. Below 1 mL two decimals are kept, hence 0.12; 0.001 × 1 ÷
// 50 rounds to zero and gives no suggestion. "1,250" could be 1.25 or 1250 and is refused, while
// the leading zero makes "0,125" clear.
it.each([
  ['1,1 mg/kg', '50 mg/mL', 450, '9,9 mL'],
  ['0,2 mg/kg', '50 mg/mL', 30, '0,12 mL'],
  ['10 mg/kg', '10%', 100, '10 mL'],
  ['0,001 mg/kg', '50 mg/mL', 1, undefined],
  ['1,1 mg/kg', '50 mg/mL', undefined, undefined],
  ['10 mg/kg', '1.000 mg/mL', 450, undefined],
  ['1,250 mg/kg', '50 mg/mL', 450, undefined],
  ['10 mg/kg', '1.500,5 mg/mL', 450, undefined],
  ['0,125 mg/kg', '0.250 mg/mL', 10, '5 mL'],
  ['5 mg/kg', '40 mg/mL + 200 mg/mL', 480, undefined],
  ['5 mg/kg', '40 mg/mL e 200 mg/mL', 480, undefined],
  ['5 mg/kg', '200/40 mg/mL', 480, undefined],
  ['24 mg/kg', '400 mg/80 mg/mL', 420, undefined],
  ['20 mg/kg/dia', '50 mg/mL', 500, undefined],
  ['1,1 a 2,2 mg/kg', '50 mg/mL', 500, undefined],
  ['1/2 mg/kg', '50 mg/mL', 500, undefined],
  ['1,1/2,2 mg/kg', '50 mg/mL', 500, undefined],
  ['20 mg/kg/dose', '50 mg/mL', 500, '200 mL'],
])('%s of %s for %s kg is %s', (dose, concentration, weightKg, label) => {
  expect(computeDoseVolumeMl(dose, concentration, weightKg)?.label).toBe(label);
});

it('ends a prescription after whole days, and a simple one never', () => {
  // Ten days on, across the end of a 28-day February, with the time of day kept.
  expect(computePrescriptionExpiry('antimicrobiano', '2026-02-25T13:00:00.000Z')).toBe(
    '2026-03-07T13:00:00.000Z',
  );
  expect(computePrescriptionExpiry('simples', '2026-02-25T13:00:00.000Z')).toBeUndefined();
  // The issue date is checked even for a kind that has no expiry.
  expect(() => computePrescriptionExpiry('simples', '')).toThrow('issuedAt inválido');
  // An unknown kind falls back to "simples", and the expiry date passed in is dropped with its
  // key.
  const ofUnknownKind = aPrescription({ kind: 'magistral', expiresAt: '2026-03-07' });
  expect(ofUnknownKind.kind).toBe('simples');
  expect(ofUnknownKind).not.toHaveProperty('expiresAt');
});
