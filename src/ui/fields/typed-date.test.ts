/*
 * Pins down how typed dates are read, completed, written and separated while typing. Reading gives
 * ISO text, or an empty string for whatever isn't a whole, real date. The cases cover both
 * finished text and the states in between, since a field holds either.
 */
import { describe, expect, it } from 'vitest';
import { addDateSeparators, keepTime, readTypedDate, writeTypedDate } from './typed-date.ts';

describe('readTypedDate', () => {
  it.each([
    ['12/03/2026', '2026-03-12'],
    ['1/3/2026', '2026-03-01'],
    ['12032026', '2026-03-12'],
    ['2026-03-12', '2026-03-12'],
    // Still being typed: it may become 2026.
    ['12/03/20', ''],
    ['12/03', ''],
    ['31/02/2026', ''],
    ['12/13/2026', ''],
    ['12/03/0206', ''],
    ['12/03/9026', ''],
    ['amanhã', ''],
  ])('reads %j as %j', (typed, date) => {
    expect(readTypedDate(typed, false)).toBe(date);
  });

  // The third argument is the year to complete from; without it "12/03/20" above stays unread.
  // Seen from 2026, 46 becomes 2046 but 98 goes back to 1998.
  it.each([
    ['12/03/26', '2026-03-12'],
    ['120346', '2046-03-12'],
    ['12/03/98', '1998-03-12'],
  ])('completes the year of %j once it is left', (typed, date) => {
    expect(readTypedDate(typed, false, 2026)).toBe(date);
  });

  // The first complete time after the date counts, and a leftover behind it is dropped: "07:30
  // 18:00" gives 07:30.
  it.each([
    ['12/03/2026 07:30', '2026-03-12T07:30'],
    ['12/03/2026 7:30', '2026-03-12T07:30'],
    ['2026-03-12T07:30', '2026-03-12T07:30'],
    // Typed over the date alone.
    ['120320260730 18:00', '2026-03-12T07:30'],
    ['12/03/2026 07:30 18:00', '2026-03-12T07:30'],
    // "1403 0800", typed over the time alone.
    ['12/03/2026 14:03 0800', ''],
    ['12/03/2026', ''],
    ['12/03/2026 24:10', ''],
  ])('reads the moment %j as %j', (typed, moment) => {
    expect(readTypedDate(typed, true)).toBe(moment);
  });
});

it('writes a stored date the Brazilian way', () => {
  expect(['2026-03-12', '2026-03-12T07:30:00', ''].map(writeTypedDate)).toEqual([
    '12/03/2026',
    '12/03/2026 07:30',
    '',
  ]);
});

// The stored time is added only to a finished date that has none of its own; "14/03" and an empty
// text stay as they are.
it('keeps the time of a moment whose date alone is typed anew', () => {
  const keep = (typed: string) => keepTime(typed, '2026-03-12T07:30');
  expect(['14/03/2026', '14/03/26', '14/03/2026 18:00', '14/03', ''].map(keep)).toEqual([
    '14/03/2026 07:30',
    '14/03/26 07:30',
    '14/03/2026 18:00',
    '14/03',
    '',
  ]);
  // With no stored moment there is no time to add.
  expect(keepTime('14/03/2026', '')).toBe('14/03/2026');
});

it('lets a date be typed on a number pad, and with what people put between its numbers', () => {
  for (const keys of ['12032026', '12/03/2026', '12.03.2026', '12-03-2026']) {
    // Fed key by key, as the separators must come out right after each one and not be doubled when
    // typed.
    const typed = [...keys].reduce((text, key) => addDateSeparators(text + key), '');
    expect(typed).toBe('12/03/2026');
  }
  for (const keys of ['120320260730', '12/03/2026 07:30']) {
    // Also where only the time was marked to be replaced.
    for (const start of ['', '01/01/2026 ']) {
      // Starting from "01/01/2026 ", a full date typed in the time's place must push out the old
      // date.
      const typed = [...keys].reduce((text, key) => addDateSeparators(text + key, true), start);
      expect(typed).toBe('12/03/2026 07:30');
    }
  }
});
