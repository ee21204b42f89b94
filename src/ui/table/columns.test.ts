/*
 * Checks which columns stay as the room shrinks, on both sides of each limit.
 */
import { expect, it } from 'vitest';
import { type Column, columnsWithin } from './columns.ts';

/**
 * Together 15 + 7 + 6 + 5 = 33 ems. Without `vaccines` 28 are needed, without `birth` too 21;
 * below that nothing fits.
 */
const COLUMNS: readonly Column<string>[] = [
  { id: 'name', title: 'Animal', width: 15, cell: (name) => name },
  { id: 'birth', title: 'Nascimento', width: 7, spare: true, cell: () => '' },
  { id: 'status', title: 'Status', width: 6, cell: () => '' },
  { id: 'vaccines', title: 'Vacinas', width: 5, spare: true, cell: () => '' },
];

it.each([
  [33, ['name', 'birth', 'status', 'vaccines']],
  [32, ['name', 'birth', 'status']],
  [21, ['name', 'status']],
  [20, []],
])('shows in %i ems the columns %j', (ems, shown) => {
  expect(columnsWithin(COLUMNS, ems).map(({ id }) => id)).toEqual(shown);
});
