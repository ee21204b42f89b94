/*
 * Plans the clinic's visits and then writes each one down as finished rows. Planning draws time,
 * animals and case for all households and sorts the result, so that recording can go through it
 * from the oldest to the newest. Recording opens an encounter, treats its animals, bills it if its
 * status is final and splits it by animal before storing it. The clinic object is shared by all
 * these steps: they append to its rows and advance its yearly counters.
 */
import { computeEncounterTotals } from '@/encounters/domain/model/amounts.ts';
import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import { type Encounter, formatEncounterNumber } from '@/encounters/domain/model/encounter.ts';
import { type EncounterStatus, isFinalizedEncounterStatus } from '@/encounters/domain/model/status.ts';
import { normalizeVitalSignsEntry, type VitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { anEncounter } from '../records.ts';
import { billEncounter } from './billing.ts';
import type { Household } from './clients.ts';
import { CLINICAL_CASES, type ClinicalCase } from './clinical-cases.ts';
import type { SeededRandom } from './random.ts';
import type { ClinicAtWork } from './rows.ts';
import { treatAnimal } from './treatments.ts';

const DAY = 86_400_000;
const REAIS_PER_KM = 2.8;

/**
 * A plan only: nothing is numbered, taken from stock or billed until it is recorded.
 */
export interface Visit {
  readonly time: Date;
  readonly household: Household;
  readonly animals: readonly Animal[];
  readonly clinicalCase: ClinicalCase;
}

/** All visits to all clients, in the order in which they took place. */
export function planVisits(random: SeededRandom, households: readonly Household[], today: Date): Visit[] {
  // Visits are drawn household by household, so they come out of order. Sorting matters because
  // encounter numbers are given out as visits are recorded and should rise with time.
  return households
    .flatMap((household) =>
      Array.from({ length: household.visits }, () => planVisit(random, household, today)),
    )
    .sort((a, b) => a.time.getTime() - b.time.getTime());
}

function planVisit(random: SeededRandom, household: Household, today: Date): Visit {
  const { registeredAt, animals, isFarm } = household;
  const clinicalCase = random.pickByShare(CLINICAL_CASES);
  // Only a farm with a herd case gets as far as the draw, so other visits use up no random number
  // here.
  const isWholeStable = isFarm && clinicalCase.isForHerds === true && random.chance(0.3);
  // `setHours` may move the visit to as late as 17:45 of its day. Ending the range a day early
  // keeps it before `today` all the same.
  const yesterday = today.getTime() - DAY;
  const time = new Date(registeredAt.getTime() + random.next() * (yesterday - registeredAt.getTime()));
  time.setHours(random.between(7, 17), random.pick([0, 15, 30, 45]), 0, 0);
  // A stable visit takes the first 2 to 5 animals, or all of them where there are fewer.
  return {
    time,
    household,
    animals: isWholeStable ? animals.slice(0, random.between(2, 5)) : [random.pick(animals)],
    clinicalCase,
  };
}

/**
 * The encounter is opened first because items, stock movements and bills refer to its id.
 * Splitting comes last, so that the amounts cover the whole visit and not one animal's part.
 */
export function recordVisit(clinic: ClinicAtWork, visit: Visit): void {
  const opened = openEncounter(clinic, visit);
  const items = visit.animals.flatMap((animal) => treatAnimal(clinic, opened, animal, visit.clinicalCase));
  const subtotal = items.reduce((sum, item) => sum + item.totalPrice, 0);
  const { total } = computeEncounterTotals(subtotal, 0, 'value', opened.kmRidden, opened.kmRateApplied);
  // The first animal's owners pay for the whole visit. Without shares the visit's client pays 100
  // percent; the spread supplies the client's id and name.
  const payers = visit.animals[0]?.ownerShares ?? [{ ...opened, percent: 100 }];
  const isBilled = isFinalizedEncounterStatus(opened.status);
  const { rootEncounter, childEncounters } = splitEncounterByAnimal({
    ...opened,
    financialSnapshot: isBilled ? billEncounter(clinic, opened, total, payers) : null,
  });
  clinic.rows.encounters.push(rootEncounter, ...childEncounters);
}

function openEncounter(clinic: ClinicAtWork, { time, household, animals, clinicalCase }: Visit): Encounter {
  const { random } = clinic;
  const { chiefComplaint, physicalExam, diagnosis, treatmentPlan } = clinicalCase;
  const openedAt = time.toISOString();
  // Decided up front, since the completion and cancellation times depend on it.
  const status = statusOf(clinic, time, household.isFarm);
  // Farm visits are always on the road, others about half the time. At the clinic the distance is
  // 0, though the rate is still recorded.
  const isOnTheRoad = household.isFarm || random.chance(0.5);
  const encounter = anEncounter({
    id: random.id('encounter'),
    encounterNumber: nextEncounterNumber(clinic, time.getFullYear()),
    clientId: household.client.id,
    clientName: household.client.name,
    animalIds: animals.map((animal) => animal.id),
    animalNames: animals.map((animal) => animal.name),
    responsibleUserId: random.pick(clinic.veterinarians).id,
    status,
    encounterDate: openedAt,
    location: isOnTheRoad ? 'haras' : 'clinica',
    vitalSigns: Object.fromEntries(animals.map((animal) => [animal.id, examine(random, animal)])),
    kmRidden: isOnTheRoad ? random.between(4, 90) : 0,
    kmRateApplied: REAIS_PER_KM,
    tags: [clinicalCase.tag],
    openedAt,
    completedAt: isFinalizedEncounterStatus(status) ? openedAt : null,
    cancelledAt: status === 'cancelled' ? openedAt : null,
    createdAt: openedAt,
    updatedAt: openedAt,
  });
  // Laid over the record that `anEncounter` made, so that its remaining fields keep their
  // defaults.
  const notes = { ...encounter.clinicalRecord, chiefComplaint, physicalExam, diagnosis, treatmentPlan };
  return { ...encounter, clinicalRecord: notes };
}

/** Only recent work is still open; farms get theirs billed at the end of the month. */
function statusOf({ random, today }: ClinicAtWork, time: Date, isFarm: boolean): EncounterStatus {
  // The order of the checks counts. After 2.5 days any visit is still in progress; after 20 days a
  // farm's waits for its batch, while another client's is cancelled in 2 of 100 cases and
  // otherwise a quote in 1 of 10. From 90 days on only cancelled and completed remain.
  const daysAgo = (today.getTime() - time.getTime()) / DAY;
  if (daysAgo < 3) return 'in_progress';
  if (isFarm && daysAgo < 30) return 'batch_pending';
  if (random.chance(0.02)) return 'cancelled';
  return daysAgo < 90 && random.chance(0.1) ? 'quote' : 'completed';
}

/**
 * Needs only the counters, so stays can draw from the same series. If a year's last number is 41,
 * this stores and formats 42; a year not seen before starts at 1.
 */
export function nextEncounterNumber(
  { lastNumbers }: Pick<ClinicAtWork, 'lastNumbers'>,
  year: number,
): string {
  const number = (lastNumbers.get(year) ?? 0) + 1;
  lastNumbers.set(year, number);
  return formatEncounterNumber(year, number);
}

function examine(random: SeededRandom, animal: Animal): VitalSigns {
  // Temperatures are drawn in tenths, so 370 to 389 becomes 37.0 to 38.9 degrees.
  return normalizeVitalSignsEntry({
    fc: random.between(28, 64),
    fr: random.between(8, 24),
    temperature: random.between(370, 389) / 10,
    tpc: 2,
    mucosas: 'Róseas',
    hydration: 'hydrated',
    pain: 'absent',
    motility: 'Normal',
    currentWeightKg: animal.weightKg,
  });
}
