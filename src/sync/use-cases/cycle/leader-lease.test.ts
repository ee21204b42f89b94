/*
 * Runs several `SyncLeaderChannel` objects as if they were open pages of one device. They share
 * one stubbed storage, where the lease lies, and tests write to it directly to play another page.
 * Announcements are only collected and reach no other channel, so here the pages learn of each
 * other through storage alone.
 */
import { createHandTimers } from '@tests/support/hand-timers.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SYNC_LEADER_KEY, SyncLeaderChannel } from './leader-lease.ts';

const NOW = 1_000_000;
let texts: Map<string, string>;
let announced: unknown[];

function openTab(tabId: string, timers = createHandTimers()) {
  const channel = {
    postMessage: (message: unknown) => announced.push(message),
    close: () => {},
    onmessage: null,
  };
  return new SyncLeaderChannel(channel, tabId, timers.startTimer);
}

beforeEach(() => {
  // Only `Date` is faked; timers run by hand. A test that lets time pass must set the clock first
  // and then advance the timers, because their callbacks read `Date.now()`.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  texts = stubStringStorage();
  announced = [];
});

afterEach(() => {
  vi.useRealTimers();
});

it('lets one page lead until it leaves, and lets it back in when it returns', () => {
  const first = openTab('tab-1');
  const second = openTab('tab-2');
  expect([first.ensureLeadership(), second.ensureLeadership()]).toEqual([true, false]);
  // A page that does not lead may release without harm: the lease is removed only if it carries
  // the caller's own id.
  second.release();
  expect(first.isLeader()).toBe(true);

  first.release();
  expect(second.ensureLeadership()).toBe(true);
  second.release();
  expect(first.ensureLeadership()).toBe(true);
  expect(announced).toContainEqual(
    expect.objectContaining({ type: 'leader-released', leaderId: 'tab-1', sourceTabId: 'tab-1' }),
  );

  first.close();
  expect(texts.has(SYNC_LEADER_KEY)).toBe(false);
  expect(first.ensureLeadership()).toBe(false);
});

it('renews the lease while the page is open, and only as long as it still leads', async () => {
  const timers = createHandTimers();
  const tab = openTab('tab-1', timers);
  tab.ensureLeadership();
  // Half of the 45,000 ms lease has passed, so the renewal fires and writes 22,500 + 45,000 =
  // 67,500.
  vi.setSystemTime(NOW + 22_500);
  await timers.advance(22_500);
  expect(tab.snapshot()).toEqual({
    tabId: 'tab-1',
    isLeader: true,
    leaderId: 'tab-1',
    expiresAt: NOW + 67_500,
  });

  // This lease has 37,500 ms left and is in force, so the next renewal finds another leader and
  // arms no further timer.
  texts.set(SYNC_LEADER_KEY, JSON.stringify({ tabId: 'tab-2', expiresAt: NOW + 60_000 }));
  await timers.advance(22_500);
  expect(tab.isLeader()).toBe(false);
  expect(timers.remaining()).toEqual([]);
});

it('hears when a killed page’s lease runs out, and nothing while that page is alive', async () => {
  const timers = createHandTimers();
  const waiting = openTab('tab-2', timers);
  const onVacant = vi.fn();
  texts.set(SYNC_LEADER_KEY, JSON.stringify({ tabId: 'tab-1', expiresAt: NOW + 20_000 }));
  waiting.watchForeignLease(onVacant);
  texts.set(SYNC_LEADER_KEY, JSON.stringify({ tabId: 'tab-1', expiresAt: NOW + 45_000 }));
  vi.setSystemTime(NOW + 21_000);
  // The watch waits 20,000 + 1,000 ms. By then the lease has been renewed and has 24,000 ms left,
  // so nobody is called.
  await timers.advance(21_000);
  expect(onVacant).not.toHaveBeenCalled();

  waiting.watchForeignLease(onVacant);
  vi.setSystemTime(NOW + 46_000);
  await timers.advance(25_000);
  expect(onVacant).toHaveBeenCalledOnce();
});

// A lease counts while 0 < remaining <= 45,000 ms. The first two rows lie just outside, with 0 and
// 45,001; the others do not yield a lease at all.
it.each([
  ['expires now', { tabId: 'tab-2', expiresAt: NOW }],
  ['was written before the clock was set back', { tabId: 'tab-2', expiresAt: NOW + 45_001 }],
  ['names nobody', { tabId: 2, expiresAt: NOW + 1_000 }],
  ['is no lease', 'tab-2'],
])('takes over a lease that %s', (_flaw, lease) => {
  texts.set(SYNC_LEADER_KEY, JSON.stringify(lease));
  expect(openTab('tab-1').ensureLeadership()).toBe(true);
});

it('leads although the browser has closed its channel', () => {
  const postMessage = () => {
    throw new DOMException('Channel is closed', 'InvalidStateError');
  };
  const tab = new SyncLeaderChannel({ postMessage, close: () => {}, onmessage: null }, 'tab-1');
  expect(tab.ensureLeadership()).toBe(true);
  // Closing announces the release too, so it must also survive the throwing channel.
  tab.close();
});

it('does not sync when the browser keeps no lease', () => {
  vi.stubGlobal('localStorage', undefined);
  expect(() => openTab('tab-1').ensureLeadership()).toThrow('recusou gravar');
});
