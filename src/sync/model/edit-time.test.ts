/*
 * Checks the time of an edit against a fixed clock. Ahead of it, 14:00:00.000 becomes
 * 14:00:00.251: one millisecond more, plus the clock's own 250.
 */
import { expect, it } from 'vitest';
import { timeOfEdit } from './edit-time.ts';

it.each([
  ['is that of the clock', '2026-03-10T12:00:00.000Z', '2026-03-10T13:00:00.250Z'],
  [
    'follows a version that another device dated ahead of it',
    '2026-03-10T14:00:00.000Z',
    '2026-03-10T14:00:00.251Z',
  ],
  ['does not go by a date that cannot be read', 'ontem', '2026-03-10T13:00:00.250Z'],
])('%s', (_, updatedAt, time) => {
  expect(timeOfEdit({ updatedAt }, '2026-03-10T13:00:00.250Z')).toBe(time);
});
