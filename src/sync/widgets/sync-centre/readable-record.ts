/*
 * Turns stored records into what people see on screen, to name a record and to compare two
 * versions of it. Each version is first flattened into one object whose keys are screen labels and
 * whose values are readable; fields without a label drop out on the way. `describeDifferences`
 * passes two such objects on to be described as lines, while `compareTexts` keeps both values
 * whole. Nested notes and vital signs join the same flat object, with the animal's name in the
 * label.
 */
import { ENCOUNTER_STATUS_LABELS } from '@/encounters/domain/model/status.ts';
import { HYDRATION_LABELS, INTENSITY_LABELS } from '@/encounters/domain/model/vital-signs.ts';
import { formatCurrencyBRL, formatDateBR, formatDateTimeBR } from '@/lib/formats.ts';
import { formatCep, formatDocument, formatPhone } from '@/lib/input-masks.ts';
import { listOf, readRecords } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText, optionalString, type PlainObject } from '@/lib/values.ts';
import { ANIMAL_STATUS_LABELS } from '@/patients/model/animal.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from '@/purchasing/model/order-status.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { describeConflictFieldDiffs } from '@/sync/model/conflict-description.ts';
import { FIELD_LABELS } from './field-labels.ts';

type ComparedVersions = Pick<SyncConflictRecord, 'localRecord' | 'remoteRecord'> & { aggregateType?: string };

type ValueReader = (value: unknown) => unknown;

/** Values that aren't stored as people know them. */
const VALUE_READERS: Readonly<Record<string, ValueReader>> = {
  status: labelFrom({ ...PURCHASE_ORDER_STATUS_LABELS, ...ENCOUNTER_STATUS_LABELS, ...ANIMAL_STATUS_LABELS }),
  hydration: labelFrom(HYDRATION_LABELS),
  pain: labelFrom(INTENSITY_LABELS),
  // Readers run only on values that aren't null, undefined or blank, since `inWords` returns
  // earlier for those; `String(value)` therefore never yields "undefined".
  phone: (value) => formatPhone(String(value)),
  document: (value) => formatDocument(String(value)),
  zipCode: (value) => formatCep(String(value)),
  // False is a real answer and reads "Não"; only a missing value counts as empty.
  whatsapp: (value) => (value ? 'Sim' : 'Não'),
  birthDate: (value) => formatDateBR(optionalString(value)),
  encounterDate: (value) => formatDateTimeBR(optionalString(value)),
  deletedAt: (value) => formatDateTimeBR(optionalString(value)),
  // Only the total is compared, so two snapshots with the same total count as equal whatever else
  // they hold.
  financialSnapshot: (value) => formatCurrencyBRL(asPlainObject(value)['totalAmount']),
  // A photo is represented by the time of its last update, so a replaced photo shows up as a
  // changed date.
  photo: (value) => formatDateTimeBR(optionalString(asPlainObject(value)['updatedAt'])),
  animalNames: (value) => (Array.isArray(value) ? value.join(', ') : value),
  tags: (value) => (Array.isArray(value) ? value.join(', ') : value),
  attachments: listEach(({ fileName }) => fileName),
  ownerShares: listEach(({ clientName, percent }) => `${clientName} ${percent}%`),
  items: listEach(({ productName, quantityOrdered }) => `${quantityOrdered} × ${productName}`),
};

/** "Trovão da Serra", "ATD-2026-00212 · Haras Serra do Cipó", "R$ 100,00 · 12/03/2026": how people find it again. */
export function recordName(record: unknown): string {
  const { name, encounterNumber, number, clientName, supplierName, ...others } = asPlainObject(record);
  const { animalNome, animalName, tradeName, legalName, catalogItemName, productName, receivedAt } = others;
  // The order is the precedence: the first non-blank text wins, so a blank `tradeName` gives way
  // to `legalName`.
  const names = [name, animalNome, animalName, tradeName, legalName, catalogItemName, productName];
  const parts = [
    firstNonBlankText(encounterNumber, number, ...names),
    firstNonBlankText(clientName, supplierName, others['temporada']),
    // A payment names nobody, and is discarded by whoever knows which one it is.
    ...(receivedAt ? [formatCurrencyBRL(others['amount']), formatDateBR(optionalString(receivedAt))] : []),
  ];
  // Yields an empty string when nothing names the record, which lets callers fall back with `||`.
  return parts.filter(Boolean).join(' · ');
}

/** In which of the things that people fill in the two versions differ, under the names of their screens. */
export function describeDifferences(conflict: ComparedVersions): string[] {
  const readable = {
    localRecord: toReadableRecord(conflict.localRecord),
    remoteRecord: toReadableRecord(conflict.remoteRecord),
  };
  return describeConflictFieldDiffs(readable);
}

/** Each whole: two notes often differ only at their end. */
export function compareTexts({ localRecord, remoteRecord }: ComparedVersions) {
  const [own, others] = [toReadableRecord(localRecord), toReadableRecord(remoteRecord)];
  // The union of keys also catches a field that only one version has; own fields come first, in
  // their order.
  return Object.keys({ ...own, ...others })
    .filter((field) => own[field] !== others[field])
    .map((field) => ({ field, own: String(own[field] ?? ''), others: String(others[field] ?? '') }));
}

/** Conflicts of earlier versions may lack either record. */
function toReadableRecord(value: unknown): PlainObject {
  // `record` keeps `animalIds` and `animalNames`, which the two readers by animal need. The parts
  // are spread in this order, so on equal labels the later one wins.
  const { clinicalRecord, animalClinicalSnapshots, vitalSigns, ...record } = asPlainObject(value);
  return {
    ...readFields(record),
    ...readFields(asPlainObject(clinicalRecord)),
    ...readNotesByAnimal(animalClinicalSnapshots, record),
    ...readByAnimal(asPlainObject(vitalSigns), record),
  };
}

function readFields(record: PlainObject, subject = ''): PlainObject {
  return Object.fromEntries(
    Object.entries(record).flatMap(([field, value]) => {
      // No label means that the field is dropped: this is what keeps ids and sync data out of
      // comparisons. With the subject " de Lua", `fc: 52` becomes "FC (bpm) de Lua": 52.
      const label = FIELD_LABELS[field];
      return label ? [[`${label}${subject}`, inWords(field, value)]] : [];
    }),
  );
}

/** An empty field and a missing one are the same to people. */
function inWords(field: string, value: unknown): unknown {
  // Zero and false pass this check and stay visible as values.
  if ((value ?? '') === '') return null;
  // A reader without an answer, such as a status code without a label, falls back to the stored
  // value instead of hiding it.
  const shown = VALUE_READERS[field]?.(value) ?? value;
  // Catches what turns blank only when read, such as an empty list of tags.
  return shown === '' ? null : shown;
}

/** Of a single animal they only repeat the encounter's own. */
function readNotesByAnimal(snapshots: unknown, record: PlainObject): PlainObject {
  if (listOf(record['animalIds'], String).length < 2) return {};
  // Notes lie one level deeper than vital signs, under `clinicalRecord`; lifting them out gives
  // `readByAnimal` the same shape for both.
  const notes = Object.entries(asPlainObject(snapshots)).map(([animalId, snapshot]) => [
    animalId,
    asPlainObject(snapshot)['clinicalRecord'],
  ]);
  return readByAnimal(Object.fromEntries(notes), record);
}

function readByAnimal(fieldsByAnimal: PlainObject, { animalIds, animalNames }: PlainObject): PlainObject {
  const ids = listOf(animalIds, String);
  const names = listOf(animalNames, String);
  const readings = Object.entries(fieldsByAnimal).map(([animalId, fields]) => {
    // Ids and names are paired by position: with ids a, b and names Trovão, Lua, "b" finds index 1
    // and so Lua. An id that isn't listed gives undefined, and `readFields` then uses its empty
    // default subject.
    const name = names[ids.indexOf(animalId)];
    return readFields(asPlainObject(fields), name && ` de ${name}`);
  });
  return Object.assign({}, ...readings);
}

function labelFrom(labels: Readonly<Record<string, string>>): ValueReader {
  // An unknown code gives undefined, which `inWords` relies on for its fallback.
  return (code) => labels[String(code)];
}

function listEach(describe: (entry: PlainObject) => unknown): ValueReader {
  // The entries become one string, so lists are compared by what they show: three of "Luva" read
  // "3 × Luva".
  return (entries) => readRecords(entries, describe).join(', ');
}
