/*
 * Brings a backup row into today's shape in two steps: `migrateBackupRecord` settles the dates,
 * then the function that `SHAPES` holds for the store, if any, works out further fields. Shapes
 * return just the fields they set, and these are laid over the row, so unknown fields and older
 * names stay in the result. The helpers at the end decide what a missing or oddly typed value
 * becomes. Nothing is saved here; the caller gets a new object.
 */
import { foldSearchText } from '@/lib/search-text.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import { asPlainObject, firstNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { normalizeAnimalStatus, normalizeSex } from '@/patients/model/animal.ts';
import {
  normalizeBoolean,
  normalizeClientSearch,
  normalizeNullableNumber,
  normalizePhotoRecord,
} from '../old-rows.ts';
import type { StoreName } from '../tables.ts';

/**
 * Serves as a marker, too: `withReviewNote` looks for this exact text, so after a change of
 * wording, rows that carry the former one would get a second note.
 */
const REVIEW_NOTE =
  'Migração de backup: cliente legado restaurado sem nome original; revisar o cadastro antes de operar.';
/**
 * Rows of these stores get a `createdAt` even if they came without one; in other stores it is
 * filled in only where the field already exists.
 */
const ALWAYS_CREATED: readonly StoreName[] = [
  'clients',
  'animals',
  'encounters',
  'charges',
  'products',
  'users',
];

/**
 * A store without an entry here has nothing but its dates settled. `place` tells apart rows that
 * have no other mark.
 */
const SHAPES: { readonly [Name in StoreName]?: (row: PlainObject, place: number) => PlainObject } = {
  clients: shapeClient,
  animals: shapeAnimal,
  encounters: shapeEncounter,
  encounterItems: ({ catalogItemId }) => ({ catalogItemId: text(catalogItemId) }),
  charges: ({ dueAt }) => ({ dueAt: dueAt ?? null }),
  products: shapeProduct,
  users: shapeUser,
};

/** Gives a row of any earlier version the fields that today's code reads, from its older names if need be. */
export function migrateBackupRecord(
  name: StoreName,
  row: PlainObject,
  place: number,
  now: string,
): PlainObject {
  const updatedAt = text(row['updatedAt']).trim() || now;
  // Falls back on the `updatedAt` settled just above, so a row with neither date gets `now` for
  // both.
  const createdAt = text(row['createdAt']).trim() || updatedAt;
  const isDated = 'createdAt' in row || ALWAYS_CREATED.includes(name);
  const dated = { ...row, updatedAt, ...(isDated && { createdAt }) };
  // The shape comes last so that its values win over the raw ones of the same name.
  return { ...dated, ...SHAPES[name]?.(dated, place) };
}

function shapeClient(row: PlainObject, place: number): PlainObject {
  // Takes the first name that isn't blank, newest field first. An empty result means that none was
  // found, which triggers the review fields below.
  const name = firstNonBlankText(
    row['name'],
    row['nome'],
    row['nomeCompleto'],
    row['fullName'],
    row['displayName'],
    row['razaoSocial'],
    row['razãoSocial'],
  );
  const documentDigits = taxNumberOf(text(row['documentDigits'] ?? row['document']));
  const client: PlainObject = {
    name: name || `[REVISAR] Cliente sem nome (${text(row['id']) || documentDigits || `registro ${place}`})`,
    type: text(row['type'], 'PF'),
    status: text(row['status'], 'ativo'),
    document: text(row['document']),
    documentDigits,
    ...texts(row, 'tradeName', 'phone', 'email', 'city', 'stateCode'),
    whatsapp: normalizeBoolean(row['whatsapp'], false),
    defaultTermDays: number(row['defaultTermDays'], 30),
    creditLimit: number(row['creditLimit'], 0),
    schemaVersion: number(row['schemaVersion'], 1),
    ...(name === '' && {
      restoreReviewRequired: true,
      restoreReviewReason: 'CLIENT_MISSING_NAME',
      notes: withReviewNote(text(row['notes'] ?? row['observacoes']).trim()),
    }),
  };
  // Worked out last, with the shaped values over the raw ones, so the search finds the name that
  // is shown.
  return { ...client, normalizedSearch: normalizeClientSearch({ ...row, ...client }) };
}

/**
 * Adds the note once: a backup made after a restore already carries it.
 */
function withReviewNote(notes: string): string {
  return notes.includes(REVIEW_NOTE) ? notes : [REVIEW_NOTE, notes].filter(Boolean).join('\n');
}

function shapeAnimal(row: PlainObject): PlainObject {
  // With `??` the older name is read only when the newer field is null or missing; an emptied
  // newer field stays empty.
  const animal = {
    name: text(row['name'] ?? row['nome']),
    clientId: text(row['clientId'] ?? row['clienteId']),
    clientName: text(row['clientName'] ?? row['clienteNome']),
    species: text(row['species'] ?? row['especie']),
    breed: text(row['breed'] ?? row['raca']),
    coat: text(row['coat'] ?? row['pelagem']),
    microchip: text(row['microchip'] ?? row['microChip']),
    passport: text(row['passport'] ?? row['passaporte']),
    birthDate: text(row['birthDate'] ?? row['nascimento']),
    notes: text(row['notes'] ?? row['observacoes']),
    lastAppointmentAt: text(row['lastAppointmentAt'] ?? row['dataUltimoAtendimento']),
    clinicalStatus: text(row['clinicalStatus'] ?? row['statusClinico']),
  };
  const { name, clientName, species, breed, coat, microchip, passport } = animal;
  // Empty fields leave runs of spaces in the joined text, which are reduced to one below.
  const searched = [name, clientName, species, breed, coat, microchip, passport].join(' ');
  return {
    ...animal,
    sex: normalizeSex(row['sex'] ?? row['sexo']),
    status: normalizeAnimalStatus(row['status'] ?? row['ativo']),
    photo: normalizePhotoRecord(row['photo'] ?? row['foto']),
    weightKg: normalizeNullableNumber(row['weightKg'] ?? row['peso']),
    schemaVersion: number(row['schemaVersion'], 2),
    normalizedSearch: foldSearchText(searched).replace(/\s+/g, ' ').trim(),
  };
}

function shapeEncounter(row: PlainObject): PlainObject {
  const { vitalSigns } = row;
  // Vital signs are kept by animal id. Each animal's set gets its three text fields filled in; an
  // entry that isn't a plain object passes unchanged.
  const signs = Object.entries(asPlainObject(vitalSigns)).map(([animalId, values]) => [
    animalId,
    isPlainObject(values) ? { ...values, ...texts(values, 'pulso', 'abdome', 'weightVariation') } : values,
  ]);
  // If `vitalSigns` isn't a plain object, the key is left out, so the row keeps what it had.
  return {
    tags: list(row['tags']),
    ...(isPlainObject(vitalSigns) && { vitalSigns: Object.fromEntries(signs) }),
  };
}

function shapeProduct(row: PlainObject): PlainObject {
  // Existing entries win over the single older `ean`. With none, an `ean` of '789' and no unit
  // become one entry with the code '789' and the label 'UN'; a blank `ean` gives an empty list.
  const [eanEntries, ean] = [list(row['eanEntries']), text(row['ean']).trim()];
  const ownEan = ean === '' ? [] : [{ code: ean, unitLabel: text(row['unit']) || 'UN' }];
  return {
    eanEntries: eanEntries.length > 0 ? eanEntries : ownEan,
    tarja: text(row['tarja'], text(row['legacyProductTarja'])),
    controlado: normalizeBoolean(row['controlado'], false),
    requiresPrescription: normalizeBoolean(row['requiresPrescription'], false),
    especie: text(row['especie'], 'Equino'),
    validityMonths: number(row['validityMonths'], 0),
    storageConditions: text(row['storageConditions']),
    avgCost: number(row['avgCost'] ?? row['realCost'], 0),
    lastCost: number(row['lastCost'] ?? row['realCost'], 0),
    batches: list(row['batches']),
    schemaVersion: number(row['schemaVersion'], 3),
  };
}

function shapeUser(row: PlainObject): PlainObject {
  const login = text(row['login']);
  const isActive = normalizeBoolean(row['isActive'], true);
  // A stored value is kept as it is; only a missing one is derived, ' Admin ' giving 'admin'.
  const loginNormalized = text(row['loginNormalized'], login.trim().toLowerCase());
  // A boolean is no valid IndexedDB key, but a number is, so `isActiveKey` repeats the flag as 1
  // or 0.
  return { login, isActive, loginNormalized, isActiveKey: isActive ? 1 : 0 };
}

function texts(row: PlainObject, ...fields: readonly string[]): PlainObject {
  return Object.fromEntries(fields.map((field) => [field, text(row[field])]));
}

/** Unlike `textOr`, any value becomes text: fields of early versions changed their types. */
function text(value: unknown, fallback = ''): string {
  // The fallback replaces null and undefined, not an empty text: `text('', 'PF')` stays ''.
  return typeof value === 'string' ? value : String(value ?? fallback);
}

/** What was left empty is 0; the fallback stands only for what can't be read. */
function number(value: unknown, fallback: number): number {
  // Accepts a decimal comma: '12,5' gives 12.5. Just the first comma is replaced, so '1.234,5'
  // becomes '1.234.5', can't be read and gives the fallback.
  const read = Number(text(value).replace(',', '.'));
  return Number.isFinite(read) ? read : fallback;
}

/**
 * Anything but an array counts as empty, so later code can go through the result without a check.
 */
function list(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
