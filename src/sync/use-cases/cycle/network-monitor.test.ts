/*
 * Checks how `NetworkMonitor` decides whether the device is online: from server probes, browser
 * events or the native shell, depending on where the page runs. Window, navigator and `fetch` are
 * stubbed; each probe's address is recorded and answered with `serverStatus`. Timers advance by
 * hand, so minutes of waiting take no real time.
 */
import { createHandTimers, settle } from '@tests/support/hand-timers.ts';
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { NetworkMonitor } from './network-monitor.ts';

let serverStatus: number;
let probes: string[];
let page: EventTarget;

function openPageAt(address: string) {
  // A real event target, so that a test can dispatch browser events to whatever listens on
  // `window`.
  page = Object.assign(new EventTarget(), { location: new URL(address) });
  vi.stubGlobal('window', page);
}

beforeEach(() => {
  serverStatus = 200;
  probes = [];
  openPageAt('http://localhost:5173');
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('fetch', async (url: string) => {
    probes.push(url);
    return new Response(null, { status: serverStatus });
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
});

it('reports offline while the server does not answer, and tells changes once', async () => {
  const timers = createHandTimers();
  const monitor = new NetworkMonitor(timers.startTimer);
  const heard: boolean[] = [];
  monitor.subscribe((online) => heard.push(online));
  serverStatus = 503;
  const stop = monitor.start();
  await settle();
  // The 503 is noticed without advancing a timer, although the browser still says it is online.
  expect(heard).toEqual([true, false]);

  await timers.advance(60_000);
  serverStatus = 200;
  await timers.advance(120_000);
  // Probes that failed again in the first minute added no second `false`.
  expect(heard).toEqual([true, false, true]);
  // Sets compare only the addresses, not how often they were probed.
  expect(new Set(probes)).toEqual(new Set(['/__sync_api__/health']));

  stop();
  expect(timers.remaining()).toEqual([]);
});

it('believes the browser at once when it says offline', async () => {
  const monitor = new NetworkMonitor(createHandTimers().startTimer);
  monitor.start();
  await settle();
  // Forgets the probes made at the start, so the check below sees only what the event causes.
  probes = [];
  page.dispatchEvent(new Event('offline'));
  expect(monitor.isOnline()).toBe(false);
  expect(probes).toEqual([]);
});

it('does not probe from a page that was opened from a file', async () => {
  openPageAt('file:///home/clinica/index.html');
  const monitor = new NetworkMonitor(createHandTimers().startTimer);
  expect(await monitor.checkRealConnectivity()).toBe(true);
  expect(probes).toEqual([]);
});

it('follows the native shell and never probes there', async () => {
  const shell = stubNativeShell();
  const timers = createHandTimers();
  const monitor = new NetworkMonitor(timers.startTimer);
  monitor.start();
  await settle();
  // The stubbed browser still says online here; the change comes from the shell alone.
  shell.setConnected(false);
  expect(monitor.isOnline()).toBe(false);
  await timers.advance(60_000);
  expect(probes).toEqual([]);
});

it('asks for news in place of a probe while somebody looks, and at once when they return', async () => {
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', document);
  const timers = createHandTimers();
  const askForNews = vi.fn(async () => true);
  new NetworkMonitor(timers.startTimer).start(askForNews);
  await settle();
  probes = [];
  await timers.advance(60_000);
  document.visibilityState = 'hidden';
  await timers.advance(600_000);
  // One request for the visible minute, and none for the ten hidden ones.
  expect(askForNews).toHaveBeenCalledTimes(1);

  document.visibilityState = 'visible';
  // Changing the property tells nobody; the event has to be sent as well.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(askForNews).toHaveBeenCalledTimes(2);
  expect(probes).toEqual([]);
});
