import { failureMessage } from '@/lib/failures.ts';
import { logger } from '@/platform/log.ts';
import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';
import type { Stores } from '@/store/types.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import { SYNC_UNAVAILABLE_MESSAGE } from '@/sync/model/monitor-status.ts';
import {
  advancePullProgress,
  createFinishedSyncProgress,
  createRunningSyncProgress,
} from '@/sync/model/progress.ts';
import type { ServerHealth } from '@/sync/model/server.ts';
import type { PatchSyncState } from '@/sync/model/state-patch.ts';
import type { CycleControl } from './cycle-control.ts';
import type { SyncLeaderChannel } from './leader-lease.ts';
import type { SyncMonitor } from './sync-monitor.ts';

export const MISSING_DEVICE_KEY_DETAIL =
  'Chave de dispositivo ausente: faça login para o dispositivo receber a chave (erp:sync:device-key no storage local).';

/** What follows from a change can have follow-ups of its own. Beyond this they wait for the next cycle. */
const MOST_FOLLOW_UPS = 3;

const cycleLog = logger.module('sync-engine');

/** What a cycle does, in this order. Each step says what it must know; how it works is its own matter. */
export interface SyncCycleSteps {
  /** Sends the waiting changes and gives how many were settled. */
  push(watch: SyncCycleWatch): Promise<number>;
  /** Fetches the other devices' changes; `onPage` hears how much has been applied so far. */
  pull(watch: SyncCycleWatch, onPage: (pages: number, items: number) => Promise<void>): Promise<void>;
  /** Never fails the cycle. */
  reconcileUserRoster(): Promise<void>;
  /** Gives how many encounters were queued again, so that the server learns how their files stand. */
  uploadEncounterAttachments(watch: SyncCycleWatch): Promise<number>;
  /** Photos, product images and logos; gives how many arrived. */
  uploadImages(watch: SyncCycleWatch): Promise<number>;
  downloadCompanyLogos(watch: SyncCycleWatch): Promise<void>;
  /** Ends the access of a device whose owner was dismissed, once nothing of theirs waits. */
  forgetDismissedKey(): Promise<void>;
  /** What the modules do about crossed changes once everything that other devices sent is here. Never fails the cycle. */
  settlePulled(watch: SyncCycleWatch): Promise<void>;
}

export interface SyncCycleDependencies {
  steps: SyncCycleSteps;
  monitor: SyncMonitor;
  outbox: Pick<Stores['outbox'], 'countProcessable'>;
  resetBackoffForManualSync: () => Promise<unknown>;
  getServerHealth: () => Promise<ServerHealth | null>;
  isOnline: () => boolean;
  hasDeviceKey: () => boolean;
  /** Null where no page exists: then there is nobody to share with. */
  leader: SyncLeaderChannel | null;
}

/** One exchange with the clinic's server, from the question whether this page may sync to the last file. */
export class SyncCycle {
  private readonly deps: SyncCycleDependencies;

  constructor(deps: SyncCycleDependencies) {
    this.deps = deps;
  }

  async run(patchState: PatchSyncState, trigger: string, control: CycleControl): Promise<void> {
    const { monitor } = this.deps;
    if (isCriticalRestoreInProgress()) {
      cycleLog.info('Ciclo de sync ignorado durante restore local crítico.', { trigger });
      return;
    }
    if (!this.maySync(patchState, trigger)) {
      await monitor.refresh(patchState);
      return;
    }
    const total = await this.prepare(trigger);
    monitor.progress = createRunningSyncProgress(trigger, total);
    patchState({ syncStatus: 'syncing' });
    // What the server says of itself can wait: it may take long to answer, and the changes come first.
    await monitor.refreshFigures(patchState);
    try {
      const processedItems = await this.exchange(patchState, control);
      monitor.progress = createFinishedSyncProgress(trigger, monitor.progress, {
        status: 'success',
        message: 'Sincronização concluída com sucesso.',
        processedItems,
        totalItems: total,
      });
      patchState({ healthError: '' });
      await monitor.refresh(patchState);
      // After a start without a network nobody has asked the server yet how it is.
      patchState({ health: await this.deps.getServerHealth() });
    } catch (error) {
      if (!control.isOver) await this.reportFailure(patchState, trigger, total, error);
      throw error;
    }
  }

  /** What other devices changed, without a word about it: nobody asked. Gives whether the server answered. */
  async fetchNews(control: CycleControl): Promise<boolean> {
    const { steps, isOnline, hasDeviceKey, leader } = this.deps;
    if (isCriticalRestoreInProgress() || !isOnline() || !hasDeviceKey()) return false;
    if (leader !== null && !leader.ensureLeadership()) {
      leader.askLeader('news-requested');
      return false;
    }
    await control.complete(steps.pull(control, async () => control.progressed()));
    await control.complete(steps.settlePulled(control));
    return true;
  }

  private maySync(patchState: PatchSyncState, trigger: string): boolean {
    const { isOnline, hasDeviceKey, leader } = this.deps;
    if (!isOnline()) return false;
    if (!hasDeviceKey()) {
      this.reportMissingDeviceKey(patchState, trigger);
      return false;
    }
    if (leader === null || leader.ensureLeadership()) return true;
    leader.askLeader('sync-requested');
    // No cycle of its own tells this page that the server answers again.
    patchState({ healthError: '' });
    void this.deps.getServerHealth().then((health) => patchState({ health }));
    return false;
  }

  /** Gives how many changes are due. */
  private async prepare(trigger: string): Promise<number> {
    if (isManualSyncTrigger(trigger)) await this.deps.resetBackoffForManualSync();
    return this.deps.outbox.countProcessable(new Date().toISOString());
  }

  /** Whatever a file upload changes in its record is pushed in the same cycle. */
  private async exchange(patchState: PatchSyncState, control: CycleControl): Promise<number> {
    const { steps } = this.deps;
    let processed = await this.pushAndPull(patchState, control);
    // Uploads can take minutes.
    await control.complete(steps.settlePulled(control));
    await control.complete(steps.reconcileUserRoster());
    if ((await control.complete(steps.uploadEncounterAttachments(control))) > 0) {
      processed += await this.pushAndPull(patchState, control);
    }
    if ((await control.complete(steps.uploadImages(control))) > 0) {
      processed += await this.pushAndPull(patchState, control);
    }
    await control.complete(steps.downloadCompanyLogos(control));
    await control.complete(steps.settlePulled(control));
    // The other devices need not wait for what follows from their changes.
    for (let round = 0; round < MOST_FOLLOW_UPS && (await this.hasChangesToSend()); round += 1) {
      processed += await this.pushAndPull(patchState, control);
      await control.complete(steps.settlePulled(control));
    }
    await control.complete(steps.forgetDismissedKey());
    return processed;
  }

  private async hasChangesToSend(): Promise<boolean> {
    return (await this.deps.outbox.countProcessable(new Date().toISOString())) > 0;
  }

  private async pushAndPull(patchState: PatchSyncState, control: CycleControl): Promise<number> {
    const { steps, monitor } = this.deps;
    const processed = await control.complete(steps.push(control));
    const showPage = async (pages: number, items: number) => {
      control.progressed();
      if (control.isOver) return;
      await monitor.showProgress(patchState, advancePullProgress(monitor.progress, pages, items));
    };
    await control.complete(steps.pull(control, showPage));
    return processed;
  }

  private reportMissingDeviceKey(patchState: PatchSyncState, trigger: string): void {
    const { monitor } = this.deps;
    cycleLog.warn('Sincronização remota pausada por configuração operacional ausente.', {
      trigger,
      detail: MISSING_DEVICE_KEY_DETAIL,
    });
    const outcome = { status: 'warning', message: SYNC_UNAVAILABLE_MESSAGE } as const;
    monitor.progress = createFinishedSyncProgress(trigger, monitor.progress, outcome);
    patchState({ syncStatus: 'degraded', healthError: SYNC_UNAVAILABLE_MESSAGE });
  }

  private async reportFailure(
    patchState: PatchSyncState,
    trigger: string,
    totalItems: number,
    error: unknown,
  ): Promise<void> {
    const { monitor } = this.deps;
    const outcome = { status: 'error', message: 'Falha no ciclo de sincronização.', totalItems } as const;
    monitor.progress = createFinishedSyncProgress(trigger, monitor.progress, outcome);
    const message = failureMessage(error);
    patchState({ healthError: message || 'Falha ao consultar a API de sincronização.' });
    await monitor.refresh(patchState).catch((refreshError: unknown) => {
      cycleLog.warn('Falha ao atualizar monitor de sync após erro do ciclo.', { error: refreshError });
    });
  }
}

/** The user asked for it: changes that wait for a later attempt go out at once. */
export function isManualSyncTrigger(trigger: string): boolean {
  return trigger === 'manual' || trigger.startsWith('manual-');
}
