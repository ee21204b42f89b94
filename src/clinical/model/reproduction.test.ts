/*
 * Checks the date arithmetic of a gestation, the season that a new record starts with, and how an
 * incomplete stored record is filled in. The day counts assume a local zone three hours behind
 * UTC.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  computeExpectedFoalingDate,
  createEmptyReproductionFicha,
  gestationDays,
  normalizeReproductionFicha,
} from './reproduction.ts';

it('expects the foal 340 days after the ovulation', () => {
  // 296 days lead from 10 March to 31 December, and 44 more to 13 February.
  expect(computeExpectedFoalingDate('2025-03-10')).toBe('2026-02-13T00:00:00.000Z');
  expect(computeExpectedFoalingDate('')).toBe('');
});

// Half an hour decides the first two rows: 03:00 UTC is local midnight. In the third the clock is
// only two hours behind, so 02:30 UTC is already 1 December: 31 + 30 = 61 days.
it.each([
  ['2025-03-10', '2026-02-13T02:30:00.000Z', 339], // 23:30 of the 12th in the stable
  ['2025-03-10', '2026-02-13T03:00:00.000Z', 340],
  ['2018-10-01', '2018-12-01T02:30:00.000Z', 61], // clocks went forward on the way
  ['', '2026-02-13T03:00:00.000Z', 0],
])('counts a gestation from %s to the foaling at %s as %d days', (start, foaling, days) => {
  expect(gestationDays(start, foaling)).toBe(days);
});

// The season turns in July: January still belongs to the one begun the year before.
it.each([
  ['2026-11-20T12:00:00.000Z', '2026/2027'],
  ['2027-01-02T12:00:00.000Z', '2026/2027'],
  ['2027-07-01T12:00:00.000Z', '2027/2028'],
])('starts a record on %s with the mare and the season %s', (now, temporada) => {
  // Registered before the clock is faked, so the real one comes back even when the expectation
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  expect(createEmptyReproductionFicha('a1', 'Lua')).toMatchObject({
    animalId: 'a1',
    animalNome: 'Lua',
    temporada,
    status: 'vazia',
    syncStatus: 'pending_create',
    coberturas: [],
    parto: null,
  });
});

it('reads a record that the server sent without its lists, and the misspelt fields as they are', () => {
  const ficha = normalizeReproductionFicha({
    id: 'r1',
    coberturas: [{ egruaId: 'a1', eguraNome: 'Lua', motilidade: 70 }, null],
    parto: { egruaId: 'a1' },
  });
  expect(ficha).toMatchObject({ exames: [], protocolosHormonais: [], updatedAt: '' });
  // The `null` entry is dropped rather than filled in.
  expect(ficha.coberturas).toHaveLength(1);
  expect(ficha.coberturas[0]).toMatchObject({
    egruaId: 'a1',
    eguraNome: 'Lua',
    motilidade: 70,
    morfologia: null,
  });
  expect(ficha.parto).toMatchObject({ egruaId: 'a1', diasGestacao: 0, pesoNascimento: null });
});
