import { asPlainObject, readStringField } from '@/lib/values.ts';
import { isAppVisible } from '@/platform/lifecycle.ts';
import { logger } from '@/platform/log.ts';
import { watchPlatformConnection } from '@/platform/network-status.ts';
import { onWorkerMessage } from '@/platform/page.ts';
import { onSyncRequested } from '@/platform/window-events.ts';
import { createIdleSyncProgress } from '@/sync/model/monitor.ts';
import { createFinishedSyncProgress } from '@/sync/model/progress.ts';
import type { PatchSyncState } from '@/sync/model/state-patch.ts';
import { CycleControl } from './cycle-control.ts';
import type { SyncLeaderChannel } from './leader-lease.ts';
import type { NetworkMonitor } from './network-monitor.ts';
import type { OutboxDrain } from './outbox-drain.ts';
import { onPageExit } from './page-exit.ts';
import type { SyncCycle } from './sync-cycle.ts';
import type { SyncMonitor } from './sync-monitor.ts';
import type { StartTimer } from './timers.ts';

const LIFECYCLE_SYNC_DEBOUNCE_MS = 1_500;
const FIGURES_DEBOUNCE_MS = 500;

const engineLog = logger.module('sync-engine');

export interface SyncEngineDependencies {
  cycle: SyncCycle;
  monitor: SyncMonitor;
  drain: OutboxDrain;
  network: Pick<NetworkMonitor, 'start' | 'subscribe'>;
  leader: SyncLeaderChannel | null;
  startTimer: StartTimer;
  /** Hears every write to the queue of changes, in this page or another. */
  onQueueWritten: (listener: () => void) => () => void;
  hasChangesToSend: () => Promise<boolean>;
}

interface SyncRequest {
  patchState: PatchSyncState;
  trigger: string;
}

/** Decides when this page talks to the clinic's server: one cycle at a time, one request held behind it. */
export class SyncEngine {
  private readonly deps: SyncEngineDependencies;
  private cycleInFlight: Promise<void> | null = null;
  private requestAfterCycle: SyncRequest | null = null;
  /** Also those past their time limit that haven't ended yet. */
  private readonly unfinishedCycles = new Map<CycleControl, Promise<unknown>>();
  private hasMissedNews = false;
  private lifecycleTriggersSuppressed = false;
  private cancelLifecycleRequest = () => {};
  private cancelFigures = () => {};
  private cancelTakeOver = () => {};
  private bindings: (() => void)[] = [];

  constructor(deps: SyncEngineDependencies) {
    this.deps = deps;
  }

  /** From here on, connection and worker triggers are dropped, not held back. */
  suppressLifecycleSyncTriggers(): void {
    this.lifecycleTriggersSuppressed = true;
  }

  releaseLifecycleSyncTriggers(): void {
    this.lifecycleTriggersSuppressed = false;
  }

  refreshSyncMonitor(patchState: PatchSyncState): Promise<void> {
    return this.deps.monitor.refresh(patchState);
  }

  refreshSyncFigures(patchState: PatchSyncState): Promise<void> {
    return this.deps.monitor.refreshFigures(patchState);
  }

  /** Whether this page's last cycle has brought everything that the server had. */
  hasCaughtUp(): boolean {
    return this.deps.monitor.progress.status === 'success';
  }

  isRunning(): boolean {
    return this.unfinishedCycles.size > 0;
  }

  /** Folds a burst of signals into one cycle. */
  requestLifecycleSync(patchState: PatchSyncState, trigger: string): void {
    if (this.lifecycleTriggersSuppressed && isLifecycleTrigger(trigger)) {
      engineLog.info('Ciclo de sync de lifecycle ignorado durante bootstrap inicial.', { trigger });
      return;
    }
    this.cancelLifecycleRequest();
    this.cancelLifecycleRequest = this.deps.startTimer(LIFECYCLE_SYNC_DEBOUNCE_MS, () => {
      this.runInBackground(patchState, trigger, 'Falha ao executar sync solicitado pelo lifecycle.');
    });
  }

  /**
   * Runs a cycle, or holds the request while another runs; the last one held wins. Completes when the cycles
   * held behind have ended too, and fails with the last of them that failed.
   */
  runRemoteSyncCycle(patchState: PatchSyncState, trigger: string): Promise<void> {
    if (this.cycleInFlight !== null) {
      this.requestAfterCycle = { patchState, trigger };
      return this.cycleInFlight;
    }
    this.cycleInFlight = this.runCycle(patchState, trigger).finally(() =>
      this.goOn(() => this.comeBackLater(patchState)),
    );
    return this.cycleInFlight;
  }

  /** Completes once this device has what the others sent, whichever of its pages syncs. */
  awaitNews(patchState: PatchSyncState, trigger: string): Promise<void> {
    const { leader } = this.deps;
    return leader?.isAnotherLeading() ? leader.awaitNews() : this.runRemoteSyncCycle(patchState, trigger);
  }

  /**
   * Before the local data are wiped: what still ran would write the old clinic's records into the new one. Set
   * the restore marker first; it keeps the next cycle from starting.
   */
  async stopRunningCycles(): Promise<void> {
    this.requestAfterCycle = null;
    for (const control of this.unfinishedCycles.keys()) control.stop();
    await Promise.allSettled([this.cycleInFlight, ...this.unfinishedCycles.values()]);
    this.deps.monitor.forgetReadings();
  }

  /** Listens to everything that asks for a cycle; does so once, and only where a page exists. */
  bindLifecycle(patchState: PatchSyncState): void {
    if (this.bindings.length > 0 || typeof window === 'undefined') return;
    const { network, leader } = this.deps;
    this.bindings = [
      network.start(() => this.fetchNews(patchState)),
      network.subscribe((online) => this.followConnection(patchState, online)),
      onWorkerMessage(({ data }) => {
        const message = asPlainObject(data);
        if (message['type'] !== 'ERP_SYNC_TRIGGER') return;
        this.requestLifecycleSync(patchState, readStringField(message, 'reason', 'service-worker'));
      }),
      onSyncRequested(({ detail }) => {
        const reason = readStringField(asPlainObject(detail), 'reason', 'custom-request');
        this.runInBackground(patchState, reason, 'Falha ao executar sync solicitado manualmente.');
      }),
      watchPlatformConnection((connected) => {
        if (connected) this.requestLifecycleSync(patchState, 'browser-online');
      }),
      this.deps.onQueueWritten(() => void this.sendQueued(patchState)),
      onPageExit(() => leader?.release()),
      leader?.onAsked((request) => {
        if (request === 'sync-requested') this.requestLifecycleSync(patchState, 'other-page');
        else if (request === 'news-awaited') void this.fetchNewsFor(leader, patchState);
        // One that is seen asks for news by itself.
        else if (!isAppVisible()) void this.fetchNews(patchState);
      }) ?? (() => {}),
    ];
  }

  /** Undoes everything; a cycle that is running goes to its end. */
  destroy(): void {
    this.cancelLifecycleRequest();
    this.cancelFigures();
    this.cancelTakeOver();
    this.deps.drain.stop();
    this.lifecycleTriggersSuppressed = false;
    this.requestAfterCycle = null;
    for (const unbind of this.bindings) unbind();
    this.bindings = [];
    this.deps.leader?.close();
  }

  /** What a cycle itself writes to the queue is no news, and what people save meanwhile is left to the drain. */
  private async sendQueued(patchState: PatchSyncState): Promise<void> {
    if (this.isRunning()) return;
    const hasChanges = await this.deps.hasChangesToSend().catch(() => false);
    if (hasChanges) this.requestLifecycleSync(patchState, 'change-queued');
    else this.showWaitingChanges(patchState);
  }

  /** Without a network no cycle would tell: a day's work in the stable counted as the morning's one change. */
  private showWaitingChanges(patchState: PatchSyncState): void {
    this.cancelFigures();
    this.cancelFigures = this.deps.startTimer(FIGURES_DEBOUNCE_MS, () => {
      this.refreshSyncFigures(patchState).catch((error: unknown) => {
        engineLog.warn('Falha ao atualizar a contagem de alterações à espera.', { error });
      });
    });
  }

  /**
   * A screen that nobody touches, as a hospital's board, would still ask for the dose that a colleague gave. Gives
   * whether the server answered.
   */
  private async fetchNews(patchState: PatchSyncState): Promise<boolean> {
    if (this.cycleInFlight !== null) return false;
    // A whole cycle tells people what is wrong, and that it no longer is.
    if (this.hasMissedNews || this.deps.monitor.progress.status === 'error') {
      this.hasMissedNews = false;
      this.requestLifecycleSync(patchState, 'missed-news');
      return false;
    }
    const fetching = this.runWithinTimeLimit((control) => this.deps.cycle.fetchNews(control)).catch(
      (error: unknown) => {
        engineLog.warn('Falha ao buscar alterações de outros dispositivos.', { error });
        this.hasMissedNews = true;
        return false;
      },
    );
    this.cycleInFlight = fetching.then(() => this.goOn(() => void this.sendQueued(patchState)));
    return fetching;
  }

  private async fetchNewsFor(otherPages: SyncLeaderChannel, patchState: PatchSyncState): Promise<void> {
    // A failed cycle has told people itself, and nobody should wait for more.
    await this.runRemoteSyncCycle(patchState, 'other-page').catch(() => undefined);
    otherPages.tellNewsFetched();
  }

  /** Runs what was asked for meanwhile. Where nothing was, it is time for what follows. */
  private async goOn(follow: () => void): Promise<void> {
    const held = this.requestAfterCycle;
    this.cycleInFlight = null;
    this.requestAfterCycle = null;
    if (held !== null) return this.runRemoteSyncCycle(held.patchState, held.trigger);
    follow();
  }

  private comeBackLater(patchState: PatchSyncState): void {
    void this.deps.drain.schedule(() => {
      this.runInBackground(patchState, 'auto-outbox-drain', 'Falha no dreno automático do outbox.');
    });
    this.takeOverFromKilledPage(patchState);
  }

  private takeOverFromKilledPage(patchState: PatchSyncState): void {
    const { leader } = this.deps;
    if (leader === null) return;
    this.cancelTakeOver();
    this.cancelTakeOver = leader.watchForeignLease(() => {
      this.runInBackground(patchState, 'leader-vacant', 'Falha ao assumir a sincronização de outra janela.');
    });
  }

  private async runCycle(patchState: PatchSyncState, trigger: string): Promise<void> {
    const { cycle, monitor } = this.deps;
    try {
      await this.runWithinTimeLimit((control) => cycle.run(patchState, trigger, control));
    } catch (error) {
      if (monitor.progress.status === 'running') await this.reportInterruption(patchState, trigger);
      throw error;
    }
  }

  private async runWithinTimeLimit<Result>(run: (control: CycleControl) => Promise<Result>): Promise<Result> {
    const { leader, startTimer } = this.deps;
    const control = new CycleControl(startTimer, leader);
    const running = run(control).finally(() => this.unfinishedCycles.delete(control));
    this.unfinishedCycles.set(control, running);
    try {
      return await Promise.race([running, control.expiry]);
    } finally {
      control.release();
    }
  }

  private async reportInterruption(patchState: PatchSyncState, trigger: string): Promise<void> {
    const { monitor } = this.deps;
    monitor.progress = createFinishedSyncProgress(trigger, monitor.progress, {
      status: 'error',
      message: 'Sincronização interrompida (tempo limite). Tente novamente.',
    });
    await monitor.refresh(patchState).catch((error: unknown) => {
      engineLog.warn('Falha ao atualizar monitor após timeout do ciclo.', { error });
    });
  }

  private followConnection(patchState: PatchSyncState, online: boolean): void {
    const { monitor } = this.deps;
    patchState({ online });
    if (online) {
      this.requestLifecycleSync(patchState, 'network-online');
      return;
    }
    monitor.progress = createIdleSyncProgress('automatic', 'Sem conectividade confirmada.');
    monitor.refresh(patchState).catch((error: unknown) => {
      engineLog.warn('Falha ao atualizar monitor após detectar modo offline.', { error });
    });
  }

  private runInBackground(patchState: PatchSyncState, trigger: string, failureText: string): void {
    this.runRemoteSyncCycle(patchState, trigger).catch((error: unknown) => {
      engineLog.warn(failureText, { trigger, error: error instanceof Error ? error.message : error });
    });
  }
}

function isLifecycleTrigger(trigger: string): boolean {
  return ['network-online', 'browser-online'].includes(trigger) || trigger.startsWith('service-worker');
}
