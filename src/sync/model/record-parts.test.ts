/*
 * Plays out two versions of one visit meeting, either in a form (`layChangesOver`) or between
 * devices (`mergeVersions`). The same table of meetings runs through both, so the two ways have to
 * agree. The later cases cover texts that cross, and stamps that are coarser than today's parts.
 */
import { expect, it } from 'vitest';
import { answer } from '@/lib/refusal.ts';
import {
  layChangesOver,
  listCrossedTexts,
  mergeVersions,
  type RecordParts,
  stampParts,
} from './record-parts.ts';

interface Visit {
  km: number;
  detours: { id: string; km: number }[];
  status: string;
  closedAt: string;
  notes: Record<string, string>;
  signs: Record<string, Record<string, string>>;
  files: { id: string }[];
  horses: string[];
  fieldHlc?: Record<string, string>;
}

/**
 * `km` contains what the detours add. 7 with a detour of 4 and 5 with one of 2 both leave 3, so
 * the meeting gives 3 + 2 + 4 = 9.
 */
const PARTS: RecordParts = {
  entries: ['notes', 'signs', 'files', 'horses', 'detours'],
  sums: { of: 'detours', fields: ['km'] },
  texts: ['notes'],
  together: [['status', 'closedAt']],
};
const OPENED: Visit = {
  km: 3,
  detours: [],
  status: 'open',
  closedAt: '',
  notes: { exam: '', history: 'Mancando' },
  signs: {},
  files: [{ id: 'a' }, { id: 'b' }],
  horses: ['a', 'b'],
};

/** What two people make of the same visit. */
const MEETINGS: readonly [string, Partial<Visit>, Partial<Visit>, Partial<Visit>][] = [
  ['different fields', { km: 7 }, { notes: { exam: 'Casco quente', history: 'Mancando' } }, { km: 7 }],
  [
    'first signs of one horse',
    { signs: { estrela: { pulse: '40', heat: '' } } },
    { signs: { estrela: { pulse: '', heat: '38,5' } } },
    { signs: { estrela: { pulse: '40', heat: '38,5' } } },
  ],
  [
    'a file and a horse added, and others removed',
    { files: [{ id: 'a' }, { id: 'b' }, { id: 'c' }], horses: ['a', 'b', 'c'] },
    { files: [{ id: 'b' }], horses: ['b'] },
    { files: [{ id: 'b' }, { id: 'c' }], horses: ['b', 'c'] },
  ],
  [
    'what both added to one number',
    { km: 7, detours: [{ id: 'a', km: 4 }] },
    { km: 5, detours: [{ id: 'b', km: 2 }] },
    {
      km: 9,
      detours: [
        { id: 'b', km: 2 },
        { id: 'a', km: 4 },
      ],
    },
  ],
  [
    'fields that belong together',
    { status: 'closed', closedAt: '12:00' },
    { km: 4 },
    { status: 'closed', closedAt: '12:00', km: 4 },
  ],
];

it.each(MEETINGS)('keeps what two windows wrote: %s', (_, typed, stored, expected) => {
  const laid = layChangesOver(
    { ...OPENED, ...stored },
    { opened: OPENED, typed: { ...OPENED, ...typed } },
    PARTS,
  );
  // A case names just what differs from the stored side; its other fields have to survive as they
  // were stored.
  expect(laid).toMatchObject({ ...stored, ...expected });
});

it.each(MEETINGS)('keeps what two devices wrote, whichever is later: %s', (_, one, other, expected) => {
  for (const [first, second] of [
    ['1:0:phone', '2:0:desk'],
    ['2:0:phone', '1:0:desk'],
  ] as const) {
    // Both start from the same unstamped visit, and each edit stamps what it changed. A part that
    // one side alone touched therefore wins in both rounds, even with the earlier stamp.
    const [own, servers] = [edit(OPENED, one, first), edit(OPENED, other, second)];
    expect(mergeVersions(own, servers, PARTS)).toMatchObject({ ...other, ...expected });
  }
});

it('refuses once to replace a text that came while the form was open', async () => {
  const stored = { ...OPENED, notes: { exam: '', history: 'Mancando há dois dias' } };
  const typed = { ...OPENED, notes: { exam: 'Febre', history: 'Caiu' } };
  const outcome = await answer(async () => layChangesOver(stored, { opened: OPENED, typed }, PARTS));
  // `exam` passes, as it was still empty in the stored visit; `history` had changed there since
  // the form was opened.
  expect(outcome).toMatchObject({
    errors: { 'notes.history': 'Outra pessoa escreveu aqui: Mancando há dois dias' },
  });
  // With the stored visit as the opened one, the other person's text counts as read, and the typed
  // one may replace it.
  expect(layChangesOver(stored, { opened: stored, typed }, PARTS).notes).toEqual(typed.notes);
});

it('takes what was written on top of the other version, although its clock was behind', () => {
  const servers = edit(OPENED, { notes: { exam: '', history: 'Febre' } }, '9:0:desk');
  const own = edit(servers, { notes: { exam: '', history: 'Febre, 39,5' } }, '9:1:phone');
  expect(mergeVersions(own, servers, PARTS).notes).toMatchObject({ history: 'Febre, 39,5' });
  expect(listCrossedTexts(own, servers, PARTS)).toEqual([]);

  // This edit starts from the opened visit, not from the server's version, so neither side has
  // seen the other's text. It is listed although the stamps differ in age.
  const unseen = edit(OPENED, { notes: { exam: '', history: 'Cólica' } }, '3:0:phone');
  expect(listCrossedTexts(unseen, servers, PARTS)).toEqual(['notes.history']);
});

it('keeps what an earlier program changed in a table that it stamped as one', () => {
  // Without entries, a new pulse stamps `signs` as a whole and not `signs.estrela.pulse`. The
  // pulse then ties on both sides, and the merge has to climb to the stamp of `signs` to find the
  // phone's 44.
  const asOne = { ...PARTS, entries: [] };
  const stored = edit(OPENED, { signs: { estrela: { pulse: '40' } } }, '1:0:desk');
  const changed = { ...stored, signs: { estrela: { pulse: '44' } } };
  const phones = { ...changed, fieldHlc: stampParts(stored, changed, asOne, '2:0:phone') };
  const desks = edit(stored, { km: 7 }, '3:0:desk');
  const both = { signs: { estrela: { pulse: '44' } }, km: 7 };
  expect(mergeVersions(phones, desks, PARTS)).toMatchObject(both);
  expect(mergeVersions(desks, phones, PARTS)).toMatchObject(both);
});

/**
 * The change replaces whole fields: a table has to be given with all its entries, or those left
 * out count as removed. Stamps already on the stored version are carried on, which is how one edit
 * can build on another.
 */
function edit(stored: Visit, change: Partial<Visit>, stamp: string): Visit {
  const changed = { ...stored, ...change };
  return { ...changed, fieldHlc: stampParts(stored, changed, PARTS, stamp) };
}
