/*
 * Pins down the lines that describe a conflict: which fields count as different, how values are
 * written, and where values and lists are cut.
 */
import { expect, it } from 'vitest';
import { describeConflictFieldDiffs } from './conflict-description.ts';

const differ = (localRecord: object, remoteRecord: object | null) =>
  describeConflictFieldDiffs({
    localRecord: { ...localRecord },
    remoteRecord: remoteRecord && { ...remoteRecord },
  });

it('says in which fields the two versions differ', () => {
  // Notes are null here and missing on the other side, which counts as equal. A weight of 0 is a
  // value and must not turn into the dash.
  const local = {
    name: 'Trovão',
    updatedAt: '1',
    notes: null,
    weight: 0,
    tags: ['a'],
    breed: 'Crioulo',
    same: { a: 1 },
  };
  const remote = { name: 'Raio', updatedAt: '2', weight: 480, tags: [], same: { a: 1 } };

  expect(differ(local, remote)).toEqual([
    'breed: "Crioulo" → "—"',
    'name: "Trovão" → "Raio"',
    'tags: "["a"]" → "[]"',
    'weight: "0" → "480"',
  ]);
  expect(differ({ updatedAt: '1', hlcUpdatedAt: 'x' }, null)).toEqual([]);
});

it('keeps long values and long lists short', () => {
  // Sixty characters still fit; of 61 the first 57 remain, followed by the ellipsis.
  expect(differ({ notes: 'x'.repeat(60) }, { notes: 'y'.repeat(61) })).toEqual([
    `notes: "${'x'.repeat(60)}" → "${'y'.repeat(57)}…"`,
  ]);
  // Seven fields differ. They are sorted before the list is cut to six, so "g" is dropped although
  // it came first.
  const lines = differ({ g: 1, f: 1, e: 1, d: 1, c: 1, b: 1, a: 1 }, {});
  expect(lines.map((line) => line[0]).join('')).toBe('abcdef');
});
