/*
 * Follows one visit into its form and back: `opened` is the form as first shown, `type` lays
 * changes over it, and `layFormOver` puts both over a stored visit. Around that it checks the
 * merging with what others stored meanwhile, the reading of measurements as people write them, and
 * the limits beyond which a sign is refused.
 */
import { anAnimal, anEncounter } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import { readAttachment } from '@/encounters/domain/model/attachment.ts';
import { normalizeVitalSignsEntry } from '@/encounters/domain/model/vital-signs.ts';
import {
  changeFile,
  type EncounterForm,
  encounterToForm,
  findMistypedSign,
  findMistypedWeight,
  layFormOver,
  loadUntouched,
  readMeasurement,
  vitalSignField,
  withWeightOfVisit,
} from './encounter-form.ts';

const xray = readAttachment({
  id: 'xray',
  description: 'Casco',
  contentHash: 'sha256:1',
  content: 'JVBERi0=',
});
const visit = anEncounter({
  encounterDate: '2026-03-10T23:30:00.000Z',
  animalIds: ['a'],
  animalNames: ['Estrela'],
  vitalSigns: { a: normalizeVitalSignsEntry({ temperature: 37.5 }) },
  kmRidden: 12.125,
  attachments: [xray],
});
const opened = encounterToForm(visit);
const type = (changes: Partial<EncounterForm>) => ({ opened, typed: Object.assign({}, opened, changes) });

describe('a visit and its form', () => {
  it('are the same until something is typed', () => {
    // An untouched date is taken from the stored visit: 23:30Z is shown as 20:30, without zone or
    // seconds, and writing that back would change it.
    expect(layFormOver(visit, type({}))).toEqual({ editedFrom: visit, encounter: visit });
    expect(opened).toMatchObject({ kmRidden: '12,125', encounterDate: '2026-03-10T20:30' });
  });

  it('keep the upload of a file whose description is changed meanwhile', () => {
    const uploaded = { ...xray, uploadStatus: 'uploaded' as const, storageKey: 'key' };
    // The form holds files without their inline content, so the changed one is built the same way.
    // Only the description then differs from `opened`; upload status and key come from the stored
    // file.
    const { content: _inline, ...file } = xray;
    const described = type(changeFile('xray', { ...file, description: 'Casco esquerdo' }));
    const { encounter } = layFormOver({ ...visit, attachments: [uploaded] }, described);
    expect(encounter.attachments).toEqual([{ ...uploaded, description: 'Casco esquerdo' }]);
    const removed = layFormOver(visit, type(changeFile('xray', null)));
    expect(removed.encounter.attachments).toEqual([]);
  });

  it('show what others store, except where somebody types', () => {
    const theirs = {
      ...visit,
      clinicalRecord: { ...visit.clinicalRecord, diagnosis: 'Cólica' },
      attachments: [],
    };
    const changes: Partial<EncounterForm> = { 'vitalSigns.a.temperature': '38' };
    // The xray is gone from their visit but still in the form, so it is loaded as null. The
    // temperature is left out because `changes` names it.
    const loaded = loadUntouched(theirs, { form: type(changes).typed, changes });
    expect(loaded).toMatchObject({ 'clinicalRecord.diagnosis': 'Cólica', 'attachments.xray': null });
    expect(loaded).not.toHaveProperty(['vitalSigns.a.temperature']);
  });
});

// The weight's limit depends on the species: 4655 kg is refused for a horse, whose limit is 2000,
// and passes for an elephant. An empty field is no mistake, but "febre" is, having no number.
it.each([
  ['temperature', '38,2', 'Equino', undefined],
  ['temperature', '382', 'Equino', 'informe um valor de 0 a 50.'],
  ['temperature', 'febre', 'Equino', 'informe só o número.'],
  ['currentWeightKg', '1.050', 'Equino', undefined],
  ['currentWeightKg', '4655', 'Equino', 'informe um valor de 0 a 2000.'],
  ['currentWeightKg', '4655', 'Elefante', undefined],
  ['weightVariation', '-12', 'Equino', undefined],
  ['tpc', '', 'Equino', undefined],
] as const)('says what is wrong with a %s of "%s" (%s)', (sign, typed, species, mistake) => {
  expect(findMistypedSign(sign, typed, species)).toBe(mistake);
});

it('names the animal whose weight no dose may go by', () => {
  const animals = [
    anAnimal({ id: 'a', name: 'Estrela', species: 'Equino' }),
    anAnimal({ id: 'b', name: 'Bento', species: 'Cachorro' }),
  ];
  const weigh = (bento: string) =>
    type({ 'vitalSigns.a.currentWeightKg': '412', 'vitalSigns.b.currentWeightKg': bento }).typed;
  expect(findMistypedWeight(weigh('235'), animals)).toBe('Peso de Bento: informe um valor de 0 a 150.');
  expect(findMistypedWeight(weigh('23,5'), animals)).toBeUndefined();
  expect(findMistypedWeight(opened, animals)).toBeUndefined();
});

it('reads a temperature as people write it', () => {
  expect(['38º5', '38,5 °C', '38º'].map((typed) => readMeasurement('temperature', typed))).toEqual([
    38.5, 38.5, 38,
  ]);
});

it('doses by the weight of the visit, and where nobody weighed the animal by the registered one', () => {
  const foal = anAnimal({ id: 'a', weightKg: 50 });
  expect(withWeightOfVisit(foal, opened).weightKg).toBe(50);
  const { typed } = type({ 'vitalSigns.a.currentWeightKg': '180,5' });
  expect(withWeightOfVisit(foal, typed).weightKg).toBe(180.5);
});

// The first number counts, with its unit: "4 kg, ontem 3.900 g" is 4, and 92 g is 0.092 kg. "4O0"
// holds a letter O and becomes null rather than 4. The dot ending "38,5." has no digit after it
// and stays out of the number.
it.each([
  ['currentWeightKg', '1.050', 1050],
  ['currentWeightKg', '1 050 kg', 1050],
  ['currentWeightKg', '455 kg', 455],
  ['currentWeightKg', '92 g', 0.092],
  ['currentWeightKg', '4 kg, ontem 3.900 g', 4],
  ['currentWeightKg', '4O0', null],
  ['currentWeightKg', '', null],
  ['weightVariation', '-12,5', -12.5],
  ['bodyScore', '5/9', 5],
  ['fc', '40 a 44', 40],
  ['temperature', '38,5.', 38.5],
  ['temperature', 'febre', null],
] as const)('saves the %s typed as %j as %j', (sign, typed, stored) => {
  const edited = { opened, typed: Object.assign({}, opened, { [vitalSignField('a', sign)]: typed }) };
  const { encounter } = layFormOver(visit, edited);
  expect(encounter.vitalSigns['a']?.[sign]).toBe(stored);
});
