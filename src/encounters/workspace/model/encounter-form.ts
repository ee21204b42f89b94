import { toLocalDateTime } from '@/clinical/model/form-times.ts';
import { type EncounterAttachment, readAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  type ClinicalRecord,
  createEmptyClinicalRecord,
  type Encounter,
} from '@/encounters/domain/model/encounter.ts';
import {
  createEmptyVitalSigns,
  normalizeVitalSignsEntry,
  POSSIBLE_SIGNS,
  type VitalSigns,
} from '@/encounters/domain/model/vital-signs.ts';
import type { DiscountType } from '@/finance/model/charge.ts';
import { formatNumberInput, parseMoneyInput } from '@/lib/money-input.ts';
import { isKeyOf, listOf } from '@/lib/stored-values.ts';
import { asPlainObject, isNonBlankText, parseLocaleDecimal, pickFields } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { heaviestWeightOf } from '@/patients/model/heaviest-weight.ts';
import { parseWeight } from '@/patients/model/parse-weight.ts';

type Notes = { [Note in keyof ClinicalRecord as `clinicalRecord.${Note}`]: string };
type VitalSignField = `vitalSigns.${string}`;
type FileField = `attachments.${string}`;

/**
 * What is typed into a visit. Notes, vital signs and files are fields of their own, under the names of the parts that
 * two people may change side by side: what a form brings back after the phone died replaces nothing that others wrote.
 */
export interface EncounterForm extends Notes {
  /** "2026-03-10T14:30" in the clinic's time. */
  encounterDate: string;
  responsibleUserId: string;
  clientId: string;
  clientName: string;
  animalIds: string[];
  /** Runs parallel to `animalIds`. */
  animalNames: string[];
  /** As in the visit: nobody may have saved it yet when the animal that its lines name turns out to be another one. */
  replacedAnimals: Readonly<Record<string, string>>;
  location: string;
  locationNote: string;
  tags: string[];
  discountAmount: string;
  discountType: DiscountType;
  /** Empty for all locations. */
  consumptionLocationId: string;
  kmRidden: string;
  /** One animal's sign as typed. */
  [sign: VitalSignField]: string;
  /** Null once it is removed. */
  [file: FileField]: EncounterAttachment | null;
}

const COPIED = [
  'responsibleUserId',
  'clientId',
  'clientName',
  'animalNames',
  'location',
  'locationNote',
  'tags',
  'discountType',
] as const;

const NOTES = Object.keys(createEmptyClinicalRecord()) as (keyof ClinicalRecord)[];
export const VITAL_SIGNS = Object.keys(createEmptyVitalSigns()) as (keyof VitalSigns)[];

/** Spaces may stand between thousands. */
const FIRST_NUMBER = /[+-]?\s*[.,]?\d+([.,]\d+|\s\d{3}\b)*/;
/** "4O0" kg, with a letter, would be 4: its horse's doses go by it. */
const LETTER_AS_DIGIT = /\d[OolI]+(\d|$)/;

function noteField<Note extends keyof ClinicalRecord>(note: Note): `clinicalRecord.${Note}` {
  return `clinicalRecord.${note}`;
}

export function vitalSignField(animalId: string, sign: keyof VitalSigns): VitalSignField {
  return `vitalSigns.${animalId}.${sign}`;
}

function fileField(attachmentId: string): FileField {
  return `attachments.${attachmentId}`;
}

/** For `form.update`: a new or changed file, or null for one that is removed. */
export function changeFile(attachmentId: string, file: EncounterAttachment | null): Partial<EncounterForm> {
  const changed: Partial<EncounterForm> = {};
  changed[fileField(attachmentId)] = file;
  return changed;
}

/** `furtherAnimalIds` are those that the form has chosen and nobody has saved yet. */
export function encounterToForm(
  encounter: Encounter,
  furtherAnimalIds: readonly string[] = [],
): EncounterForm {
  const { clinicalRecord, vitalSigns, attachments } = encounter;
  // An animal that somebody took out while its signs were taken elsewhere stays in sight.
  const animalIds = [...new Set([...encounter.animalIds, ...Object.keys(vitalSigns)])];
  const form: EncounterForm = {
    ...(Object.fromEntries(NOTES.map((note) => [noteField(note), clinicalRecord[note]])) as Notes),
    ...pickFields(encounter, COPIED),
    encounterDate: toShownDate(encounter.encounterDate),
    animalIds,
    replacedAnimals: encounter.replacedAnimals ?? {},
    discountAmount: formatNumberInput(encounter.discountAmount),
    consumptionLocationId: encounter.consumptionLocationId ?? '',
    kmRidden: formatNumberInput(encounter.kmRidden),
  };
  for (const animalId of [...animalIds, ...furtherAnimalIds]) {
    Object.assign(form, vitalSignsToForm(animalId, vitalSigns[animalId]));
  }
  for (const { content: _inline, ...file } of attachments) form[fileField(file.id)] = file;
  return form;
}

/** With a place for all that was typed before the form was left behind: new animals' signs, new files. */
export function reopenForm(encounter: Encounter, left: unknown): EncounterForm {
  const typed = asPlainObject(left);
  const form = encounterToForm(encounter, listOf(typed['animalIds'], String));
  for (const file of Object.keys(typed).filter(isFileField)) form[file] ??= null;
  return form;
}

export function vitalSignsToForm(
  animalId: string,
  signs = createEmptyVitalSigns(),
): Record<VitalSignField, string> {
  return Object.fromEntries(
    VITAL_SIGNS.map((sign) => [vitalSignField(animalId, sign), formatVitalSign(signs[sign])]),
  );
}

/** "37,5" for 37.5; empty for what nobody measured. */
export function formatVitalSign(value: string | number | null): string {
  return typeof value === 'number' ? formatNumberInput(value) : (value ?? '');
}

function readNotes(form: EncounterForm): ClinicalRecord {
  const notes = createEmptyClinicalRecord();
  for (const note of NOTES) notes[note] = form[noteField(note)];
  return notes;
}

export function readVitalSigns(form: EncounterForm, animalId: string): VitalSigns {
  const unmeasured = createEmptyVitalSigns();
  return normalizeVitalSignsEntry(
    Object.fromEntries(
      VITAL_SIGNS.map((sign) => {
        const typed = form[vitalSignField(animalId, sign)];
        return [sign, unmeasured[sign] === null ? readMeasurement(sign, typed) : typed];
      }),
    ),
  );
}

/** With the weight that was taken in this visit: a foal's of last month would give it a third of its dose. */
export function withWeightOfVisit(animal: Animal, form: EncounterForm): Animal {
  const weightKg = readWeightOfVisit(form, animal.id);
  return weightKg ? { ...animal, weightKg } : animal;
}

export function readWeightOfVisit(form: EncounterForm, animalId: string): number | null {
  return readMeasurement('currentWeightKg', form[vitalSignField(animalId, 'currentWeightKg')]);
}

/** The first number typed: of "455 kg" 455, of a body condition "5/9" 5, of a heart rate "40 a 44" 40, of "38º5" 38,5. */
export function readMeasurement(sign: keyof VitalSigns, typed = ''): number | null {
  const [number] = FIRST_NUMBER.exec(typed.replace(/(?<=\d)[°º](?=\d)/, ',')) ?? [];
  if (number === undefined || LETTER_AS_DIGIT.test(typed)) return null;
  return sign === 'currentWeightKg' ? parseWeight(typed, number) : parseLocaleDecimal(number);
}

/** Why what is typed can't be what was measured. */
export function findMistypedSign(sign: keyof VitalSigns, typed: string, species: string): string | undefined {
  const measured = readMeasurement(sign, typed);
  if (measured === null) return typed.trim() === '' ? undefined : 'informe só o número.';
  const possible = { ...POSSIBLE_SIGNS, currentWeightKg: [0, heaviestWeightOf(species)] as const };
  if (!isKeyOf(possible, sign)) return undefined;
  const [from, to] = possible[sign];
  return measured >= from && measured <= to ? undefined : `informe um valor de ${from} a ${to}.`;
}

/** Doses go by the weight: a dog of "235" kg would be prescribed ten times its own before the visit's save refused it. */
export function findMistypedWeight(form: EncounterForm, animals: readonly Animal[]): string | undefined {
  return animals
    .map(({ id, name, species }) => {
      const typed = form[vitalSignField(id, 'currentWeightKg')] ?? '';
      const mistake = findMistypedSign('currentWeightKg', typed, species);
      return mistake && `Peso de ${name}: ${mistake}`;
    })
    .find(Boolean);
}

export function listFiles(form: EncounterForm): EncounterAttachment[] {
  return Object.keys(form)
    .filter(isFileField)
    .map((field) => form[field])
    .filter((file) => file !== null && file !== undefined);
}

/**
 * What others have stored since the form was opened, for `countAsLoaded`. Where somebody types it stays out: a save
 * must not replace what this person never read.
 */
export function loadUntouched(
  encounter: Encounter,
  { form, changes }: { form: EncounterForm; changes: Partial<EncounterForm> },
): Partial<EncounterForm> {
  const loaded: Partial<EncounterForm> = encounterToForm(encounter, form.animalIds);
  for (const file of Object.keys(form).filter(isFileField)) loaded[file] ??= null;
  for (const field of Object.keys(changes) as (keyof EncounterForm)[]) delete loaded[field];
  return loaded;
}

/** A closed visit reads as it is stored. Only its files can still be changed. */
export function closeForm(encounter: Encounter, typed: EncounterForm): EncounterForm {
  const closed = encounterToForm(encounter);
  for (const file of Object.keys(typed).filter(isFileField)) closed[file] = typed[file] ?? null;
  return closed;
}

/** What of the changes a closed visit takes. */
export function pickFiles(changes: Partial<EncounterForm>): Partial<EncounterForm> {
  return pickFields(changes, Object.keys(changes).filter(isFileField));
}

/** The stored visit with the form's text over it, as it was opened and as it is typed. */
export function layFormOver(
  stored: Encounter,
  { opened, typed }: { opened: EncounterForm; typed: EncounterForm },
): { editedFrom: Encounter; encounter: Encounter } {
  const files = new Map(stored.attachments.map((file) => [file.id, file]));
  return {
    editedFrom: applyForm(stored, opened),
    encounter: {
      ...applyForm(stored, typed),
      // Corrected elsewhere meanwhile, it is also the day of the vaccinations.
      ...(typed.encounterDate === opened.encounterDate && { encounterDate: stored.encounterDate }),
      attachments: [
        ...stored.attachments.filter(({ id }) => typed[fileField(id)] !== null),
        ...listFiles(typed).filter(({ id }) => !files.has(id) && !opened[fileField(id)]),
      ].map((file) => layFileOver(file, opened[fileField(file.id)], typed[fileField(file.id)])),
    },
  };
}

function applyForm(stored: Encounter, form: EncounterForm): Encounter {
  const { consumptionLocationId: _stored, ...encounter } = stored;
  const { encounterDate, animalIds, replacedAnimals, consumptionLocationId } = form;
  return {
    ...encounter,
    ...pickFields(form, COPIED),
    animalIds,
    // A date that nobody changed keeps its zone.
    encounterDate:
      encounterDate === toShownDate(stored.encounterDate) ? stored.encounterDate : withSeconds(encounterDate),
    clinicalRecord: { ...stored.clinicalRecord, ...readNotes(form) },
    vitalSigns: Object.fromEntries(
      animalIds.map((animalId) => [
        animalId,
        { ...stored.vitalSigns[animalId], ...readVitalSigns(form, animalId) },
      ]),
    ),
    discountAmount: parseMoneyInput(form.discountAmount),
    kmRidden: parseMoneyInput(form.kmRidden),
    ...(consumptionLocationId && { consumptionLocationId }),
    ...(Object.keys(replacedAnimals).length > 0 && {
      replacedAnimals: { ...stored.replacedAnimals, ...replacedAnimals },
    }),
  };
}

/** Only what was changed about a file: its upload went on meanwhile. */
function layFileOver(
  stored: EncounterAttachment,
  opened: EncounterAttachment | null | undefined,
  typed: EncounterAttachment | null | undefined,
): EncounterAttachment {
  if (!typed || !opened) return typed ?? stored;
  const fields = Object.keys({ ...opened, ...typed }) as (keyof EncounterAttachment)[];
  const changed = fields.filter((field) => JSON.stringify(opened[field]) !== JSON.stringify(typed[field]));
  const { content, ...named } = stored;
  return readAttachment({
    ...named,
    // The text of an early version's record would be the file before.
    ...(!changed.includes('localBlobKey') && { content }),
    ...Object.fromEntries(changed.map((field) => [field, typed[field]])),
  });
}

function toShownDate(stored: string): string {
  // A date alone is that day in the clinic, not midnight in Greenwich.
  return toLocalDateTime(new Date(stored.length === 10 ? `${stored}T00:00` : stored));
}

function withSeconds(localDateTime: string): string {
  return localDateTime && `${localDateTime}:00`;
}

function isFileField(field: string): field is FileField {
  return field.startsWith('attachments.');
}

export function hasClinicalContent(form: EncounterForm): boolean {
  return NOTES.some((note) => isNonBlankText(form[noteField(note)]));
}
