/*
 * Checks the rules for hospital stays, their treatment tasks, dose schedules, wards and beds. Raw
 * records pass through the normalizers first, so each case also relies on the defaults those fill
 * in. Time is handed to the functions as an argument, mostly the fixed noon in `AT`, so no clock
 * has to be faked.
 */
import { describe, expect, it } from 'vitest';
import { placeIn } from './admission-form.ts';
import { buildDoseSchedule } from './dose-schedule.ts';
import {
  assertNoOtherActiveHospitalization,
  hospitalizationStatusLabel,
  isBedOccupied,
  summarizeHospitalizations,
  validateHospitalizationAdmission,
} from './hospitalization.ts';
import { normalizeHospitalizationList } from './hospitalization-record.ts';
import { withDischarge } from './stay-acts.ts';
import {
  countDelayedTasks,
  describeDose,
  getNextDueTask,
  listTasksDueWithin,
  normalizeTreatmentTask,
  resolveTaskStatus,
} from './treatment-task.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS, normalizeBedList, normalizeWardList, validateBed } from './wards.ts';

const AT = '2026-03-05T12:00:00.000Z';

/**
 * The record is spread last and can override any default. Ids follow the position, so the first
 * stay is `h0`, which a test below passes as the stay's own id.
 */
function stays(...records: object[]) {
  return normalizeHospitalizationList(
    records.map((record, index) => ({
      id: `h${index}`,
      animalId: 'a1',
      clientId: 'c1',
      updatedAt: AT,
      ...record,
    })),
  );
}

describe('stays as the server sent them', () => {
  it('read whole, so that the board opens, and lose nothing that a newer version added', () => {
    const [stay, ...others] = normalizeHospitalizationList([
      {
        id: 'h1',
        animalId: 'a1',
        clientId: 'c1',
        updatedAt: AT,
        vitalSigns: [{ temperatureC: '38,4', painScore: null }],
        clinicalNotes: 'x',
        diet: 'feno',
        status: 'transferred',
      },
      { id: 'h2', animalId: 'a1', updatedAt: AT },
      null,
    ]);
    // The record without a `clientId` and the `null` are both dropped, while the rest of the list
    // is still read.
    expect(others).toEqual([]);
    // "38,4" with its comma becomes 38.4, and notes that are not a list become an empty one. The
    // unknown field `diet` and the unknown status stay as they came.
    expect(stay).toMatchObject({
      schemaVersion: 1,
      bed: { id: '', label: '' },
      ward: { id: '', name: '' },
      admittedAt: '',
      vitalSigns: [{ id: 'hvital_1', recordedAt: '', recordedBy: '', temperatureC: 38.4 }],
      clinicalNotes: [],
      treatmentTasks: [],
      diet: 'feno',
      status: 'transferred',
    });
    // A status without a label shows as empty text instead of failing.
    expect(stay && hospitalizationStatusLabel(stay.status)).toBe('');
    expect(normalizeHospitalizationList({})).toEqual([]);
  });
});

describe('an active stay', () => {
  const bed = { id: 'bed_1', wardId: 'w1', label: 'Baia H-01' };

  it.each([
    ['admitted', true],
    ['in_treatment', true],
    ['ready_for_discharge', true],
    ['discharged', false],
    ['cancelled', false],
    ['transferred', false], // only a newer version knows it
  ])('that is %s holds its bed and its animal: %s', (status, isHeld) => {
    const list = stays({ status, bed });
    const admit = () => assertNoOtherActiveHospitalization(list, 'a1');
    expect(isBedOccupied('bed_1', list)).toBe(isHeld);
    if (isHeld) expect(admit).toThrow('Animal já possui internação ativa em Baia H-01. Finalize');
    else expect(admit).not.toThrow();
    // With its own id given, the stay does not count against itself; otherwise no change to an
    // active stay could pass this check.
    expect(() => assertNoOtherActiveHospitalization(list, 'a1', 'h0')).not.toThrow();
  });

  it('alone counts in the summary', () => {
    const late = { id: 't1', dueAt: '2026-03-05T11:00:00.000Z' };
    // None of the first stay's fields gives a status, so it counts as active by default. Its two
    // late tasks share one id and are still counted twice.
    const list = stays(
      { triageLevel: 'urgent', isolationRequired: true, treatmentTasks: [late, late] },
      { triageLevel: 'critical', status: 'ready_for_discharge' },
      { triageLevel: 'critical', status: 'discharged', treatmentTasks: [late] },
    );
    // "Urgent" counts as critical too, hence 2. The discharged stay adds nothing, neither its
    // triage level nor its late task.
    expect(summarizeHospitalizations(list, AT)).toEqual({
      activeCount: 2,
      criticalCount: 2,
      isolationCount: 1,
      delayedTasksCount: 2,
      readyForDischargeCount: 1,
    });
  });
});

it('keeps the day on which an animal left when its summary is mended later', () => {
  const [left] = stays({ status: 'discharged', dischargedAt: AT, dischargeSummary: 'Alta clinica' });
  if (!left) throw new Error();
  // The day of discharge is already set and must survive. This call and the repeated one below
  // leave a single clinical note between them, as the trailing space makes no difference.
  const mended = withDischarge(left, 'Alta clínica', 'Ana');
  expect(mended).toMatchObject({ dischargedAt: AT, dischargeSummary: 'Alta clínica' });
  // A second tap says nothing new.
  expect(withDischarge(mended, 'Alta clínica ', 'Ana').clinicalNotes).toHaveLength(1);
});

it('names what an admission lacks, the first field of the form first', () => {
  // A client id of one space counts as blank. The empty client name and suspected diagnosis bring
  // no error, because the check looks at the ids and not at the names.
  const errors = validateHospitalizationAdmission({
    animalId: 'a1',
    animalName: 'Lua',
    clientId: ' ',
    clientName: '',
    responsibleVet: 'Ana',
    admissionReason: 'Cólica',
    suspectedDiagnosis: '',
    triageLevel: 'urgent',
    ward: { id: 'w1', name: 'UTI', type: 'icu' },
    bed: { id: '', wardId: '', label: '', status: 'available' },
    isolationRequired: false,
    admittedAt: AT,
  });
  // `Object.values` follows the order in which the errors were added, so this also pins their
  // order.
  expect(Object.values(errors)).toEqual(['Proprietário obrigatório.', 'Baia/leito obrigatório.']);
});

describe('treatment tasks', () => {
  const task = (dueAt: string, status = 'scheduled') => normalizeTreatmentTask({ id: dueAt, dueAt, status });

  // The window for "due" is thirty minutes with both ends included: 12:00 and 12:30 are due, 12:31
  // is not yet, and 11:59 is late. A completed task keeps its status however old it is.
  it.each([
    ['2026-03-05T11:59:00.000Z', 'scheduled', 'delayed'],
    ['2026-03-05T12:00:00.000Z', 'scheduled', 'due'],
    ['2026-03-05T12:30:00.000Z', 'scheduled', 'due'],
    ['2026-03-05T12:31:00.000Z', 'scheduled', 'scheduled'],
    ['2026-03-05T11:00:00.000Z', 'completed', 'completed'],
  ])('due at %s and stored as %s are %s at noon', (dueAt, stored, status) => {
    expect(resolveTaskStatus(task(dueAt, stored), AT)).toBe(status);
  });

  // The quantity is added only where the text doesn't already say it: "10 mL" with 10 stays alone,
  // with 5 both are shown. An amount per kg is a rate, so the 960 mL to give follow it. The dot in
  // "1.000" groups thousands, which makes it equal to 1000.
  it.each([
    ['10 mL', 10, '10 mL · IV'],
    ['10 mL', 5, '10 mL · 5 mL · IV'],
    ['10 mL bem lento', 10, '10 mL bem lento · IV'],
    ['2 mL por kg', 960, '2 mL por kg · 960 mL · IV'],
    ['1.000 mL', 1000, '1.000 mL · IV'],
    ['1,1 mg/kg', 1, '1,1 mg/kg · IV'],
    ['1,1 mg/kg', 10.5, '1,1 mg/kg · 10,5 mL · IV'],
    ['2 mL/kg', 960, '2 mL/kg · 960 mL · IV'],
    ['', 10, '10 mL · IV'],
  ])('say how much to give: of %j and %d mL, %s', (doseText, quantity, shown) => {
    const dose = normalizeTreatmentTask({ doseText, quantity, unit: 'mL', route: 'IV' });
    expect(describeDose(dose)).toBe(shown);
  });

  // The quantity is 1.5 in each row, but appears only beside the dose in mg counted in CP.
  it.each([
    ['0,5 mL', 'FR', '0,5 mL'],
    ['2 UI', 'FR', '2 UI'],
    ['2 un', 'UN', '2 un'],
    ['500 mg', 'CP', '500 mg · 1,5 CP'],
  ])('leave to the shelf what part of a bottle is given: of "%s" by the %s, %s', (doseText, unit, shown) => {
    expect(describeDose(normalizeTreatmentTask({ doseText, quantity: 1.5, unit }))).toBe(shown);
  });

  it('are listed by time, with every overdue one, and without those that are done', () => {
    const plan = {
      treatmentTasks: [
        task('2026-03-06T13:00:00.000Z'),
        task('2026-03-06T12:00:00.000Z'),
        task('2026-01-01T12:00:00.000Z'),
        task('2025-01-01T12:00:00.000Z', 'cancelled'),
      ],
    };
    // The cancelled task is the oldest and is passed over; the overdue one of January comes before
    // those still ahead.
    expect(getNextDueTask(plan)?.dueAt).toBe('2026-01-01T12:00:00.000Z');
    expect(countDelayedTasks(plan, AT)).toBe(1);
    // The window reaches 24 hours past `AT`, its end included: 12:00 on the next day is listed,
    // 13:00 is not.
    expect(listTasksDueWithin(plan, AT).map(({ dueAt }) => dueAt)).toEqual([
      '2026-01-01T12:00:00.000Z',
      '2026-03-06T12:00:00.000Z',
    ]);
  });
});

describe('a prescription', () => {
  // Twenty days at four doses would make 80, and three days of hourly doses 72; both stop at 60.
  // An interval of 0 is raised to one hour, while `null` gives a single dose.
  it.each([
    ['bid', 3, undefined, 6, 12],
    ['tid', 3, undefined, 9, 8],
    ['qid', 20, undefined, 60, 6],
    ['custom', 3, 0, 60, 1],
    ['custom', 2, 36.9, 1, 0],
    ['custom', 3, null, 1, 0],
    ['sid', undefined, undefined, 1, 0],
  ] as const)(
    '%s for %s days, every %s hours, makes %d doses %d hours apart',
    (frequency, days, interval, count, gap) => {
      const doses = buildDoseSchedule(AT, frequency, days, interval);
      expect(doses).toHaveLength(count);
      expect(doses[0]).toBe(AT);
      // Rows with one dose have no gap to measure, so their 0 is not checked.
      if (doses[1]) expect(Date.parse(doses[1]) - Date.parse(AT)).toBe(gap * 3_600_000);
    },
  );

  it('without a readable start makes none', () => {
    expect(buildDoseSchedule('', 'once', 1, undefined)).toEqual([]);
    expect(buildDoseSchedule('', 'bid', 1, undefined)).toEqual([]);
  });
});

describe('wards and beds', () => {
  it('stand on the defaults until the clinic has its own', () => {
    expect(normalizeWardList(undefined)).toEqual(DEFAULT_WARDS);
    // A bed without a ward is dropped, and a list left empty by that falls back to the defaults.
    expect(normalizeBedList([{ label: 'sem setor' }])).toEqual(DEFAULT_BEDS);
    // One usable ward is enough to replace the defaults. `w2` has no name and is dropped.
    expect(normalizeWardList([{ id: 'w1', name: 'Haras', type: 'paddock' }, { id: 'w2' }])).toHaveLength(1);
  });

  it('offer a new patient no stall that has one', () => {
    const places = { wards: DEFAULT_WARDS, beds: DEFAULT_BEDS };
    // Neither stay gives a status, so both count as active and hold their beds.
    const taken = stays({ bed: { id: 'bed_hospital_01' } }, { bed: { id: 'bed_uti_01' } });
    expect(placeIn(places, taken, 'ward_hospital').bedId).toBe('bed_hospital_02');
    // An empty bed id means that the ward has no free place to offer.
    expect(placeIn(places, taken, 'ward_uti').bedId).toBe('');
  });

  it('refuse a bed whose ward is gone', () => {
    const wards = normalizeWardList(undefined);
    // Both fields are wrong here, and the label is reported first.
    expect(validateBed({ label: ' ', wardId: '' }, wards)).toBe('Identificação da baia/leito obrigatória.');
    expect(validateBed({ label: 'H-03', wardId: 'w9' }, wards)).toBe('Setor informado não existe.');
    expect(validateBed({ label: 'H-03', wardId: 'ward_uti' }, wards)).toBeNull();
  });
});
