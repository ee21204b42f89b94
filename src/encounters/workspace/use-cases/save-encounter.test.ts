/*
 * Tests saving and discarding a visit through the container's use cases against a test clinic's
 * stores, and reads those stores back to see what was written. Before each test the clinic is
 * opened again with one numberless draft and its one animal. A test then puts lines, animals or
 * users straight into the stores and saves with `save`, which lays typed fields over the visit as
 * it was opened. `clinic` and `vaccinatedBy` are shared between the tests, but only `clinic` is
 * set anew each time. Vaccination records have ids made of visit, line and animal, such as
 * `vaccine_encounter_visit_line_a`.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import { anAnimal, anEncounter, anEncounterItem, aProduct, aUserWho } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { createUser } from '@/identity/model/new-user.ts';
import { PASSWORD_HASH_ALGORITHM } from '@/identity/model/password-fields.ts';
import { addDays, localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { getBlob, putBlob } from '@/store/blob-store.ts';
import { type EncounterForm, encounterToForm } from '../model/encounter-form.ts';

const { saveEncounter, discardDraft } = clinicContainer.encounterWorkspace;
/**
 * The empty number makes the first save reserve one; a visit that already has a number keeps it.
 */
const draft = anEncounter({ id: 'visit', encounterNumber: '', animalIds: ['a'], animalNames: ['Estrela'] });
const actor = { id: 'user_vet', login: 'vet' };
const booster = '2027-03-10';

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.encounters.upsert(draft);
  await clinic.animals.upsert(anAnimal({ id: 'a', name: 'Estrela' }));
});

const ana = { ...aUserWho(), fullName: 'Ana Prado', crmv: 'CRMV-MG 4321' };
/**
 * Read by `save` at each call. `beforeEach` doesn't reset it, so a test that assigns somebody else
 * has to put `ana` back before it ends.
 */
let vaccinatedBy = ana;

/**
 * Opens the form on what the store holds now, or on `seen`, to act as a device that opened the
 * visit before others changed it. `typed` is a fresh copy of `opened` with the given fields
 * replaced, so a field counts as edited only where the two differ.
 */
async function save(typed: Partial<EncounterForm> = {}, boosters?: Record<string, string>, seen?: Encounter) {
  const opened = encounterToForm(seen ?? (await clinic.encounters.getById('visit')) ?? draft);
  return saveEncounter.execute({
    encounterId: 'visit',
    edited: { opened, typed: Object.assign({}, opened, typed) },
    boosters,
    kmRate: 2,
    actor,
    vaccinatedBy,
    userPermissions: [],
    actorRoleCodes: [],
    hasFreshReauth: false,
  });
}

/**
 * Writes the vaccine and its line past the item use cases. The line names no animal, so it
 * vaccinates all those of the visit.
 */
async function inject() {
  const product = aProduct({ id: 'vaccine', name: 'Influenza', formaFarmaceutica: 'vacina' });
  const line = anEncounterItem({
    id: 'line',
    encounterId: 'visit',
    animalId: null,
    type: 'product',
    catalogItemId: 'vaccine',
  });
  await clinic.products.upsert(product);
  await clinic.encounterItems.upsert(line);
  return { product, line };
}

/**
 * Cuts the next date to its day, so that it compares with `booster` whether or not a time is
 * stored with it.
 */
const listVaccinations = async () =>
  (await clinic.vaccineRecords.listByEncounter('visit')).map(({ id, nextBoosterAt }) => [
    id,
    nextBoosterAt?.slice(0, 10),
  ]);

it('numbers a visit with its first save, and leaves a plain draft when that fails', async () => {
  // A save first reads the lines in `readSurroundings`: inside the transaction, but before a
  // number is reserved. The error therefore has to leave the draft as it was, and number 00001 to
  // the second save.
  const failure = vi.spyOn(clinic.encounterItems, 'listByEncounter').mockRejectedValueOnce(new Error('disk'));
  await expect(save({ 'clinicalRecord.anamnesis': 'Desde ontem' })).rejects.toThrow('disk');
  failure.mockRestore();
  expect(await clinic.encounters.getById('visit')).toEqual(draft);
  expect(await save({ 'clinicalRecord.anamnesis': 'Desde ontem' })).toMatchObject({
    encounter: { encounterNumber: 'ATD-2026-00001' },
  });
});

it('keeps the price at which kilometres were entered, until they are entered anew', async () => {
  const rateOf = async (kmRidden: string) => {
    await save({ kmRidden });
    return (await clinic.encounters.getById('visit'))?.kmRateApplied;
  };
  // Entered at 250, while `save` offers 2 as the clinic's present rate. Going from 12 to 15 km
  // keeps the 250, because a rate that isn't zero wins over the clinic's.
  await clinic.encounters.upsert({ ...draft, kmRidden: 12, kmRateApplied: 250 });
  expect(await rateOf('15')).toBe(250);
  // Zero kilometres store a rate of 0, so the next 15 km find none of their own and take 2.
  await rateOf('0');
  expect(await rateOf('15')).toBe(2);
});

it('asks again for the year of a visit that would be in no report until then, but only whoever enters it', async () => {
  // The year is checked only where the date differs from the stored one. Here it was typed, 350
  // days ahead, and the refusal comes back as a result rather than as an exception.
  expect(await save({ encounterDate: `${addDays(todayLocalDate(), 350)}T08:00` })).toMatchObject({
    success: false,
  });
  // This far date is in the store already, so a save that only touches the notes isn't asked about
  // it.
  await clinic.encounters.upsert({ ...draft, encounterDate: '2072-03-10T11:00:00.000Z' });
  expect(await save({ 'clinicalRecord.anamnesis': 'Desde ontem' })).toMatchObject({ success: true });
});

it('keeps a vaccination although its vaccine is no longer sold, until its line is removed', async () => {
  const { product, line } = await inject();
  const given = ['vaccine_encounter_visit_line_a', booster];
  await save({}, { vaccine_encounter_visit_line_a: booster });
  expect(await listVaccinations()).toEqual([given]);
  // From here on the product is inactive and deleted. The next save also passes no boosters, so
  // the date has to come from the existing vaccination.
  await clinic.products.upsert({ ...product, status: 'INATIVO', deletedAt: '2026-03-10' });
  await save({ 'clinicalRecord.diagnosis': 'Saudável' });
  expect(await listVaccinations()).toEqual([given]);
  // No save follows: deleting the line through its use case must by itself take the vaccination
  // away.
  await clinic.encountersUseCases.mutateEncounterItem.deleteItem({
    item: line,
    actor,
    userPermissions: ['atendimentos.item.delete'],
  });
  expect(await listVaccinations()).toEqual([]);
});

it('asks for the next dates in the order of the lines', async () => {
  const { line } = await inject();
  // The ids are chosen against the expected order: sorted by id, `a-last` would come first, and in
  // the order of writing, `line` would. Only `createdAt` gives the result below.
  await clinic.encounterItems.upsert({ ...line, id: 'entered-first', createdAt: '2026-03-10T10:59:00.000Z' });
  await clinic.encounterItems.upsert({ ...line, id: 'a-last', createdAt: '2099-03-10T11:00:00.000Z' });
  const unchanged = { opened: encounterToForm(draft), typed: encounterToForm(draft) };
  const asked = await saveEncounter.listVaccinations({ encounterId: 'visit', edited: unchanged });
  expect(asked.map(({ item }) => item.id)).toEqual(['entered-first', 'line', 'a-last']);
});

it('vaccinates no animal again whose vaccination was taken out of its history', async () => {
  await inject();
  const id = 'vaccine_encounter_visit_line_a';
  await save({}, { [id]: booster });
  await clinicContainer.vacinasUseCases.removeVaccineRecord.execute(id);
  const unchanged = { opened: encounterToForm(draft), typed: encounterToForm(draft) };
  // `listGiven` leaves out a record that was deleted by itself, as opposed to one that went with
  // its visit. Otherwise the save below would write it again under the same id.
  expect(await saveEncounter.listVaccinations({ encounterId: 'visit', edited: unchanged })).toEqual([]);
  await save({ 'clinicalRecord.diagnosis': 'Saudável' });
  expect(await listVaccinations()).toEqual([]);
});

it('moves a vaccination with its visit, unless somebody corrected its day by hand', async () => {
  await inject();
  const id = 'vaccine_encounter_visit_line_a';
  const appliedOn = async () => (await clinic.vaccineRecords.getById(id))?.appliedAt.slice(0, 10);
  // West of Greenwich, 23:30 is already the next day in UTC; the record must still show the day
  // that was typed.
  await save({ encounterDate: '2026-03-10T23:30' }, { [id]: booster });
  expect(await appliedOn()).toBe('2026-03-10');
  // A copy that still has the 10th, used below as the form of a device that missed the move to the
  // 9th.
  const seenElsewhere = await clinic.encounters.getById('visit');
  await save({ encounterDate: '2026-03-09T08:00' });
  expect(await appliedOn()).toBe('2026-03-09');
  // Opened and typed form agree on the 10th, so the date counts as untouched and the stored 9th
  // stands, for the visit as for its vaccination.
  await save({ 'clinicalRecord.diagnosis': 'Saudável' }, undefined, seenElsewhere);
  expect(await appliedOn()).toBe('2026-03-09');
  // The 1st is not the visit's day, which marks it as corrected by hand; moving the visit to the
  // 8th must then leave it alone.
  await clinic.vaccineRecords.upsert({
    ...((await clinic.vaccineRecords.getById(id)) ?? expect.fail()),
    appliedAt: '2026-03-01T15:00:00.000Z',
  });
  await save({ encounterDate: '2026-03-08T08:00' });
  expect(await appliedOn()).toBe('2026-03-01');
});

it('corrects dose and lots with the quantity they came of, unless somebody typed others', async () => {
  const { line, product } = await inject();
  const lots = [
    { batchNumber: 'A1', quantity: 3, expiryDate: '2026-06-01' },
    { batchNumber: 'B2', quantity: 9, expiryDate: '2027-06-01' },
  ];
  const batches = lots.map((lot) => normalizeProductBatch(lot, '2026-01-05'));
  // The stock is the sum of the lots, 3 + 9 = 12.
  await clinic.products.upsert({ ...product, batches, stockQuantity: 12 });
  const id = 'vaccine_encounter_visit_line_a';
  // Starts from the original `line` each time, so the number is the new quantity, not a difference
  // to the last one.
  const correct = (quantity: number) =>
    clinic.encountersUseCases.mutateEncounterItem.updateItem({
      next: { ...line, quantity },
      actor,
      userPermissions: [],
    });
  const certified = async () => {
    const { doseMl, batchNumber } = (await clinic.vaccineRecords.getById(id)) ?? expect.fail();
    return [doseMl, batchNumber];
  };
  // 10 is more than the 3 of lot A1, so the other 7 come from B2 and the certificate names both
  // lots.
  await correct(10);
  await save({}, { [id]: booster });
  expect(await certified()).toEqual([10, 'A1, B2']);
  // One dose fits into A1 alone. No save is needed: `updateItem` corrects the certificate too.
  await correct(1);
  expect(await certified()).toEqual([1, 'A1']);
  // Corrected in the invoice while the vet was without a network.
  const bought = (await clinic.products.getById(product.id)) ?? expect.fail();
  // The record still says A1 while the lot is now A7. `formerNumbers` links the two, so the
  // correction to 2 has to write the new number instead of taking A1 for something typed by hand.
  await clinic.products.upsert({
    ...bought,
    batches: bought.batches.map((lot) =>
      lot.batchNumber === 'A1' ? { ...lot, batchNumber: 'A7', formerNumbers: ['A1'] } : lot,
    ),
  });
  await correct(2);
  expect(await certified()).toEqual([2, 'A7']);
  const record = (await clinic.vaccineRecords.getById(id)) ?? expect.fail();
  // A quantity of 2 had given 2 and A7, so 0.5 and C3 can only have been typed. The correction to
  // 4 must keep both.
  await clinic.vaccineRecords.upsert({ ...record, doseMl: 0.5, batchNumber: 'C3' });
  await correct(4);
  expect(await certified()).toEqual([0.5, 'C3']);
});

it("certifies a vaccination with the visit's veterinarian, also if the desk began the visit", async () => {
  await inject();
  const password = { passwordHash: '', passwordSalt: '', passwordIterations: 1 };
  const [desk, rui] = ['Sônia Reis', 'Rui Lima'].map((fullName) =>
    createUser(
      { fullName, login: fullName, role: fullName === 'Rui Lima' ? 'master' : 'user', roleCodes: [] },
      { ...password, passwordHashAlgorithm: PASSWORD_HASH_ALGORITHM },
    ),
  );
  if (!desk || !rui) return expect.fail();
  // The users have to be stored, because the save looks up the visit's veterinarian by
  // `responsibleUserId`.
  await Promise.all([desk, rui].map((user) => clinic.users.upsert(user)));
  const signer = async () => (await clinic.vaccineRecords.listByEncounter('visit'))[0]?.responsibleName;
  // The desk both answers for the visit and saves it. Neither gives a veterinarian's name, so the
  // certificate stays unsigned.
  vaccinatedBy = { ...aUserWho(), fullName: 'Sônia Reis' };
  await save({ responsibleUserId: desk.id }, { vaccine_encounter_visit_line_a: booster });
  expect(await signer()).toBe('');
  vaccinatedBy = ana;
  // Ana could sign, but the vaccination exists already: whoever saves it later isn't taken for the
  // one who gave it.
  await save();
  expect(await signer()).toBe('');
  // Once the visit names a veterinarian, the name goes onto the existing record too, whoever
  // saves.
  await save({ responsibleUserId: rui.id });
  expect(await signer()).toBe('Rui Lima');
});

it('shares a line among the horses that are vaccinated from it', async () => {
  const { line } = await inject();
  await clinic.encounterItems.upsert({ ...line, quantity: 6 });
  await clinic.animals.upsert(anAnimal({ id: 'b', name: 'Jurema' }));
  const doses = async () =>
    (await clinic.vaccineRecords.listByEncounter('visit')).map(({ doseMl }) => doseMl);
  await save({}, { vaccine_encounter_visit_line_a: booster });
  expect(await doses()).toEqual([6]);
  // The 6 of the line are divided by two horses: 3 each.
  await save({ animalIds: ['a', 'b'], animalNames: ['Estrela', 'Jurema'] });
  expect(await doses()).toEqual([3, 3]);
  // The other one got away.
  await clinicContainer.vacinasUseCases.removeVaccineRecord.execute('vaccine_encounter_visit_line_b');
  // Taking out b's record doesn't divide the line anew; a keeps 3 and doesn't go up to 6.
  expect(await doses()).toEqual([3]);
  // Corrected to what was really used. Only a still counts, so it gets 3 / 1 = 3, not 3 / 2 = 1.5.
  await clinic.encountersUseCases.mutateEncounterItem.updateItem({
    next: { ...line, quantity: 3 },
    actor,
    userPermissions: [],
  });
  expect(await doses()).toEqual([3]);
});

it("passes a vaccine with what was typed of it to the horse that takes another's place, which had been chosen by mistake", async () => {
  const { line } = await inject();
  for (const id of ['b', 'c']) await clinic.animals.upsert(anAnimal({ id, name: id }));
  await save({ animalIds: ['a', 'b'], animalNames: ['Estrela', 'b'] });
  // Until now the line was for both horses; from here it is for a alone, and after the next save
  // only a's vaccination is left.
  await clinic.encounterItems.upsert({ ...line, animalId: 'a' });
  const vaccinated = async () =>
    (await clinic.vaccineRecords.listByEncounter('visit')).map((record) => [
      record.animalId,
      localDateOf(record.nextBoosterAt ?? ''),
      record.batchNumber,
    ]);
  await save({}, { vaccine_encounter_visit_line_a: booster });
  const [record = expect.fail()] = await clinic.vaccineRecords.listByEncounter('visit');
  // A batch number typed by hand, which has to move to the other horse together with the next
  // date.
  await clinic.vaccineRecords.upsert({ ...record, batchNumber: 'INF-77' });
  expect(await vaccinated()).toEqual([['a', booster, 'INF-77']]);
  // As a visit is closed: without the question for the next date.
  await save({ animalIds: ['c', 'b'], animalNames: ['c', 'b'] });
  expect(await vaccinated()).toEqual([['c', booster, 'INF-77']]);
  // The stored line must name the new horse as well, not just the list that the save works out
  // from it.
  expect(await clinic.encounterItems.getById('line')).toMatchObject({ animalId: 'c' });
});

it('vaccinates nobody by an offer', async () => {
  await inject();
  // The line is the same as in the other tests; the status alone keeps it from vaccinating.
  await clinic.encounters.upsert({ ...draft, status: 'quote' });
  await save();
  expect(await listVaccinations()).toEqual([]);
});

it('adds files to a closed visit, and changes nothing else of it', async () => {
  const closed: Encounter = { ...draft, encounterNumber: 'ATD-2026-00007', status: 'completed' };
  await clinic.encounters.upsert(closed);
  const file = { id: 'xray', fileName: 'casco.pdf', contentHash: 'sha256:1', animalId: null };
  const described = { mimeType: 'application/pdf', size: 9, description: '', createdAt: '2026-03-10' };
  // Both a file and a diagnosis are typed, but a closed visit takes only the file. `toMatchObject`
  // compares arrays by length too, so there is exactly one attachment.
  expect(
    await save({ 'attachments.xray': { ...file, ...described }, 'clinicalRecord.diagnosis': 'Outro' }),
  ).toMatchObject({ encounter: { attachments: [file], clinicalRecord: closed.clinicalRecord } });
});

it('moves files out of old records, and removes what was replaced only once the visit is saved', async () => {
  const described = {
    mimeType: 'application/pdf',
    size: 3,
    description: '',
    animalId: null,
    contentHash: '',
  };
  const xray = {
    ...described,
    id: 'xray',
    fileName: 'casco.pdf',
    createdAt: '2016-03-10',
    content: btoa('old'),
  };
  // `%` is not base64, so decoding fails: this file must keep its text, and must not stop the
  // save.
  const broken = { ...xray, id: 'broken', content: '%' };
  // Has a key, but nothing is stored under it, so its text has to be stored as if it had none.
  const misnamed = { ...xray, id: 'misnamed', localBlobKey: 'nothing-lies-here' };
  await clinic.encounters.upsert({ ...draft, attachments: [xray, broken, misnamed] });
  const stored = async () => (await clinic.encounters.getById('visit'))?.attachments ?? [];
  const textOf = async (key = '') => (await getBlob(key))?.text();

  await save();
  const [moved, kept, found] = await stored();
  expect(moved).not.toHaveProperty('content');
  expect(await textOf(moved?.localBlobKey)).toBe('old');
  expect(kept).toMatchObject({ content: '%' });
  expect(await textOf(found?.localBlobKey)).toBe('old');

  await putBlob('new-version', new Blob(['new']));
  const replaced = { ...xray, content: '', contentHash: 'sha256:2', localBlobKey: 'new-version' };
  // Fails within the transaction. Unused files are deleted only after a successful save, so the
  // old content must still be readable afterwards.
  const failure = vi.spyOn(clinic.encounterItems, 'listByEncounter').mockRejectedValueOnce(new Error('disk'));
  await expect(save({ 'attachments.xray': replaced })).rejects.toThrow('disk');
  failure.mockRestore();
  expect(await textOf(moved?.localBlobKey)).toBe('old');
  // The saved visit now points to `new-version`, which leaves the former key unused, and its blob
  // is deleted.
  await save({ 'attachments.xray': replaced });
  expect(await textOf(moved?.localBlobKey)).toBeUndefined();
  expect((await stored())[0]).toMatchObject({ localBlobKey: 'new-version' });
});

it('gives back the stock of a draft that is discarded', async () => {
  const { line } = await inject();
  await clinic.encountersUseCases.mutateEncounterItem.addItem({ item: line });
  const stockOf = async () => (await clinic.products.getById('vaccine'))?.stockQuantity;
  // Read after `addItem` has taken the line's quantity out, so discarding has to bring the stock
  // up by just that much.
  const held = await stockOf();
  await discardDraft.execute('visit', actor);
  expect(await clinic.encounterItems.listByEncounter('visit')).toEqual([]);
  expect(await stockOf()).toBe((held ?? 0) + line.quantity);
  // The visit itself stays in the store, marked as deleted, while its lines are gone.
  expect(await clinic.encounters.getById('visit')).toHaveProperty('deletedAt');
});
