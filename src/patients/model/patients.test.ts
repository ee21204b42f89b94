/*
 * Pins down how stored or typed patient data is brought into shape: clients, animals, photos and
 * the clinic's own catalogs. Each case feeds raw, partly broken records to the normalizers and
 * compares what comes out, so no screen, storage or network takes part. The cases share nothing
 * but the `photo` fixture, which is spread into fresh objects and not changed.
 */
import { describe, expect, it } from 'vitest';
import { createEmptyAnimal, normalizeAnimal } from './animal.ts';
import { normalizeAnimalCatalogs } from './animal-catalogs.ts';
import { toAnimalPhotoEntity, toAnimalPhotoMeta, toAnimalPhotoRow } from './animal-photo.ts';
import { clientDuplicateKey, normalizeClient, sortClientsForSelection } from './client.ts';

describe('clients', () => {
  it('takes two entries of one client for the same, whatever accents, case and blanks were typed', () => {
    const typed = normalizeClient({ name: ' JOSÉ da Silva', city: 'São Paulo', document: '52998224725' });
    const again = normalizeClient({ name: 'Jose da Silva ', city: 'sao paulo', document: '52998224725' });
    // The dots and dash are put in after normalizing, so the key meets them as they stand: the
    // same digits written in two ways give two keys.
    const punctuated = { ...typed, document: '529.982.247-25' };
    expect(clientDuplicateKey(typed)).toBe(clientDuplicateKey(again));
    expect(clientDuplicateKey(typed)).not.toBe(clientDuplicateKey(punctuated));
  });

  it('offers pickers only clients that can be named and saved', () => {
    // Only two of the five survive: c2 is named by its trade name and sorts before Zeca, while a
    // blank name, a numeric id and a blank id each rule a client out.
    const clients = [
      { id: 'c1', name: 'Zeca' },
      { id: 'c2', name: '', tradeName: 'Haras Éden' },
      { id: 'c3', name: '  ' },
      { id: 42, name: 'Número' },
      { id: ' ', name: 'Sem identificação' },
    ].map(normalizeClient);
    expect(sortClientsForSelection(clients).map((client) => client.id)).toEqual(['c2', 'c1']);
  });
});

describe('records that come incomplete', () => {
  it('can be shown, and keep what only a newer version knows', () => {
    const deletion = {
      id: 'a1',
      deletedAt: '2026-03-05T12:00:00.000Z',
      updatedAt: '2026-03-05T12:00:00.000Z',
    };
    // The null `ownerShares` has to give way to the empty animal's value, the unknown `brand` has
    // to survive, and a missing `createdAt` must come out as an empty text.
    expect(normalizeAnimal({ ...deletion, ownerShares: null, brand: 'R7' })).toEqual({
      ...createEmptyAnimal(),
      ...deletion,
      brand: 'R7',
      createdAt: '',
    });
    expect(
      normalizeClient({ id: 'c1', tradeName: 'Haras Éden', phone: 11987654321, futuro: 1 }),
    ).toMatchObject({
      name: 'Haras Éden',
      phone: '11987654321',
      notes: '',
      status: 'ativo',
      futuro: 1,
    });
  });
});

describe('animal photo', () => {
  const photo = {
    fileName: 'lua.jpg',
    mimeType: 'image/jpeg',
    size: 10,
    updatedAt: '2026-03-05T12:00:00.000Z',
  };

  it('counts as uploaded when only the server key says so, and never by a blank key', () => {
    // The status, the blank content and the unknown `album` must all be gone from the row; the
    // entity then gets its status from `k1` alone.
    const stored = { ...photo, storageKey: 'k1', uploadStatus: 'sent', content: '  ', album: 'x' };
    expect(toAnimalPhotoRow(stored)).toEqual({ ...photo, storageKey: 'k1' });
    expect(toAnimalPhotoEntity(stored)).toEqual({ ...photo, storageKey: 'k1', uploadStatus: 'uploaded' });
    expect(toAnimalPhotoEntity({ ...photo, storageKey: ' ' })).toEqual(photo);
  });

  it('travels without the picture', () => {
    expect(toAnimalPhotoMeta({ ...photo, content: 'aGk=', uploadStatus: 'pending' })).toEqual({
      ...photo,
      uploadStatus: 'pending',
    });
  });
});

describe('animal catalogs', () => {
  it('cleans the lists that the clinic edits and fills in those it never had', () => {
    const catalogs = normalizeAnimalCatalogs({
      breeds: [' Crioulo', 'crioulo', '', 'Árabe', 'Bretão'],
      coats: 'Baia',
      locations: [],
      vitalOptions: { pulso: ['Forte'] },
    });
    expect(catalogs.breeds).toEqual(['Árabe', 'Bretão', 'Crioulo']);
    // A text in place of a list counts as no list, so the 18 default coats step in, whereas the
    // empty `locations` below is a valid choice and stays empty.
    expect(catalogs.coats).toHaveLength(18);
    expect(catalogs.locations).toEqual([]);
    expect(catalogs.vitalOptions).toMatchObject({
      pulso: ['Forte'],
      motility: ['Aumentada', 'Ausente', 'Normal', 'Reduzida'],
    });
  });
});
