/*
 * Makes clients with their animals and decides how many visits each household brings.
 * createHousehold draws a kind of client first, and that kind sets the number of animals and the
 * yearly visits; the animals then copy id, name and registration date from their client.
 * shareAnimals runs afterwards on the complete list, because a second owner is picked from all
 * households. Everything comes from the one generator passed in, so the order of draws is part of
 * the result.
 */
import { formatCep } from '@/lib/input-masks.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { defaultAnimalCatalogs } from '@/patients/model/animal-catalogs.ts';
import type { Client } from '@/patients/model/client.ts';
import { normalizeClientSearch } from '@/store/old-rows.ts';
import { aClient, anAnimal } from '../records.ts';
import * as names from './names.ts';
import type { SeededRandom } from './random.ts';

const DAY = 86_400_000;
/**
 * The breeds and coats the application itself offers for horses; dogs take theirs from the names
 * module.
 */
const { breeds, coats } = defaultAnimalCatalogs();

/** Most clients own one horse; a few stud farms bring much of the work. */
const CLIENT_KINDS = [
  { share: 82, isFarm: false, animals: [1, 2], visitsAYear: 0.8 },
  { share: 13, isFarm: false, animals: [2, 4], visitsAYear: 4 },
  { share: 5, isFarm: true, animals: [4, 10], visitsAYear: 12 },
] as const;

/** A client with the animals, and how much work they make. */
export interface Household {
  readonly client: Client;
  readonly animals: readonly Animal[];
  readonly isFarm: boolean;
  readonly registeredAt: Date;
  /**
   * A target for the whole time since registration, not a yearly rate.
   */
  readonly visits: number;
}

export function createHousehold(random: SeededRandom, start: Date, today: Date): Household {
  const {
    isFarm,
    animals: [fewest, most],
    visitsAYear,
  } = random.pickByShare(CLIENT_KINDS);
  // A random point between the clinic's start and today, so the client base grows over the years.
  const registeredAt = new Date(start.getTime() + random.next() * (today.getTime() - start.getTime()));
  const years = (today.getTime() - registeredAt.getTime()) / (365 * DAY);
  const client = createClient(random, isFarm, registeredAt.toISOString());
  // The number of visits varies around the kind's rate: 5 years at 12 a year with a draw of 0.25
  // give 5 × 12 × 0.75 = 45. A client who registered lately may round to 0.
  return {
    client,
    animals: Array.from({ length: random.between(fewest, most) }, () => createAnimal(random, client)),
    isFarm,
    registeredAt,
    visits: Math.round(years * visitsAYear * (0.5 + random.next())),
  };
}

/** Some horses belong to two clients, who split the bills. */
export function shareAnimals(random: SeededRandom, households: readonly Household[]): Household[] {
  // Returns new households but keeps the same client objects, which the identity check below
  // relies on.
  return households.map((household) => ({
    ...household,
    animals: household.animals.map((animal) => {
      // Drawn before the conditions, so every animal uses up this pick, even one on a farm that is
      // never shared.
      const partner = random.pick(households).client;
      // An animal stays with one owner if it lives on a stud farm, if the pick fell on its own
      // client, or if chance says no.
      if (household.isFarm || partner === household.client || !random.chance(0.35)) return animal;
      // The first owner remains in clientId; the shares add up to 100 percent.
      return {
        ...animal,
        ownerShares: [
          { clientId: animal.clientId, clientName: animal.clientName, percent: 50 },
          { clientId: partner.id, clientName: partner.name, percent: 50 },
        ],
      };
    }),
  }));
}

function createClient(random: SeededRandom, isFarm: boolean, time: string): Client {
  const { city, stateCode, ibgeCode, zip, areaCode } = random.pick(names.TOWNS);
  const surname = random.pick(names.SURNAMES);
  // Person and farm names are both drawn, whichever of the two the client ends up using.
  const person = `${random.pick(names.FIRST_NAMES)} ${random.pick(names.SURNAMES)} ${surname}`;
  const farm = `${random.pick(names.FARM_KINDS)} ${random.pick(names.FARM_NAMES)}`;
  // A CNPJ is 8 digits, the branch 0001 and 2 check digits, 14 in all; a CPF is 9 digits and 2
  // check digits. The cycle of 10 lets CPF weights run from 2 to 11 without starting again.
  const document = isFarm
    ? withCheckDigits(`${random.digits(8)}0001`, 8)
    : withCheckDigits(random.digits(9), 10);
  const client = aClient({
    id: random.id('client'),
    type: isFarm ? 'PJ' : 'PF',
    name: isFarm ? `${farm} Ltda.` : person,
    tradeName: isFarm ? farm : '',
    document,
    documentDigits: document,
    // No mobile number in Brazil begins like this: nobody gets a message meant for a made-up client.
    phone: `${areaCode}90${random.digits(7)}`,
    whatsapp: random.chance(0.9),
    email: random.chance(0.6)
      ? `${foldSearchText(surname).replaceAll(' ', '')}${random.digits(3)}@example.com`
      : '',
    zipCode: formatCep(`${zip}${random.digits(5)}`),
    street: random.pick(names.STREETS),
    streetNumber: String(random.between(10, 2400)),
    district: random.pick(names.DISTRICTS),
    city,
    stateCode,
    ibgeCode,
    status: random.chance(0.06) ? 'inativo' : 'ativo',
    createdAt: time,
    updatedAt: time,
  });
  // Added last, because the search text is computed from the finished client.
  return { ...client, normalizedSearch: normalizeClientSearch(client) };
}

function createAnimal(random: SeededRandom, client: Client): Animal {
  const isDog = random.chance(0.07);
  // Counts back from the client's registration, so no animal is born after it was registered.
  const born = new Date(Date.parse(client.createdAt) - random.between(200, 3000) * DAY);
  const animal = anAnimal({
    id: random.id('animal'),
    clientId: client.id,
    clientName: client.name,
    name: random.pick(isDog ? names.DOG_NAMES : names.HORSE_NAMES),
    species: isDog ? 'Canino' : 'Equino',
    sex: random.pick(['macho', 'femea', 'castrado', 'femea']),
    birthDate: born.toISOString().slice(0, 10),
    breed: random.pick(isDog ? names.DOG_BREEDS : breeds),
    coat: random.pick(isDog ? names.DOG_COATS : coats),
    microchip: random.chance(0.4) ? `9630${random.digits(11)}` : '',
    status: random.pickByShare([
      { share: 90, status: 'ativo' },
      { share: 6, status: 'inativo' },
      { share: 4, status: 'obito' },
    ]).status,
    weightKg: isDog ? random.between(8, 38) : random.between(280, 560),
    createdAt: client.createdAt,
    updatedAt: client.createdAt,
  });
  // Read from the finished animal and not from the values above, since passport comes from
  // anAnimal's defaults.
  const { name, clientName, species, breed, coat, microchip, passport } = animal;
  const searchable = [name, clientName, species, breed, coat, microchip, passport];
  return { ...animal, normalizedSearch: foldSearchText(searchable.join(' ')) };
}

/** Completes a CPF or CNPJ. Weights run up from 2 at the right; a CNPJ's start again after eight digits. */
export function withCheckDigits(digits: string, cycle: number): string {
  const checkDigit = (text: string) => {
    // For '12' this is 2 × 2 + 1 × 3 = 7, and the check digit becomes 11 - 7 = 4.
    const sum = [...text]
      .reverse()
      .reduce((total, digit, index) => total + Number(digit) * ((index % cycle) + 2), 0);
    // Remainders 0 and 1 would give 11 and 10, which don't fit in one digit, so both become 0.
    return sum % 11 < 2 ? 0 : 11 - (sum % 11);
  };
  // The second digit also covers the first: '12' becomes '124', whose sum 18 leaves 7 and gives 4
  // again, so the result is '1244'.
  const withFirst = `${digits}${checkDigit(digits)}`;
  return `${withFirst}${checkDigit(withFirst)}`;
}
