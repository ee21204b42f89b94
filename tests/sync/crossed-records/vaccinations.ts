/*
 * Brings a vaccination into an animal's history by way of a visit, then has it corrected there
 * while the visit itself may be changed. The record's id is built from visit, line and animal, and
 * works and check find the record by it. Works on the history go through the vaccination use
 * cases, works on the visit through saveVisit or the encounter use cases. At the end findWrong
 * decides from the two names whether the record should still exist and for which horse, and only
 * then whether the corrections are still in it.
 */
import { type VaccineForm, vaccineFormFromRecord } from '@/clinical/model/vaccine.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { anAnimal, anEncounter, anEncounterItem } from '../../support/records.ts';
import {
  addClient,
  BY,
  type Crossing,
  done,
  findLostWords,
  type Program,
  saveVisit,
  type Work,
} from './crossing.ts';

/** What people correct in the animal's history. */
const CORRECTIONS = {
  note: { notes: 'Reação local' },
  otherNote: { notes: 'Baia 2' },
  lot: { batchNumber: 'L-7' },
  dose: { doseMl: '2' },
  day: { appliedAt: '2026-03-01' },
  booster: { nextBoosterAt: '2027-09-10' },
} satisfies Record<string, Partial<VaccineForm>>;

const lineOf = (id: string) => `dose ${id}`;
/**
 * For the visit "a" and its own horse this gives "vaccine_encounter_a_dose a_a". It has to match
 * the id the program gives the record, or find comes back empty-handed.
 */
const vaccinationOf = (id: string, animalId = id) => `vaccine_encounter_${id}_${lineOf(id)}_${animalId}`;
const rightHorseOf = (id: string) => `right ${id}`;

async function find({ container }: Program, id: string) {
  // The record of the right horse is tried first, since the visit may have moved to that horse.
  // The first horse's record is the fallback.
  const passed = await container.vaccineRecords.getById(vaccinationOf(id, rightHorseOf(id)));
  const record = passed ?? (await container.vaccineRecords.getById(vaccinationOf(id)));
  if (!record) throw new Error('The animal was never vaccinated.');
  return record;
}

const correct =
  (changes: Partial<VaccineForm>): Work =>
  async (program, id) => {
    const form = { ...vaccineFormFromRecord(await find(program, id)), ...changes };
    // The changes go along beside the whole form, so that what was typed can be told from what was
    // merely shown. The id remains the first horse's, wherever the form was read.
    const known = { id: vaccinationOf(id), form, changes, currentUser: null };
    await done(program.container.vacinasUseCases.saveVaccineRecord.execute(known));
  };

/** What is done to the visit that the vaccination belongs to. */
const OF_VISIT = {
  write: saveVisit({ 'clinicalRecord.anamnesis': 'Mancando' }),
  redate: saveVisit({ encounterDate: '2026-03-08T10:00' }),
  replaceHorse: (program, id) =>
    saveVisit({ animalIds: [rightHorseOf(id)], animalNames: ['Sol'] })(program, id),
  async double({ container }, id) {
    const line = (await container.encounterItems.getById(lineOf(id))) ?? anEncounterItem();
    // Two doses at 50 make 100; the vaccination's own fields are not touched here.
    const next = { ...line, quantity: 2, totalPrice: 100 };
    await done(container.encountersUseCases.mutateEncounterItem.updateItem({ ...BY, next }));
  },
  cancel: ({ container }, encounterId) =>
    done(container.encountersUseCases.cancelEncounter.execute({ ...BY, encounterId, reason: 'Engano' })),
} satisfies Record<string, Work>;

/** One that a visit brought into the animal's history. */
export const VACCINATIONS: Crossing = {
  // Both horses exist from the start, though only the first is on the visit. The line is added
  // before the visit is saved, because the save names the vaccination that comes from this line
  // and gives a date for it.
  async begin(program, id) {
    const { container, records, aProduct } = program;
    await addClient(program, id, 'Ana');
    for (const animalId of [id, rightHorseOf(id)])
      await records.animals.change(animalId, () => anAnimal({ id: animalId, clientId: id }));
    await records.products.change(id, () => aProduct({ id, name: 'Raiva', formaFarmaceutica: 'vacina' }));
    await records.encounters.change(id, () => anEncounter({ id, clientId: id, animalIds: [id] }));
    const line = { id: lineOf(id), encounterId: id, animalId: id, catalogItemId: id, saleUnit: 'mL' };
    const item = anEncounterItem({ ...line, type: 'product', unitPrice: 50, totalPrice: 50 });
    await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
    await saveVisit({}, { [vaccinationOf(id)]: '2027-03-10' })(program, id);
  },
  works: {
    ...Object.fromEntries(Object.entries(CORRECTIONS).map(([name, changes]) => [name, correct(changes)])),
    ...OF_VISIT,
    correctHorse: (program, id) => correct({ animalId: rightHorseOf(id), animalName: 'Sol' })(program, id),
    remove: ({ container }, id) =>
      done(container.vacinasUseCases.removeVaccineRecord.execute(vaccinationOf(id))),
  },
  async findWrong(program, { id, office, stable, isAsked }) {
    const record = await find(program, id);
    const did = [office, stable];
    // Whoever corrects it later, not knowing that it was removed, knows that it was given. So does who says to which horse.
    const isRemoved =
      did.includes('remove') &&
      !did.includes('replaceHorse') &&
      !isKeyOf(CORRECTIONS, stable) &&
      stable !== 'correctHorse';
    // Order counts for a removal: with remove in the office and note in the stable the record must
    // be there, with note in the office and remove in the stable it must be gone. A cancelled
    // visit takes it away in either case.
    const isGone = isRemoved || did.includes('cancel');
    if (Boolean(record.deletedAt) !== isGone) return [`it is ${isGone ? 'back' : 'gone'}`];
    // It is enough that one person named the right horse, whether on the visit or in the history.
    const isOther = did.includes('replaceHorse') || did.includes('correctHorse');
    if (record.animalId !== (isOther ? rightHorseOf(id) : id)) return ['the wrong horse was vaccinated'];
    // Works without an entry in CORRECTIONS add no words to look for. findLostWords gets the rest
    // as typed, together with isAsked.
    const typed = did.flatMap((work) => (isKeyOf(CORRECTIONS, work) ? [CORRECTIONS[work]] : []));
    return findLostWords(vaccineFormFromRecord(record), typed, isAsked);
  },
};
