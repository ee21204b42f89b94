/*
 * Checks the field clock through its stamps alone, with a faked date and a stubbed string storage.
 * The clock keeps its state in that storage between calls, so a test sets up a past by writing the
 * state there before it draws a stamp.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { defaultFieldClock, HLC_STATE_STORAGE_KEY } from './clock.ts';
import { DEVICE_ID_STORAGE_KEY } from './device-values.ts';

/**
 * Months count from zero: this is 5 March 2026, 15:00 UTC, or 1772722800000 in the stamps.
 */
const NOON = Date.UTC(2026, 2, 5, 15);
const HOUR = 3_600_000;
let storage: Map<string, string>;

beforeEach(() => {
  // Only `Date` is faked; timers and promises run as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: NOON });
  storage = stubStringStorage();
  storage.set(DEVICE_ID_STORAGE_KEY, 'device-a');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('keeps stamps rising as texts while the wall clock stands still or is set back', () => {
  const stamps = [defaultFieldClock.stamp(), defaultFieldClock.stamp()];
  vi.setSystemTime(NOON - HOUR);
  stamps.push(defaultFieldClock.stamp());
  vi.setSystemTime(NOON + 1);
  stamps.push(defaultFieldClock.stamp());

  // The hour set back keeps the old time and raises the counter to 2; one millisecond past noon
  // starts it at 0 again.
  expect(stamps).toEqual([
    '001772722800000:00000:device-a',
    '001772722800000:00001:device-a',
    '001772722800000:00002:device-a',
    '001772722800001:00000:device-a',
  ]);
  expect(stamps.toSorted()).toEqual(stamps);
});

// In turn: a time stored as text instead of a number, text that is no JSON, and JSON that is no
// object.
it.each(['{"physical":"1772722800000","logical":3}', 'not json', 'null'])(
  'starts anew from the unreadable state %s',
  (stored) => {
    storage.set(HLC_STATE_STORAGE_KEY, stored);
    expect(defaultFieldClock.stamp()).toBe('001772722800000:00000:device-a');
  },
);

it('carries on from the stored time under the present device id', () => {
  storage.set(
    HLC_STATE_STORAGE_KEY,
    JSON.stringify({ physical: NOON + HOUR, logical: 7, nodeId: 'device-b' }),
  );
  // The stored time is an hour ahead of the clock, so it stays and 7 becomes 8. The stored
  // `device-b` is ignored.
  expect(defaultFieldClock.stamp()).toBe('001772726400000:00008:device-a');
});

it('goes on saving when a clock that once stood ahead has used up its counter', () => {
  // One below the highest counter: the first stamp reaches 99999, the second moves the time on by
  // a millisecond and starts again at 0, which keeps the counter five digits wide.
  storage.set(HLC_STATE_STORAGE_KEY, JSON.stringify({ physical: NOON + HOUR, logical: 99_998 }));
  expect([defaultFieldClock.stamp(), defaultFieldClock.stamp(), defaultFieldClock.stamp()]).toEqual([
    '001772726400000:99999:device-a',
    '001772726400001:00000:device-a',
    '001772726400001:00001:device-a',
  ]);
});
