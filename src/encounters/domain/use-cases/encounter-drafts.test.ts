/*
 * Checks how a visit's draft is saved, created and numbered, against a test clinic that is opened
 * anew before each test. The tests put the stored state straight into the clinic's stores, then
 * run the use cases from the shared container and look at the answer or at what is stored. Most
 * saves pass three versions of one visit: the stored one, the typed one, and the one the form was
 * opened with. Whatever differs from the last counts as a change by that side.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounter } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it } from 'vitest';
import type { Encounter } from '../model/encounter.ts';

const actor = { id: 'user_vet', login: 'vet' };
const { createEncounter, persistEncounterDraft } = clinicContainer.encountersUseCases;

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  clinic = await openTestClinic();
});

/**
 * Lays only the given texts over the clinical record, so two versions made from the same visit
 * differ in nothing else.
 */
const noted = (encounter: Encounter, notes: Partial<Encounter['clinicalRecord']>): Encounter => ({
  ...encounter,
  clinicalRecord: { ...encounter.clinicalRecord, ...notes },
});
/**
 * The common starting point of the saves: nobody may change it in place, since later tests compare
 * against it too.
 */
const visit = anEncounter({ id: 'visit', animalIds: ['a', 'b'], animalNames: ['Estrela', 'Trovão'] });

// The typed copy still has the old status and no diagnosis, but neither was changed in the form,
// so the stored ones win. The merged texts must also reach the snapshot of animal b.
it('keeps what others wrote since the form was opened, and leaves a finalised visit finalised', async () => {
  await clinic.encounters.upsert(noted({ ...visit, status: 'completed' }, { diagnosis: 'Cólica' }));
  const encounter = noted(visit, { anamnesis: 'Desde ontem' });
  const saved = await persistEncounterDraft.execute({ encounter, editedFrom: visit, actor });
  const clinicalRecord = { diagnosis: 'Cólica', anamnesis: 'Desde ontem' };
  expect(saved).toMatchObject({
    encounter: { status: 'completed', clinicalRecord, animalClinicalSnapshots: { b: { clinicalRecord } } },
  });
});

// From a and b, the others dropped a and added c, while the form dropped b and added d. What
// either side removed stays removed, which leaves d and c; the names have to move along, as they
// match the animals by position.
it('keeps each animal that was taken into the visit meanwhile, with its name, and brings back none', async () => {
  await clinic.encounters.upsert({ ...visit, animalIds: ['b', 'c'], animalNames: ['Trovão', 'Lua'] });
  const encounter = { ...visit, animalIds: ['a', 'd'], animalNames: ['Estrela', 'Sol'] };
  expect(await persistEncounterDraft.execute({ encounter, editedFrom: visit, actor })).toMatchObject({
    encounter: { animalIds: ['d', 'c'], animalNames: ['Sol', 'Lua'] },
  });
});

// Both sides changed the same field, so the save is refused and the error quotes the stored text
// under the path of that field.
it('does not replace a text that nobody has read', async () => {
  await clinic.encounters.upsert(noted(visit, { diagnosis: 'Cólica' }));
  const encounter = noted(visit, { diagnosis: 'Laminite' });
  expect(await persistEncounterDraft.execute({ encounter, editedFrom: visit, actor })).toMatchObject({
    success: false,
    errors: { 'clinicalRecord.diagnosis': 'Outra pessoa escreveu aqui: Cólica' },
  });
});

it("takes the animals' own records of an open visit out of use, not those of a closed one", async () => {
  const child = anEncounter({ id: 'visit::animal::a' });
  const master = { ...visit, groupMeta: { ...visit.groupMeta, childEncounterIds: [child.id] } };
  const save = () => persistEncounterDraft.execute({ encounter: master, editedFrom: master, actor });
  // The form's copy is the same in both saves; only the stored status differs, and that decides
  // what happens to the child.
  await clinic.encounters.saveMany([{ ...master, status: 'completed' }, child]);
  await save();
  expect(await clinic.encounters.getById(child.id)).not.toHaveProperty('deletedAt');
  await clinic.encounters.upsert(master);
  await save();
  expect(await clinic.encounters.getById(child.id)).toHaveProperty('deletedAt');
});

// A colleague's choice in the store is no change by this form: the first save leaves the name as
// it was opened and passes without fresh proof.
it('lets only an administrator who just proved who they are name another veterinarian', async () => {
  await clinic.encounters.upsert({ ...visit, responsibleUserId: 'user_named_by_a_colleague' });
  await clinic.syncRecords.upsert({
    id: 'encounters:visit',
    entityName: 'encounters',
    entityId: 'visit',
    syncStatus: 'synced',
    remoteRevision: '4',
    updatedAt: TEST_NOW,
  });
  const encounter = { ...visit, responsibleUserId: 'user_other' };
  // Permission and role are the same in each call, so only the proof of identity separates the
  // refused save from the accepted one.
  const save = (typed: Encounter, hasFreshReauth = false) =>
    persistEncounterDraft.execute({
      encounter: typed,
      editedFrom: visit,
      actor,
      userPermissions: ['atendimentos.responsible.change'],
      actorRoleCodes: ['administrador'],
      hasFreshReauth,
    });
  expect(await save(noted(visit, { anamnesis: 'Desde ontem' }))).toMatchObject({ success: true });
  expect(await save(encounter)).toMatchObject({ success: false });
  expect(await save(encounter, true)).toMatchObject({ success: true });
});

// The highest number that counts is 12, despite its spaces and small letters. The 90 is another
// year's, 100000 has six digits, and 40 belongs to a deleted visit.
it('numbers the visits of a year one after the other, whoever took the last number', async () => {
  const reserve = () => createEncounter.reserveNumberForCommit('encounter');
  const numbered = (encounterNumber: string, known: Partial<Encounter> = {}) =>
    anEncounter({ encounterNumber, ...known });
  await clinic.encounters.saveMany([
    numbered('ATD-2025-00090'),
    numbered('ATD-2026-100000'),
    numbered('ATD-2026-00009'),
    numbered(' atd-2026-00012 '),
    numbered('Atd-2026-00011'),
    numbered('ATD-2026-00040', { deletedAt: '2026-01-01' }),
  ]);
  // Asked at the same time, both calls must get different numbers, although no visit carries 13
  // yet.
  expect(await Promise.all([reserve(), reserve()])).toEqual(['ATD-2026-00013', 'ATD-2026-00014']);
  // A number that arrives by another way moves the sequence on: 20 is stored, so 21 follows, not
  // 15.
  await clinic.encounters.upsert(numbered('ATD-2026-00020'));
  expect(await reserve()).toBe('ATD-2026-00021');
});

// An empty outbox shows that nothing waits to be sent. The user's id is trimmed first, so one of
// blanks alone is refused as missing.
it('keeps a new draft on this device until it is saved', async () => {
  const draft = await createEncounter.execute({ userId: ' user_vet ', intent: 'quote' });
  expect(draft).toMatchObject({ status: 'quote', encounterNumber: '', responsibleUserId: 'user_vet' });
  expect(await clinic.outbox.listAll()).toEqual([]);
  await expect(createEncounter.execute({ userId: ' ', intent: 'quote' })).rejects.toThrow('obrigatório');
});
