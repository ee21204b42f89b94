/*
 * Generates hospital stays, most of them long finished and a fixed few still running on the last
 * day. Each stay gets an animal, a bed and an admission time first; its doses, readings and notes
 * are then laid out at regular intervals from that time. Only running stays also open an
 * encounter, which is returned beside the stays and linked to them by id and number. Encounter
 * numbers come from the counter that ordinary visits use, so the caller has to pass the same map
 * to both.
 */
import { type Hospitalization, normalizeHospitalization } from '@/clinical/model/hospitalization-record.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS } from '@/clinical/model/wards.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { User } from '@/identity/model/user.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { anEncounter } from '../records.ts';
import type { Household } from './clients.ts';
import type { SeededRandom } from './random.ts';
import type { ClinicAtWork } from './rows.ts';
import { nextEncounterNumber } from './visits.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/**
 * Ten years give 500 former stays, to which the 8 running ones are added.
 */
const STAYS_A_YEAR = 50;
/** Still in their stalls on the last day. */
const ACTIVE_STAYS = 8;

const REASONS = [
  ['Cólica com distensão abdominal', 'Deslocamento dorsal à esquerda'],
  ['Laminite aguda', 'Sobrecarga de carboidratos'],
  ['Ferida perfurante no casco', 'Artrite séptica'],
  ['Pós-operatório de orquiectomia', ''],
  ['Sinais de parto', 'Gestação de alto risco'],
] as const;

/**
 * `every` is the number of hours between two doses. It only sets the schedule and is dropped
 * before the rest is copied into each task.
 */
const DOSES = [
  { title: 'Flunixina meglumina 50 mg/mL', doseText: '1,1 mg/kg', route: 'IV', unitPrice: 48, every: 12 },
  { title: 'Ringer com lactato 1 L', doseText: '10 L', route: 'IV-CRI', unitPrice: 18.9, every: 8 },
  { title: 'Ceftiofur 1 g', doseText: '2,2 mg/kg', route: 'IM', unitPrice: 96, every: 24 },
] as const;

interface ClinicOfStays {
  random: SeededRandom;
  households: readonly Household[];
  veterinarians: readonly User[];
  years: number;
  today: Date;
  /**
   * Changed in place whenever a running stay opens its encounter.
   */
  lastNumbers: ClinicAtWork['lastNumbers'];
}

/** The animals that the clinic kept overnight, each with its doses, readings and notes. */
export function createStays(clinic: ClinicOfStays): { stays: Hospitalization[]; encounters: Encounter[] } {
  const { random, households, veterinarians, years, today } = clinic;
  const past = Math.round(years * STAYS_A_YEAR);
  const encounters: Encounter[] = [];
  const stays = Array.from({ length: past + ACTIVE_STAYS }, (_, place) => {
    // Running stays come last and have consecutive places, so the remainder below gives them
    // different beds as long as there are at least as many beds as running stays. With 500 former
    // stays and, say, 12 beds, places 500 to 507 take beds 8 to 11 and then 0 to 3.
    const isActive = place >= past;
    // Former stays begin at least 5 days back and last at most 5, so their discharge never falls
    // after `today`. Running ones began within the last three days.
    const days = isActive ? random.next() * 3 : random.between(5, years * 365);
    const admittedAt = new Date(today.getTime() - days * DAY);
    const household = random.pick(households);
    const animal = random.pick(household.animals);
    const owner = { clientId: household.client.id, clientName: household.client.name };
    // Its bill is still open; those of former stays are closed and need no record here.
    const encounter = isActive ? openVisit(clinic, admittedAt, { ...owner, animal }) : undefined;
    if (encounter) encounters.push(encounter);
    // For a former stay `encounter` is undefined, and spreading that adds no fields at all.
    return createStay(random, {
      ...owner,
      ...(encounter && { encounterId: encounter.id, encounterNumber: encounter.encounterNumber }),
      animalId: animal.id,
      animalName: animal.name,
      responsibleVet: random.pick(veterinarians).fullName,
      admittedAt,
      dischargedAt: isActive ? undefined : new Date(admittedAt.getTime() + random.between(2, 5) * DAY),
      bed: isActive ? DEFAULT_BEDS[place % DEFAULT_BEDS.length] : random.pick(DEFAULT_BEDS),
      today,
    });
  });
  return { stays, encounters };
}

function openVisit(
  clinic: ClinicOfStays,
  admittedAt: Date,
  { animal, ...owner }: { clientId: string; clientName: string; animal: Animal },
): Encounter {
  const openedAt = admittedAt.toISOString();
  return anEncounter({
    ...owner,
    id: clinic.random.id('encounter'),
    encounterNumber: nextEncounterNumber(clinic, admittedAt.getFullYear()),
    animalIds: [animal.id],
    animalNames: [animal.name],
    status: 'in_progress',
    openedAt,
    encounterDate: openedAt,
    createdAt: openedAt,
    updatedAt: openedAt,
  });
}

/**
 * Separates what `createStay` computes with from what it merely passes on. The index signature
 * lets the client, animal and encounter fields through as `unknown`, so the compiler won't notice
 * a misspelled one.
 */
interface StayPlan {
  admittedAt: Date;
  dischargedAt: Date | undefined;
  bed: (typeof DEFAULT_BEDS)[number] | undefined;
  responsibleVet: string;
  today: Date;
  [field: string]: unknown;
}

/**
 * Lays out the doses first, because the charges are derived from the finished tasks. Readings and
 * notes follow the same interval rule but stop earlier in a running stay.
 */
function createStay(random: SeededRandom, plan: StayPlan): Hospitalization {
  const { admittedAt, dischargedAt, bed, today, ...known } = plan;
  const [admissionReason, suspectedDiagnosis] = random.pick(REASONS);
  // A running stay is planned one day past `today`, so that it has doses still to come. Readings
  // and notes end at `today`, since they can't lie in the future.
  const end = dischargedAt ?? new Date(today.getTime() + DAY);
  // The first time is one full interval after admission and the last is no later than `until`. For
  // a horse admitted 30 hours ago and still here, a 12-hour dose is planned over 54 hours: at 12,
  // 24, 36 and 48. Its 4-hour readings cover 30 hours and give 7, the last at hour 28.
  const times = (every: number, until: Date) => {
    const count = Math.floor((until.getTime() - admittedAt.getTime()) / (every * HOUR));
    return Array.from({ length: count }, (_, place) =>
      new Date(admittedAt.getTime() + (place + 1) * every * HOUR).toISOString(),
    );
  };
  const now = (dischargedAt ?? today).toISOString();
  // The cutoff is drawn anew for each dose, so of two doses due at the same hour one may be given
  // and the other still open. The comparison is strict: a dose due exactly at `now` stays
  // scheduled.
  const treatmentTasks = DOSES.flatMap(({ every, ...dose }) =>
    times(every, end).map((dueAt) => ({
      ...dose,
      id: random.id('htask'),
      type: dose.route === 'IV-CRI' ? 'fluid' : 'medication',
      instructions: 'Aplicar lentamente e observar a resposta.',
      dueAt,
      // The last hour's are still to be given.
      ...(Date.parse(dueAt) < Date.parse(now) - HOUR * random.between(0, 2)
        ? { status: 'completed', completedAt: dueAt, completedBy: known.responsibleVet }
        : { status: 'scheduled' }),
      assignedTo: known.responsibleVet,
      billable: true,
      quantity: 1,
      createdAt: admittedAt.toISOString(),
      updatedAt: dueAt,
    })),
  );
  // The duplicate 'attention' in the triage list makes it come up more often. Charges are taken
  // from completed doses only, each pointing back to its task and repeating its price, so what is
  // still scheduled isn't charged.
  return normalizeHospitalization({
    ...known,
    id: random.id('hosp'),
    admissionReason,
    suspectedDiagnosis,
    triageLevel: random.pick(['routine', 'attention', 'attention', 'urgent', 'critical', 'isolation']),
    status: dischargedAt ? 'discharged' : 'in_treatment',
    ward: DEFAULT_WARDS.find(({ id }) => id === bed?.wardId),
    bed,
    admittedAt: admittedAt.toISOString(),
    ...(dischargedAt && {
      dischargedAt: dischargedAt.toISOString(),
      dischargeSummary: 'Alta clínica. Retorno em 15 dias.',
    }),
    treatmentTasks,
    vitalSigns: times(4, dischargedAt ?? today).map((recordedAt) => ({
      id: random.id('hvital'),
      recordedAt,
      recordedBy: known.responsibleVet,
      temperatureC: random.between(370, 392) / 10,
      heartRateBpm: random.between(32, 64),
      respiratoryRateRpm: random.between(10, 26),
      mucousMembrane: 'Róseas',
      hydrationStatus: 'Normal',
    })),
    clinicalNotes: times(12, dischargedAt ?? today).map((occurredAt) => ({
      id: random.id('hnote'),
      occurredAt,
      author: known.responsibleVet,
      category: 'evolution',
      text: 'Sem refluxo. Ruídos intestinais presentes nos quatro quadrantes. Segue em observação.',
    })),
    chargeCaptures: treatmentTasks
      .filter(({ status }) => status === 'completed')
      .map(({ id, title, unitPrice, dueAt }) => ({
        id: random.id('hcapture'),
        sourceTaskId: id,
        description: title,
        quantity: 1,
        unitPrice,
        capturedAt: dueAt,
        createdAt: dueAt,
      })),
    syncStatus: 'synced',
    revisionNumber: treatmentTasks.length + 1,
    createdAt: admittedAt.toISOString(),
    updatedAt: now,
  });
}
