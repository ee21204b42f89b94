/*
 * Checks whether an animal takes its weight from a visit or from the register, where the foal
 * stands at 50 kg. Whichever was set last wins, so each case differs in the dates of its visits
 * and in the stamps of when a weight was typed.
 */
import { anAnimal, anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { withLastWeight } from './last-weighing.ts';

const weighed = (encounterDate: string, currentWeightKg: number | null, status = 'completed') =>
  normalizeEncounter({ ...anEncounter(), status, encounterDate, vitalSigns: { foal: { currentWeightKg } } });
const march = weighed('2026-03-01T22:30:00', 90);
const april = weighed('2026-04-01T12:00:00.000Z', 120);
/**
 * The reader parses digits up to the first colon, so the padded milliseconds come back as the same
 * number.
 */
const stampOf = (time: string) => `${String(Date.parse(time)).padStart(15, '0')}:00000:phone`;
const changedAt = (day: string) => ({ weightKg: stampOf(day) });
const typedAt = (time: string) => ({
  ...april,
  fieldHlc: { 'vitalSigns.foal.currentWeightKg': stampOf(time) },
});

// A stamp of the visit's own day counts as the time of weighing: 13:00 beats 12:30. One typed on 1
// May for the visit of 1 April counts as 1 April, which the register's 15 April beats.
it.each([
  ['the last visit', [march, april], undefined, 120],
  ['the last visit that weighed it', [weighed('2026-05-01', null), march], undefined, 90],
  ['no cancelled visit', [march, weighed('2026-05-01', 900, 'cancelled')], undefined, 90],
  ['the register, where it was typed since', [march, april], changedAt('2026-04-02'), 50],
  ['a visit after that', [march, april], changedAt('2026-03-15'), 120],
  [
    'the scales, stepped on after it was guessed',
    [typedAt('2026-04-01T13:00:00Z')],
    changedAt('2026-04-01T12:30:00Z'),
    120,
  ],
  ['the register, where an old visit is entered late', [typedAt('2026-05-01')], changedAt('2026-04-15'), 50],
  ['the register, where nobody weighed it since', [], undefined, 50],
])('takes the weight of %s', (_case, visits, fieldHlc, weightKg) => {
  const foal = anAnimal({ id: 'foal', weightKg: 50, ...(fieldHlc && { fieldHlc }) });
  expect(withLastWeight(foal, visits).weightKg).toBe(weightKg);
});
