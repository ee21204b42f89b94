/*
 * Rewrites the clients and animals of a first-version database in place. Each row is spread first
 * and then gets its derived fields, so whatever isn't named here is kept. For animals, a value
 * under today's name wins over the one under the first version's name, and the search text is
 * built only after that choice. Both tables share the helpers for search text and write times.
 */
import { foldSearchText } from '@/lib/search-text.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { storedFields } from '@/lib/values.ts';
import { normalizeAnimalStatus, normalizeSex } from '@/patients/model/animal.ts';
import { normalizeNullableNumber, normalizePhotoRecord } from '../old-rows.ts';
import { textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** The names that an animal's fields had in the first version. */
interface FirstAnimal {
  nome: string;
  clienteNome: string;
  clienteId: string;
  especie: string;
  raca: string;
  pelagem: string;
  microChip: string;
  passaporte: string;
  nascimento: string;
  observacoes: string;
  dataUltimoAtendimento: string;
  statusClinico: string;
  sexo: string;
  ativo: string;
  foto: object;
  peso: string;
}

/** Version 2: clients and animals get their search text, animals the field names of today. */
export async function addSearchTexts(transaction: UpgradeTransaction): Promise<void> {
  // Taken once, so all rows that lack a time get the same one.
  const now = new Date().toISOString();

  await transaction.table('clients').rewrite((client) => {
    // Worked out first, because it is stored by itself and is also part of the search text.
    const documentDigits = onlyDigits(textOr(client.document));
    const { name, phone, email, tradeName, city, stateCode } = client;
    return {
      ...client,
      documentDigits,
      normalizedSearch: searchText([name, documentDigits, phone, email, tradeName, city, stateCode]),
      ...writeTimes(client, now),
    };
  });

  await transaction.table('animals').rewrite((animal) => {
    // The same row under a second type, so that the old field names can be read.
    const old = storedFields<FirstAnimal>(animal);
    // `??` turns to the old field only on null or undefined: an empty `name` stays empty even if
    // `nome` has text.
    const name = textOr(animal.name ?? old.nome);
    const clientName = textOr(animal.clientName ?? old.clienteNome);
    const species = textOr(animal.species ?? old.especie);
    const breed = textOr(animal.breed ?? old.raca);
    const coat = textOr(animal.coat ?? old.pelagem);
    const microchip = textOr(animal.microchip ?? old.microChip);
    const passport = textOr(animal.passport ?? old.passaporte);
    // The old fields stay in the row next to the new ones. A `schemaVersion` that reads as a
    // number is kept; otherwise it becomes 2.
    return {
      ...animal,
      name,
      clientName,
      clientId: textOr(animal.clientId ?? old.clienteId),
      species,
      breed,
      coat,
      microchip,
      passport,
      birthDate: textOr(animal.birthDate ?? old.nascimento),
      notes: textOr(animal.notes ?? old.observacoes),
      lastAppointmentAt: textOr(animal.lastAppointmentAt ?? old.dataUltimoAtendimento),
      clinicalStatus: textOr(animal.clinicalStatus ?? old.statusClinico),
      sex: normalizeSex(animal.sex ?? old.sexo),
      status: normalizeAnimalStatus(animal.status ?? old.ativo),
      photo: normalizePhotoRecord(animal.photo ?? old.foto),
      weightKg: normalizeNullableNumber(animal.weightKg ?? old.peso),
      schemaVersion: normalizeNullableNumber(animal.schemaVersion) ?? 2,
      normalizedSearch: searchText([name, clientName, species, breed, coat, microchip, passport]),
      ...writeTimes(animal, now),
    };
  });
}

function searchText(parts: readonly unknown[]): string {
  return foldSearchText(parts.map((part) => textOr(part)).join(' '));
}

function writeTimes(record: { updatedAt?: unknown; createdAt?: unknown }, now: string) {
  // Settled before `createdAt`, which falls back to this value and not straight to `now`.
  const updatedAt = textOr(record.updatedAt, now);
  return { updatedAt, createdAt: textOr(record.createdAt, updatedAt) };
}
