/*
 * Pins down how stored visits and their lines are read, totalled, numbered and moved between
 * statuses. Reading comes first: the listing and lifecycle cases work on visits that
 * `normalizeEncounter` has already completed. Reading fills gaps and repairs shapes but lets
 * unknown members through, because what it returns is what the next save writes.
 */
import { expect, it } from 'vitest';
import { computeEncounterTotals } from './amounts.ts';
import { formatEncounterNumber, isListedEncounter, normalizeEncounter } from './encounter.ts';
import { normalizeEncounterItem } from './item.ts';
import { EncounterLifecycle } from './lifecycle.ts';

it('reads an encounter of an early version and keeps what it does not know', () => {
  // Mixes gaps, wrong types and unknown members. The `null` animal takes the empty name at its
  // place with it, so that ids and names stay parallel.
  const read = normalizeEncounter({
    id: 'e1::animal::a1',
    status: 'draft',
    openedAt: '2024-05-02T12:00:00.000Z',
    clinicalRecord: { diagnosis: 'Cólica', prognosis: null, coat: 'baio' },
    vitalSigns: { a1: { fc: '40', temperature: '38,5', tpc: 'dois', hydration: 2, extra: true } },
    animalIds: [null, 'a1'],
    animalNames: ['', 'Estrela'],
    kmRidden: '12',
    groupMeta: { kind: 'single', position: 2 },
    attachments: [
      { id: 'f1', storageKey: 'k1', localBlobKey: ' ', uploadError: null },
      { id: 'f2', storageKey: 'k2', uploadStatus: 'failed', pages: 3 },
    ],
    fromNewerVersion: 'kept',
  });

  // Texts are read as numbers in vital signs, "38,5" with its decimal comma included, but not in
  // `kmRidden`, where "12" becomes 0. The id makes this visit a child, although its stored
  // `groupMeta` says single.
  expect(read).toMatchObject({
    status: 'quote',
    encounterNumber: '',
    encounterDate: '2024-05-02T12:00:00.000Z',
    animalIds: ['a1'],
    animalNames: ['Estrela'],
    clientName: '',
    locationNote: '',
    clinicalRecord: { diagnosis: 'Cólica', anamnesis: '', prognosis: '', coat: 'baio' },
    vitalSigns: { a1: { fc: 40, temperature: 38.5, tpc: null, hydration: 2, pulso: '' } },
    kmRidden: 0,
    groupMeta: { kind: 'child', position: 2, childEncounterIds: [] },
    fromNewerVersion: 'kept',
  });
  // A file with a storage key but no upload status counts as uploaded; one that says it failed
  // stays failed.
  expect(read.attachments).toEqual([
    { id: 'f1', storageKey: 'k1', uploadStatus: 'uploaded' },
    { id: 'f2', storageKey: 'k2', uploadStatus: 'failed', pages: 3 },
  ]);
  // Reading has to settle at once: a visit is saved as it was read and then read again, so a
  // second pass must change nothing.
  expect(normalizeEncounter(read)).toEqual(read);
  expect(normalizeEncounter({ clinicalRecord: 'Manca' }).clinicalRecord.anamnesis).toBe('Manca');
});

it('reads a line that names no product: stock, bill and cancellation look it up', () => {
  expect(normalizeEncounterItem({ type: 'product', catalogItemId: null })).toMatchObject({
    catalogItemId: '',
  });
});

it('reads the numbers of an imported line: one more of "2" would be 21', () => {
  // Without a stored total the line is worked out as 2.5 × 2 − 1 = 4.
  const line = normalizeEncounterItem({ unitPrice: '2,5', quantity: '2', discountAmount: 1 });
  expect(line).toMatchObject({ unitPrice: 2.5, quantity: 2, totalPrice: 4 });
});

// A closed visit without a number gets "S/N" and so stays in the lists, while an open one without
// a number is a draft and stays out.
it.each([
  [{ status: 'completed', encounterNumber: null }, 'S/N'],
  [{ status: 'completed', encounterNumber: 4711 }, '4711'],
  [{ status: 'in_progress', encounterNumber: '' }, ''],
])('lists %j by its number, "%s"', (row, number) => {
  const visit = normalizeEncounter(row);
  expect(visit.encounterNumber).toBe(number);
  // The database is asked with its rows as they lie there.
  expect([visit, { ...visit, ...row }].map(isListedEncounter)).toEqual([number !== '', number !== '']);
});

// A cancellation date outweighs a completion date. An unknown status passes unchanged, since
// replacing it would overwrite it with the next save.
it.each([
  [{ completedAt: '2024-05-02' }, 'completed'],
  [{ completedAt: '2024-05-02', cancelledAt: '2024-05-03' }, 'cancelled'],
  [{ status: null }, 'in_progress'],
  [{ status: 'of_a_newer_version' }, 'of_a_newer_version'],
])('reads the status of %j as %s', (visit, status) => {
  expect(normalizeEncounter(visit).status).toBe(status);
});

// A stored total wins over the computed one: 7 stays, though 2.5 × 3 is 7.5. A discount above the
// price leaves the line negative, 7.5 − 10 = −2.5.
it.each([
  [{ unitPrice: 2.5, quantity: 3, discountAmount: 1 }, 6.5],
  [{ unitPrice: 2.5, quantity: 3, discountAmount: 10 }, -2.5],
  [{ unitPrice: 2.5, quantity: 3, totalPrice: 7 }, 7],
])('reads the total of the line %j as %s', (line, total) => {
  expect(normalizeEncounterItem(line)).toMatchObject({
    ...line,
    totalPrice: total,
    inventoryConsumedQuantity: 0,
  });
});

// The discount lowers only the subtotal, down to zero at most, and the kilometres are added after
// it: 150 off 100 still leaves 12 × 2.5 = 30 to pay. The binary value of 1.005 lies just below the
// half cent, so it rounds to 1.
it.each([
  [100, 10, 'percent', 12, 2.5, { discountApplied: 10, kmCharge: 30, total: 120 }],
  [100, 150, 'value', 12, 2.5, { discountApplied: 150, kmCharge: 30, total: 30 }],
  [100, -5, 'value', -3, 2.5, { discountApplied: 0, kmCharge: 0, total: 100 }],
  [1.005, 0, 'value', 0, 0, { discountApplied: 0, kmCharge: 0, total: 1 }],
] as const)('totals %s less %s (%s) with %s km at %s', (subtotal, discount, type, km, rate, totals) => {
  expect(computeEncounterTotals(subtotal, discount, type, km, rate)).toEqual(totals);
});

it('never shortens an encounter number', () => {
  expect(formatEncounterNumber(7, 3)).toBe('ATD-0007-00003');
  // Padding only fills up to five digits, so a six-digit sequence keeps all of them.
  expect(formatEncounterNumber(2026, 100000)).toBe('ATD-2026-100000');
});

it('moves only along the allowed transitions, whatever a patch says', () => {
  const waiting = normalizeEncounter({
    status: 'batch_pending',
    isBatchClose: true,
    batchCloseGroupId: 'b1',
  });
  // The patch carries a status of its own, which must lose against the requested one, while its
  // other fields are taken over.
  const started = EncounterLifecycle.transitionStatus(waiting, 'in_progress', {
    status: 'quote',
    updatedAt: 'now',
  });

  expect(started).toMatchObject({ status: 'in_progress', updatedAt: 'now', batchCloseGroupId: 'b1' });
  // Staying in the same status is no transition either, so it throws like any other move that
  // isn't listed.
  expect(() => EncounterLifecycle.transitionStatus(waiting, 'batch_pending')).toThrow(
    'Transição de status inválida: batch_pending → batch_pending. Transições permitidas a partir de "batch_pending": [in_progress, completed, batch_finalized, cancelled].',
  );
  // Cancelling takes the visit out of its batch, whereas the move to `in_progress` above kept the
  // group id.
  const cancelled = EncounterLifecycle.cancel(waiting, 'now');
  expect(cancelled).toMatchObject({ isBatchClose: false, batchCloseGroupId: null, cancelledAt: 'now' });
  expect(() => EncounterLifecycle.transitionStatus(cancelled, 'in_progress')).toThrow(
    'a partir de "cancelled": [].',
  );
});
