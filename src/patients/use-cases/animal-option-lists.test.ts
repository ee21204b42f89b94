/*
 * Checks that adding, renaming and removing options works on the stored lists and not on an older
 * copy, and that names count as equal whatever their case and accents. The read and write
 * functions share one variable, which the test also changes itself between calls.
 */
import { anAnimal } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { defaultAnimalCatalogs } from '../model/animal-catalogs.ts';
import { AnimalOptionLists } from './animal-option-lists.ts';

it('changes one list and leaves what other screens changed meanwhile', async () => {
  let stored = { ...defaultAnimalCatalogs(), breeds: ['Crioulo'], coats: ['Baia'] };
  const lists = new AnimalOptionLists({
    read: async () => stored,
    write: async (catalogs) => {
      stored = catalogs;
    },
  });
  const animals = [anAnimal({ breed: 'Campolina', coat: 'Baía' })];

  expect(await lists.addCatalogOption('breeds', ' Árabe ', animals)).toMatchObject({
    feedback: 'Raça cadastrada.',
  });
  // Stands for another screen's write: the last line still finds it after a rename.
  stored = { ...stored, locations: ['haras'] };
  // Refused though only an animal carries Campolina, since options in use count as known.
  expect(await lists.addCatalogOption('breeds', 'campolina', animals)).toMatchObject({
    message: 'Raça já cadastrada.',
  });
  expect(await lists.updateCatalogOption('breeds', { from: 'Crioulo', to: 'Arabe' }, animals)).toMatchObject({
    message: 'Raça já cadastrada.',
  });
  await lists.updateCatalogOption('breeds', { from: 'crioulo', to: 'CRIOULO' }, animals);
  expect(await lists.removeCatalogOption('coats', 'baia', animals)).toMatchObject({
    message: 'Não é possível excluir a pelagem porque há animais vinculados.',
  });
  expect(stored).toMatchObject({ breeds: ['Árabe', 'CRIOULO'], coats: ['Baia'], locations: ['haras'] });
});
