/*
 * Has two people edit the same visit and checks that what both typed is still there. A work is a
 * name: type turns it into changes to the form that was opened, and saveVisit saves them. What is
 * right afterwards is derived from the same tables of edits, tags and animals, so a new entry in
 * EDITS or TAGS is both done and checked. Animals and tags are compared here, while the typed
 * fields are left to findLostWords, which also learns whether somebody was asked.
 */
import { type EncounterAttachment, readAttachment } from '@/encounters/domain/model/attachment.ts';
import { buildAnimalSelection } from '@/encounters/workspace/model/animal-selection.ts';
import {
  changeFile,
  type EncounterForm,
  encounterToForm,
  vitalSignField,
} from '@/encounters/workspace/model/encounter-form.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { anAnimal, anEncounter } from '../../support/records.ts';
import { addClient, type Crossing, findLostWords, saveVisit } from './crossing.ts';

const horseOf = (id: string) => `horse ${id}`;
const foalOf = (id: string) => `foal ${id}`;
const rightHorseOf = (id: string) => `right ${id}`;
/**
 * Every animal that a visit can end up with; begin stores them all, and type offers them all for
 * selection.
 */
const ANIMALS = [horseOf, foalOf, rightHorseOf];

/**
 * All of the file follows from its id, so the same call gives the same attachment when typing and
 * when checking.
 */
function aFile(id: string, description = ''): EncounterAttachment {
  const file = { id, fileName: `${id}.pdf`, mimeType: 'application/pdf', size: 9, description };
  const uploaded = { contentHash: `sha256:${id}`, storageKey: id, uploadStatus: 'uploaded' };
  return readAttachment({ ...file, ...uploaded, animalId: null, createdAt: '2026-03-10' });
}

function measure(id: string, sign: 'temperature' | 'currentWeightKg', found: string): Partial<EncounterForm> {
  const typed: Partial<EncounterForm> = {};
  // The field's name depends on the animal, and the readings are always those of the horse the
  // visit began with.
  typed[vitalSignField(horseOf(id), sign)] = found;
  return typed;
}

/**
 * These are called once to type and again in findWrong to know what was typed, so they must give
 * the same result for the same id.
 */
const EDITS = {
  write: () => ({ 'clinicalRecord.anamnesis': 'Mancando' }),
  writeToo: () => ({ 'clinicalRecord.anamnesis': 'Sem apetite' }),
  diagnose: () => ({ 'clinicalRecord.diagnosis': 'Cólica' }),
  takeTemperature: (id) => measure(id, 'temperature', '38,5'),
  weigh: (id) => measure(id, 'currentWeightKg', '430'),
  drive: () => ({ kmRidden: '40' }),
  redate: () => ({ encounterDate: '2026-03-08T10:00' }),
  reduce: () => ({ discountAmount: '10' }),
  attach: (id) => changeFile(`scan ${id}`, aFile(`scan ${id}`)),
  attachToo: (id) => changeFile(`blood ${id}`, aFile(`blood ${id}`)),
  // The film is already attached in begin without a description; this changes that file and does
  // not add one.
  describe: (id) => changeFile(`film ${id}`, aFile(`film ${id}`, 'Boleto esquerdo')),
} satisfies Record<string, (id: string) => Partial<EncounterForm>>;

/**
 * Kept apart from EDITS because a tag is added to those on the opened form, so the result does not
 * depend on the id alone.
 */
const TAGS = { tag: 'Urgente', tagToo: 'Haras' };

/** Whom the visit then treats. */
const CHOICES = { takeFoal: [horseOf, foalOf], replaceHorse: [rightHorseOf] };

function type(work: string, id: string, opened: EncounterForm): Partial<EncounterForm> {
  if (isKeyOf(EDITS, work)) return EDITS[work](id);
  if (isKeyOf(TAGS, work)) return { tags: [...opened.tags, TAGS[work]] };
  const known = ANIMALS.map((nameOf) => anAnimal({ id: nameOf(id), name: nameOf(id) }));
  // Any name that is neither an edit nor a tag is taken for a choice of animals. One unknown here
  // as well would choose none.
  const chosen = isKeyOf(CHOICES, work) ? CHOICES[work] : [];
  return buildAnimalSelection(
    opened,
    known,
    chosen.map((nameOf) => nameOf(id)),
  );
}

/** What two people each type into one visit: all of it stands, or somebody is asked. */
export const VISITS: Crossing = {
  async begin(program, id) {
    await addClient(program, id, 'Ana');
    for (const nameOf of ANIMALS)
      await program.records.animals.change(nameOf(id), () => anAnimal({ id: nameOf(id), clientId: id }));
    await program.records.encounters.change(id, () =>
      anEncounter({ id, clientId: id, animalIds: [horseOf(id)], attachments: [aFile(`film ${id}`)] }),
    );
    // Saves the visit once with nothing typed, so that the crossing starts from a visit that has
    // been through the form.
    await saveVisit({})(program, id);
  },
  works: Object.fromEntries(
    Object.keys({ ...EDITS, ...TAGS, ...CHOICES }).map((work) => [
      work,
      (program, id) => saveVisit((opened) => type(work, id, opened))(program, id),
    ]),
  ),
  async findWrong({ container }, { id, office, stable, isAsked }) {
    const visit = (await container.encounters.getById(id)) ?? anEncounter();
    const did = [office, stable];
    // The two choices are combined: takeFoal adds the foal to whichever horse is treated. Together
    // with replaceHorse that makes the right horse and the foal, without the first horse.
    const treated = [did.includes('replaceHorse') ? rightHorseOf(id) : horseOf(id)];
    if (did.includes('takeFoal')) treated.push(foalOf(id));
    // Both lists are sorted before they are compared, so the order of the animals does not matter.
    const found =
      String(visit.animalIds.toSorted()) === String(treated.sort()) ? [] : [`${visit.animalIds} are treated`];
    for (const work of did)
      if (isKeyOf(TAGS, work) && !visit.tags.includes(TAGS[work])) found.push(`${TAGS[work]} is lost`);
    // Values such as attachments are objects, which would differ by identity even when equal. As
    // JSON they can be compared as text, on both sides alike.
    const asTexts = (form: Partial<EncounterForm>) =>
      Object.fromEntries(Object.entries(form).map(([field, value]) => [field, JSON.stringify(value)]));
    // Tags and animals have been checked above, so their works pass on an empty form here.
    const typed = did.map((work) => (isKeyOf(EDITS, work) ? asTexts(EDITS[work](id)) : {}));
    return [...found, ...findLostWords(asTexts(encounterToForm(visit)), typed, isAsked)];
  },
};
