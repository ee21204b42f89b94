/*
 * Runs saving, removal and undo of vaccine records against a test clinic, and reads the outcome
 * from its stores. The first test makes two edits that both start from the same old form, so a
 * save that wrote the whole form would lose the edit before it. The second sends a form with three
 * faults and expects a refusal that queues nothing in the outbox.
 */
import { aUserWho } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { createEmptyVaccineForm, vaccineFormFromRecord } from '../model/vaccine.ts';

const currentUser = aUserWho();

it('keeps what was changed elsewhere, also over a removal and its undo', async () => {
  const { vacinasUseCases, vaccineRecords, outbox } = await openTestClinic();
  const { saveVaccineRecord, removeVaccineRecord } = vacinasUseCases;
  const typed = { animalId: 'a1', animalName: 'Lua', vaccineName: 'Raiva' };
  const created = await saveVaccineRecord.execute({
    form: { ...createEmptyVaccineForm(), ...typed },
    changes: typed,
    currentUser,
  });
  if (!created.success) throw new Error(created.message);
  const { record } = created;
  // Read once, right after the creation: the save of the notes still carries the old batch number
  // in `form`, and only `changes` says what was typed.
  const form = vaccineFormFromRecord(record);
  const save = (changes: Partial<typeof form>) =>
    saveVaccineRecord.execute({ id: record.id, form: { ...form, ...changes }, changes, currentUser });

  await save({ batchNumber: 'L-77' });
  await save({ notes: 'Sem reação' });
  await removeVaccineRecord.execute(record.id);
  expect(await vaccineRecords.listByAnimal('a1')).toEqual([]);
  await removeVaccineRecord.undo(record.id);
  expect(await vaccineRecords.listByAnimal('a1')).toMatchObject([
    { batchNumber: 'L-77', notes: 'Sem reação', createdAt: record.createdAt },
  ]);
  // A set, because several saves queue the same type: what counts is which kinds were queued, not
  // how many or in what order.
  const sent = new Set((await outbox.listAll()).map(({ type }) => type));
  expect(sent).toEqual(
    new Set(['sync.vaccineRecords.create', 'sync.vaccineRecords.upsert', 'sync.vaccineRecords.delete']),
  );
});

it('refuses a record that names no animal or vaccine, or whose booster was due by the day it was given', async () => {
  const { vacinasUseCases, outbox } = await openTestClinic();
  // Both dates are the same on purpose: the day of the application itself is already too early for
  // a booster.
  const form = { ...createEmptyVaccineForm(), appliedAt: '2027-01-02', nextBoosterAt: '2027-01-02' };
  expect(await vacinasUseCases.saveVaccineRecord.execute({ form, changes: {}, currentUser })).toMatchObject({
    success: false,
    errors: {
      animalId: 'Selecione o animal.',
      vaccineName: 'Informe o nome da vacina.',
      nextBoosterAt: 'O próximo reforço não pode ser anterior à aplicação, nem do mesmo dia.',
    },
  });
  expect(await outbox.listAll()).toEqual([]);
});
