/*
 * Pins down how values from old rows are read: booleans, numbers, photos and search text, and also
 * the animal codes, whose readers live with the animal model. Unclear input has to end in a
 * fallback or null, not in a guess.
 */
import { expect, it } from 'vitest';
import { normalizeAnimalStatus, normalizeSex } from '@/patients/model/animal.ts';
import {
  normalizeBoolean,
  normalizeClientSearch,
  normalizeNullableNumber,
  normalizePhotoRecord,
} from './old-rows.ts';

it('reads the yes and no of older data, and falls back where it says neither', () => {
  // The fallback is the opposite of the expected answer here and in the next check, so a pass
  // can't come from it.
  expect([' Sim', 'ATIVO', 2, '1'].map((value) => normalizeBoolean(value, false))).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(['não', 'inativo', 0].map((value) => normalizeBoolean(value, true))).toEqual([false, false, false]);
  expect(['', 'talvez', null].map((value) => normalizeBoolean(value, true))).toEqual([true, true, true]);
});

// "1.234,5" turns into "1.234.5", which is no number. Blank text needs its own check, as
// `Number('')` is 0.
it.each([
  ['12,5', 12.5],
  ['0', 0],
  [7, 7],
  ['', null],
  ['  ', null],
  [null, null],
  ['1.234,5', null],
  ['pesado', null],
])('reads the stored weight %j as %j', (stored, weight) => {
  expect(normalizeNullableNumber(stored)).toBe(weight);
});

it('keeps only the codes that an animal can have', () => {
  expect(['obito', 'morto', undefined].map(normalizeAnimalStatus)).toEqual(['obito', 'ativo', 'ativo']);
  expect(['femea_prenha', 'F', null].map(normalizeSex)).toEqual([
    'femea_prenha',
    'nao_informado',
    'nao_informado',
  ]);
});

it('finds a client by name, document and city without accents', () => {
  const search = normalizeClientSearch({
    name: ' José  Lima ',
    document: '529',
    city: 'São Paulo',
    stateCode: 'SP',
  });
  expect(search).toBe('jose lima 529 sao paulo sp');
});

it('keeps a photo only when it says where its picture lies', () => {
  // A single space is truthy, so it is `toAnimalPhotoEntity` that must discard blank content
  // before the check for a location.
  expect(normalizePhotoRecord({ fileName: 'lua.jpg', content: ' ' })).toBeNull();
  expect(normalizePhotoRecord('lua.jpg')).toBeNull();
  expect(normalizePhotoRecord({ storageKey: 'k1' })).toMatchObject({
    fileName: 'animal',
    mimeType: 'application/octet-stream',
    size: 0,
    uploadStatus: 'uploaded',
  });
});
