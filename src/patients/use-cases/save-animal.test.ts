/*
 * Saves animals through the use cases on a clinic opened anew for each test, then compares the
 * stored record, the queued change and the picture. The picture lies in a store apart from the
 * record, so the tests look at both to see that they agree after refusals and failures as well as
 * after a success.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aClient, anAnimal } from '@tests/support/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { getBlob, photoBlobKey } from '@/store/blob-store.ts';
import type { Animal } from '../model/animal.ts';
import type { AnimalPhoto } from '../model/animal-photo.ts';
import type { SaveAnimalInput } from './save-animal.ts';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
});

const clients = [aClient({ id: 'ana', name: 'Ana Souza' })];
const picture = (text: string) => new File([text], `${text}.png`, { type: 'image/png' });
/**
 * Reads the picture by its key instead of through the record, which may say something else.
 */
const pictureOf = async ({ id }: Animal) => (await getBlob(photoBlobKey('animals', id)))?.text();
const photo: AnimalPhoto = { fileName: 'a.jpg', mimeType: 'image/jpeg', size: 3, updatedAt: '2026-01-01' };

/**
 * Turns a refusal into an exception, so that a test can expect refusals and failed writes in the
 * same way. Without an id in `input`, a new animal is made.
 */
async function save(input: Partial<SaveAnimalInput>): Promise<Animal> {
  const known = { changes: {}, clients, userPermissions: EDITOR };
  const result = await clinic.animalsUseCases.saveAnimal.execute({ ...known, ...input });
  if (!result.success) throw new Error(result.message);
  return result.animal;
}

const register = () => save({ changes: { name: 'Estrela', clientId: 'ana', photo: picture('first') } });

it('stores a new animal with its picture, and queues it without', async () => {
  const animal = await register();
  expect(await clinic.stores.animals.list()).toEqual([animal]);
  expect(animal).toMatchObject({
    clientName: 'Ana Souza',
    photo: {
      fileName: 'first.png',
      size: 5,
      uploadStatus: 'pending',
      localBlobKey: `animals:${animal.id}:photo`,
    },
  });
  expect(await pictureOf(animal)).toBe('first');
  const [item] = await clinic.listQueued();
  // Nothing waits for this animal and the server knows no version of it, so its place is 0 + 1.
  expect(item).toMatchObject({ type: 'sync.animals.create', causalSequence: 1 });
  expect(item?.payload.record).toMatchObject({ photo: { fileName: 'first.png' } });
});

it('keeps the stored picture when the animal is not saved', async () => {
  const animal = await register();
  const edit = { id: animal.id, changes: { photo: picture('second') } };
  // The permission is checked before the picture is replaced, so nothing has to be put back here.
  await expect(save({ ...edit, userPermissions: [] })).rejects.toThrow(
    'Permissão insuficiente: animais.record.edit necessária.',
  );
  expect(await pictureOf(animal)).toBe('first');

  // Here the new picture already lies in the store when the write of the record fails; finding
  // 'first' again shows that it was taken back.
  vi.spyOn(clinic.stores.animals, 'upsert').mockRejectedValueOnce(new Error('Disco cheio'));
  await expect(save(edit)).rejects.toThrow('Disco cheio');
  expect(await pictureOf(animal)).toBe('first');

  // The mock fails only once, so the same edit now goes through.
  await save(edit);
  expect(await pictureOf(animal)).toBe('second');
});

it('keeps what became of the photo while the form was open', async () => {
  const { stores } = clinic;
  const opened = anAnimal({ id: 'a', clientId: 'ana', photo: { ...photo, uploadStatus: 'pending' } });
  const uploaded = { ...photo, storageKey: 'k', publicUrl: 'https://server/k', content: 'YWJj' };
  // The upload has ended since the form was opened, and the save below doesn't mention the photo
  // at all.
  await stores.animals.upsert({ ...opened, photo: { ...uploaded, uploadStatus: 'uploaded' } });
  // Without clients there is no name to look up, so the stored copy has to stay.
  const kept = await save({ id: 'a', clients: [] });
  expect(kept.clientName).toBe('Ana Souza');
  expect(kept.photo).toEqual({ ...uploaded, uploadStatus: 'uploaded' });
  const [item] = await clinic.listQueued();
  expect(item?.payload.record).toMatchObject({ photo: { storageKey: 'k' } });
  // The place of the photo on the server is sent, but not its content.
  expect(JSON.stringify(item)).not.toContain(uploaded.content);
  expect(await save({ id: 'a', changes: { photo: 'removed' } })).toMatchObject({ photo: null });
});

it('marks an animal as deceased and takes that back without undoing a later edit', async () => {
  const { stores, animalsUseCases } = clinic;
  await stores.animals.upsert(anAnimal({ id: 'a', status: 'inativo', photo }));
  const change = { animalId: 'a', userPermissions: EDITOR };
  // The former status is read from the store and handed back, since taking the mark back needs it.
  const marked = await animalsUseCases.changeAnimalStatus.execute({ ...change, status: 'obito' });
  if (!marked.success) throw new Error(marked.message);
  expect(marked).toMatchObject({ animal: { status: 'obito' }, previousStatus: 'inativo' });
  // Without it, the other devices would take the photo away.
  expect((await clinic.listQueued())[0]?.payload.record).toMatchObject({ photo: { fileName: 'a.jpg' } });

  // An edit between the two changes. Putting the whole earlier record back would lose these notes,
  // so taking back is just another change of status.
  await stores.animals.upsert({ ...marked.animal, notes: 'Enterrado no haras' });
  await animalsUseCases.changeAnimalStatus.execute({ ...change, status: marked.previousStatus });
  expect(await stores.animals.getById('a')).toMatchObject({ status: 'inativo', notes: 'Enterrado no haras' });
});
