/*
 * Runs the real engine, cycle, monitor and drain against steps that only write their names to a
 * log, with timers that move when a test advances them. `createPage` wires one such page; its
 * `device` plays the network, the key and the queue, and patches gather in `state`. Tests hold a
 * step open with a gate, let time pass or raise an event, then read the log, the state and the
 * progress. Pages with a `tabId` compete for one leadership, so two of them in a test act as two
 * open tabs.
 */
import { createHandTimers, settle } from '@tests/support/hand-timers.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CRITICAL_RESTORE_MARKER_KEY } from '@/platform/restore-marker.ts';
import { requestSync } from '@/platform/window-events.ts';
import { createZeroEntityCounts } from '@/sync/model/monitor.ts';
import type { SyncStatePatch } from '@/sync/model/state-patch.ts';
import { createEmptySyncSummary } from '@/sync/model/sync-summary.ts';
import { LEADER_LEASE_MS, openLeaderAnnouncements, SyncLeaderChannel } from './leader-lease.ts';
import { OutboxDrain } from './outbox-drain.ts';
import { SyncCycle, type SyncCycleSteps } from './sync-cycle.ts';
import { SyncEngine } from './sync-engine.ts';
import { SyncMonitor } from './sync-monitor.ts';

/**
 * The figures of an empty store. `createPage` lays `device.waiting` over `pendingCount` at every
 * read, so a test changes the number without touching this object.
 */
const NOTHING_LOCAL = {
  pendingByEntity: createZeroEntityCounts(),
  pendingCount: 0,
  failedCount: 0,
  conflictCount: 0,
  deadLetterCount: 0,
  undecidedTextCount: 0,
  discardedCount: 0,
  lastSuccessAt: undefined,
  recentConflicts: [],
  recentAuditTrail: [],
};

/** A page with a real engine, whose steps are the test's own. Only one with a `tabId` shares with other pages. */
function createPage(steps: Partial<SyncCycleSteps> = {}, tabId?: string) {
  // Read through closures at the moment of each call, so a test can flip a field in the middle of
  // a cycle. `queueChange` and `askForNews` are placeholders until the engine hands over its own
  // callbacks.
  const device = {
    ...{ online: true, deviceKey: true, waiting: 0, queueChange() {} },
    askForNews: async () => false,
  };
  const timers = createHandTimers();
  // Without a leader the cycle skips the question of leadership and syncs on its own.
  const leader = tabId ? new SyncLeaderChannel(openLeaderAnnouncements(), tabId, timers.startTimer) : null;
  const state: SyncStatePatch = {};
  const log: string[] = [];
  const isOnline = () => device.online;
  const hasDeviceKey = () => device.deviceKey;
  const monitor = new SyncMonitor({
    figures: { read: async () => ({ ...NOTHING_LOCAL, pendingCount: device.waiting }) },
    missingFiles: {
      listFailedEncounterAttachments: async () => [],
      listProductImagesPendingUpload: async () => [],
      countProductPhotosPendingUpload: async () => ({ semCopia: 0, podemSubirDaqui: 0 }),
    },
    isOnline,
    hasDeviceKey,
    fetchSyncStatus: async () => ({ recentRuns: [] }),
    readSyncSummary: createEmptySyncSummary,
  });
  // The cycle's own count stays 0 whatever `device.waiting` says, so no follow-up rounds add
  // pushes to the log. Waiting changes are seen by the drain, the engine and the monitor's
  // figures.
  const cycle = new SyncCycle({
    steps: {
      // `Array.push` gives the new length, which serves here as the number of settled changes.
      push: async () => log.push('push'),
      pull: async () => void log.push('pull'),
      reconcileUserRoster: async () => void log.push('users'),
      uploadEncounterAttachments: async () => 0,
      uploadImages: async () => 0,
      downloadCompanyLogos: async () => void log.push('logos'),
      settlePulled: async () => {},
      forgetDismissedKey: async () => {},
      ...steps,
    },
    monitor,
    outbox: { countProcessable: async () => 0 },
    resetBackoffForManualSync: async () => log.push('reset'),
    getServerHealth: async () => ({ status: 'ok' }),
    isOnline,
    hasDeviceKey,
    leader,
  });
  const drain = new OutboxDrain({
    countWaitingItems: async () => device.waiting,
    isOnline,
    startTimer: timers.startTimer,
  });
  const engine = new SyncEngine({
    cycle,
    monitor,
    drain,
    network: {
      // Keeps the engine's question instead of starting a watch: a test asks it by hand, as the
      // minute's timer would.
      start(askForNews = device.askForNews) {
        device.askForNews = askForNews;
        return () => {};
      },
      subscribe: () => () => {},
    },
    leader,
    startTimer: timers.startTimer,
    // Calling `device.queueChange()` afterwards stands for a write to the queue.
    onQueueWritten(listener) {
      device.queueChange = listener;
      return () => {};
    },
    hasChangesToSend: async () => device.online && device.waiting > 0,
  });
  // Later patches overwrite earlier ones, so `state` shows the last value of each field and stays
  // `{}` when nothing was patched.
  const patchState = (patch: SyncStatePatch) => void Object.assign(state, patch);
  const sync = (trigger = 'test') => engine.runRemoteSyncCycle(patchState, trigger);
  return { device, timers, state, log, monitor, engine, patchState, sync };
}

/** A step that lasts until the test ends it. */
function createGate() {
  // A promise runs its executor at once, so `open` is already the resolver when the function
  // returns.
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { open, opened };
}

// Leadership and the restore marker outlast a single page, so what one test stored must not decide
// the next.
beforeEach(() => {
  stubStringStorage();
});

// Several tests stub `window` or `document`, and one moves the date; left in place, these would
// reach the tests that follow.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('runs one cycle at a time and holds only the last request behind it', async () => {
  const gate = createGate();
  const page = createPage({ push: () => gate.opened.then(() => page.log.push('push')) });
  const first = page.sync('a');
  await settle();
  const others = [page.sync('b'), page.sync('manual-c')];
  gate.open();
  await Promise.all([first, ...others]);
  // 'b' was replaced by 'manual-c' while 'a' ran, or there would be three pushes. The reset before
  // the second push shows that the manual request is the one that was kept.
  expect(page.log.filter((step) => ['push', 'reset'].includes(step))).toEqual(['push', 'reset', 'push']);
  expect(page.monitor.progress).toMatchObject({ status: 'success', trigger: 'manual-c' });
});

it('fails for the caller when only the held cycle fails', async () => {
  const push = vi.fn<SyncCycleSteps['push']>(async () => 0);
  const page = createPage({ push });
  const first = page.sync();
  const held = page.sync();
  // Neither cycle has pushed yet, since a cycle first awaits its count. So the 0 goes to the first
  // cycle and the rejection to the held one, yet the first caller's promise fails too: it also
  // covers the cycle held behind it.
  push.mockResolvedValueOnce(0).mockRejectedValueOnce(new Error('HTTP 503 em /sync/push'));
  await expect(first).rejects.toThrow('HTTP 503');
  await expect(held).rejects.toThrow('HTTP 503');
  expect(page.state.healthError).toBe('HTTP 503 em /sync/push');

  // The one-time answers are used up and `push` gives 0 again; a successful cycle clears the error
  // and asks for the server's health.
  await page.sync();
  expect(page.state).toMatchObject({ healthError: '', health: { status: 'ok' } });
});

it('pushes in the same cycle what the uploads changed in their records', async () => {
  const page = createPage({
    uploadEncounterAttachments: async () => 1,
    uploadImages: async () => 2,
  });
  await page.sync();
  const exchange = ['push', 'pull'];
  // Both uploads give more than zero, and each is followed by an exchange of its own: three in
  // all, with the logos after the last.
  expect(page.log).toEqual([...exchange, 'users', ...exchange, ...exchange, 'logos']);
});

it('comes back to waiting changes more and more rarely until one gets through', async () => {
  const page = createPage();
  page.device.waiting = 10;
  await page.sync();
  const delays: number[] = [];
  for (let round = 0; round < 6; round += 1) {
    await settle();
    const [delay = 0] = page.timers.remaining();
    delays.push(delay / 1000);
    // Changed before the 60 s timer fires, so the cycle it starts leaves 9 where 10 waited, and
    // the drain falls back to 5 s. The 60 itself is 40 doubled and capped.
    if (round === 4) page.device.waiting = 9;
    await page.timers.advance(delay);
  }
  expect(delays).toEqual([5, 10, 20, 40, 60, 5]);

  // Nine changes still wait, but without a network the drain cancels what the last round armed and
  // arms nothing new.
  page.device.online = false;
  await page.sync();
  await settle();
  expect(page.timers.remaining()).toEqual([]);
});

it('lets a long first sync go on, and ends a cycle that stands still', async () => {
  const gate = createGate();
  let applied = 0;
  const page = createPage({
    pull: async (_watch, onPage) => {
      for (let pages = 1; pages <= 3; pages += 1) {
        // Three pages take 300 s together, more than the 120 s that end the cycle below. It
        // survives because every page reports progress and the limit counts from the last report.
        await page.timers.advance(100_000);
        applied = pages * 25;
        await onPage(pages, applied);
      }
      await gate.opened;
    },
  });
  const cycle = page.sync();
  // The expectation is attached before the time runs out; a rejection that nobody handles yet
  // would fail the test run.
  const failure = expect(cycle).rejects.toThrow('Sincronização excedeu o tempo limite.');
  await vi.waitFor(() => expect(applied).toBe(75));
  await settle();
  expect(page.state.syncMonitor?.progress).toMatchObject({
    status: 'running',
    percent: 25,
    message: 'Recebendo do servidor: 75 itens…',
  });

  // No page comes any more, so this stretch counts in full as standing still.
  await page.timers.advance(120_000);
  await failure;
  expect(page.monitor.progress.message).toBe('Sincronização interrompida (tempo limite). Tente novamente.');
  gate.open();
  await settle();
  // The late pull does end, but the roster step never follows it, and the error isn't overwritten
  // by a success.
  expect(page.log).toEqual(['push']);
  expect(page.monitor.progress.status).toBe('error');
});

it('lets a file that took too long arrive, then ends the late cycle', async () => {
  const gate = createGate();
  const signals: boolean[] = [];
  const page = createPage({
    uploadImages: async ({ signal, progressed }) => {
      await gate.opened;
      signals.push(signal.aborted);
      progressed();
      signals.push(signal.aborted);
      return 1;
    },
  });
  const failure = expect(page.sync()).rejects.toThrow('tempo limite');
  await settle();
  await page.timers.advance(120_000);
  await failure;
  gate.open();
  await settle();
  // Running out of time fails the caller but leaves the signal alone, so the file can still
  // arrive. Only the step's next sign of progress aborts it.
  expect(signals).toEqual([false, true]);
  expect(page.log).not.toContain('logos');
});

it('waits for the running cycle to end before the local data are wiped', async () => {
  const gate = createGate();
  const page = createPage({ push: () => gate.opened.then(() => 0) });
  const failure = expect(page.sync()).rejects.toThrow('interrompida');
  await settle();
  // A flag shows whether the promise is still open without waiting for it, which would block until
  // the gate opens.
  let stopped = false;
  const stopping = page.engine.stopRunningCycles().then(() => {
    stopped = true;
  });
  await settle();
  expect(stopped).toBe(false);
  gate.open();
  await Promise.all([stopping, failure]);
  // This `push` writes no log entry, so an empty log means that the cycle ended before its pull.
  expect(page.log).toEqual([]);
});

it('ends a cycle in this page when another page starts to replace the data', async () => {
  const page = createPage({
    push: async () => {
      localStorage.setItem(CRITICAL_RESTORE_MARKER_KEY, 'now');
      return 0;
    },
  });
  await expect(page.sync()).rejects.toThrow('interrompida');
  expect(page.log).toEqual([]);
  // Unlike the cycle that was caught halfway, a new one resolves: `run` returns before its first
  // step while the marker stands.
  await page.sync();
  expect(page.log).toEqual([]);
});

it('has the page that leads send what was saved in another one', async () => {
  vi.stubGlobal('window', new EventTarget());
  const [leading, other] = [createPage({}, 'tab-1'), createPage({}, 'tab-2')];
  for (const { engine, patchState } of [leading, other]) engine.bindLifecycle(patchState);
  await leading.sync();
  // Emptied in place, because the steps hold this same array.
  leading.log.length = 0;

  other.patchState({ health: null, healthError: 'Sem resposta do servidor' });
  // This page doesn't lead, so it passes the request on, clears its old error and asks for the
  // server's health itself.
  await other.sync('client-save');
  expect(other.state).toMatchObject({ health: { status: 'ok' }, healthError: '' });
  // The request reaches the other page through a channel, not in the same call, so the test waits
  // until the 1.5 s delay is armed there.
  await vi.waitFor(() => expect(leading.timers.remaining()).toContain(1_500));
  await leading.timers.advance(1_500);
  expect(leading.log).toContain('push');
  expect(other.log).toEqual([]);
  for (const { engine } of [leading, other]) engine.destroy();
});

it("fetches colleagues' work without a word, and in a whole cycle after that failed", async () => {
  vi.stubGlobal('window', new EventTarget());
  const pull = vi.fn<SyncCycleSteps['pull']>(async () => {});
  const page = createPage({ pull });
  page.engine.bindLifecycle(page.patchState);
  expect(await page.device.askForNews()).toBe(true);
  expect(pull).toHaveBeenCalledTimes(1);
  // A quiet fetch only pulls: no push, no roster, and no patch that would make the page show a
  // running sync.
  expect([page.log, page.state]).toEqual([[], {}]);

  pull.mockRejectedValueOnce(new Error('HTTP 503 em /sync/pull'));
  expect(await page.device.askForNews()).toBe(false);
  // The pull would succeed again by now, yet the answer stays false: after a failure a whole cycle
  // makes up for it, 1.5 s later.
  expect(await page.device.askForNews()).toBe(false);
  await page.timers.advance(1_500);
  expect(page.monitor.progress).toMatchObject({ status: 'success', trigger: 'missed-news' });
  page.engine.destroy();
});

it('has a hidden page that leads fetch what the page in front shows', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', { visibilityState: 'hidden' });
  const [leading, other] = [createPage({}, 'tab-1'), createPage({}, 'tab-2')];
  for (const { engine, patchState } of [leading, other]) engine.bindLifecycle(patchState);
  // Asking first makes this page the leader and accounts for the first of the two pulls expected
  // below.
  await leading.device.askForNews();
  expect(await other.device.askForNews()).toBe(false);
  await vi.waitFor(() => expect(leading.log).toEqual(['pull', 'pull']));
  expect(other.log).toEqual([]);
  for (const { engine } of [leading, other]) engine.destroy();
});

it('lets a page wait for what the one that leads fetches, and goes on when that fails', async () => {
  vi.stubGlobal('window', new EventTarget());
  const pull = vi.fn<SyncCycleSteps['pull']>(async () => {});
  const [leading, other] = [createPage({ pull }, 'tab-1'), createPage({}, 'tab-2')];
  for (const { engine, patchState } of [leading, other]) engine.bindLifecycle(patchState);
  await leading.sync();
  await other.engine.awaitNews(other.patchState, 'charge-payment');
  expect(pull).toHaveBeenCalledTimes(2);

  // A failed fetch in the leading page must not reject here: the waiting page goes on with what it
  // has.
  pull.mockRejectedValueOnce(new Error('HTTP 503 em /sync/pull'));
  await other.engine.awaitNews(other.patchState, 'charge-payment');
  expect(pull).toHaveBeenCalledTimes(3);
  expect(other.log).toEqual([]);
  for (const { engine } of [leading, other]) engine.destroy();
});

it('ends the cycle of a page that slept while another one took over', async () => {
  const gate = createGate();
  const sleeping = createPage({ push: () => gate.opened.then(() => 0) }, 'tab-1');
  const other = createPage({}, 'tab-2');
  const failure = expect(sleeping.sync()).rejects.toThrow('interrompida');
  await settle();
  // Only the date moves; the sleeping page's hand timers stand still, as in a suspended tab. Its
  // lease is therefore over when the other page asks for leadership.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + LEADER_LEASE_MS });
  await other.sync();
  gate.open();
  await failure;
  expect(sleeping.log).toEqual([]);
  expect(other.log).toContain('pull');
  for (const { engine } of [sleeping, other]) engine.destroy();
});

it('says what is missing when the device has no key, and syncs nothing', async () => {
  const page = createPage();
  page.device.deviceKey = false;
  await page.sync();
  const message = 'Sincronização indisponível. Verifique a configuração do dispositivo.';
  // 'degraded' is patched first and then replaced by 'synced', while the message stays in
  // `healthError`.
  expect(page.state).toMatchObject({ healthError: message, syncStatus: 'synced' });
  expect(page.monitor.progress).toMatchObject({ status: 'warning', message });
  expect(page.log).toEqual([]);
});

it('sends a saved change by itself, unless a cycle is writing to the queue', async () => {
  vi.stubGlobal('window', new EventTarget());
  const gate = createGate();
  const page = createPage({ push: () => gate.opened.then(() => 0) });
  page.engine.bindLifecycle(page.patchState);
  const queueChange = async (waiting: number) => {
    // Set before the notice, because the engine decides by the number waiting: 0 starts nothing, 1
    // starts a cycle after 1.5 s.
    page.device.waiting = waiting;
    page.device.queueChange();
    await settle();
  };

  await queueChange(0);
  await page.timers.advance(1_500);
  expect(page.engine.isRunning()).toBe(false);
  await queueChange(1);
  await page.timers.advance(1_500);
  expect(page.engine.isRunning()).toBe(true);

  await queueChange(2);
  // A cycle writes to the queue itself; if those writes counted as saved changes, each cycle would
  // call for the next.
  expect(page.timers.remaining()).not.toContain(1_500);
  gate.open();
  await settle();
  expect(page.monitor.progress).toMatchObject({ status: 'success', trigger: 'change-queued' });
  page.engine.destroy();
});

it('counts what is saved without a network', async () => {
  vi.stubGlobal('window', new EventTarget());
  const page = createPage();
  page.engine.bindLifecycle(page.patchState);
  // `Object.assign` gives back the device, so both fields are set before the notice goes out.
  Object.assign(page.device, { online: false, waiting: 13 }).queueChange();
  await settle();
  await page.timers.advance(500);
  expect(page.state.syncSummary).toMatchObject({ pendingCount: 13 });
  expect(page.log).toEqual([]);
  page.engine.destroy();
});

it('drops connection triggers during start-up and folds later ones into one cycle', async () => {
  const browserWindow = new EventTarget();
  vi.stubGlobal('window', browserWindow);
  const page = createPage();
  page.engine.suppressLifecycleSyncTriggers();
  page.engine.bindLifecycle(page.patchState);
  browserWindow.dispatchEvent(new Event('online'));
  // The event during start-up is dropped, not kept for later: 1.5 s after the release still
  // nothing has run.
  page.engine.releaseLifecycleSyncTriggers();
  await page.timers.advance(1_500);
  expect(page.log).toEqual([]);

  browserWindow.dispatchEvent(new Event('online'));
  await page.timers.advance(1_000);
  page.engine.requestLifecycleSync(page.patchState, 'background-sync');
  // The second request starts the 1.5 s anew, so the one cycle comes 2.5 s after the event and
  // bears the later trigger.
  await page.timers.advance(1_499);
  expect(page.log).toEqual([]);
  await page.timers.advance(1);
  expect(page.monitor.progress).toMatchObject({ status: 'success', trigger: 'background-sync' });

  // An explicit request doesn't wait for the delay: no timer is advanced before its cycle is done.
  requestSync({ reason: 'encounter-save' });
  await settle();
  expect(page.monitor.progress.trigger).toBe('encounter-save');

  page.engine.destroy();
  requestSync({ reason: 'after-the-end' });
  await settle();
  expect(page.monitor.progress.trigger).toBe('encounter-save');
});
