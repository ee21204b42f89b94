import { failureText } from '@/lib/failures.ts';
import { clearDeviceKey } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { SYNC_UNAVAILABLE_MESSAGE } from '@/sync/model/monitor-status.ts';
import type { PatchSyncState } from '@/sync/model/state-patch.ts';
import { MISSING_DEVICE_KEY_DETAIL } from './sync-cycle.ts';
import type { SyncEngine } from './sync-engine.ts';

const bootstrapLog = logger.module('bootstrap');

export interface FirstSyncDependencies {
  engine: Pick<
    SyncEngine,
    | 'suppressLifecycleSyncTriggers'
    | 'releaseLifecycleSyncTriggers'
    | 'bindLifecycle'
    | 'refreshSyncFigures'
    | 'runRemoteSyncCycle'
    | 'hasCaughtUp'
  >;
  isOnline: () => boolean;
  hasDeviceKey: () => boolean;
}

/** The cycle that follows the start of the application, and the one that fills a device after its sign-in. */
export class FirstSync {
  private readonly deps: FirstSyncDependencies;

  constructor(deps: FirstSyncDependencies) {
    this.deps = deps;
  }

  /**
   * Connects the engine to this page and runs its first cycle, once the background worker stands. However this
   * ends, later connection changes must start cycles again.
   */
  async afterStartUp(patchState: PatchSyncState, worker: Promise<unknown>): Promise<void> {
    const { engine } = this.deps;
    engine.suppressLifecycleSyncTriggers();
    try {
      engine.bindLifecycle(patchState);
      // No more yet: the other devices' news would wait for it.
      await engine.refreshSyncFigures(patchState);
      await worker;
      await this.runFirstCycle(patchState);
    } finally {
      engine.releaseLifecycleSyncTriggers();
    }
  }

  async afterSignIn(patchState: PatchSyncState): Promise<void> {
    if (!this.deps.isOnline() || !this.deps.hasDeviceKey()) return;
    await this.runCycle(patchState, 'post-login-bootstrap', {
      failure: 'Falha no ciclo de sincronização inicial pós-login.',
      rejectedKey: 'Chave de dispositivo rejeitada no pós-login — removida para forçar novo provisionamento.',
    });
  }

  private async runFirstCycle(patchState: PatchSyncState): Promise<void> {
    if (!this.deps.isOnline()) return;
    if (!this.deps.hasDeviceKey()) {
      const detail = { detail: MISSING_DEVICE_KEY_DETAIL };
      bootstrapLog.warn(
        'Ciclo inicial de sincronização não iniciado por configuração operacional ausente.',
        detail,
      );
      patchState({ syncStatus: 'degraded', healthError: SYNC_UNAVAILABLE_MESSAGE });
      return;
    }
    await this.runCycle(patchState, 'bootstrap', {
      failure: 'Falha no ciclo inicial de sincronização durante o bootstrap.',
      rejectedKey:
        'Chave de dispositivo rejeitada pelo servidor no bootstrap — removida do armazenamento local.',
    });
  }

  /** A key that the server refuses is removed: the next sign-in brings a new one. */
  private async runCycle(
    patchState: PatchSyncState,
    trigger: string,
    texts: { failure: string; rejectedKey: string },
  ): Promise<void> {
    try {
      await this.deps.engine.runRemoteSyncCycle(patchState, trigger);
    } catch (error) {
      const message = failureText(error);
      bootstrapLog.warn(texts.failure, { error: message });
      // A cycle held behind it may have got through: somebody signed in meanwhile, and this would remove the new key.
      if (!isDeviceKeyRejection(message) || this.deps.engine.hasCaughtUp()) return;
      clearDeviceKey();
      bootstrapLog.warn(texts.rejectedKey);
    }
  }
}

/** 401 as a word of its own: "HTTP 500 … pedido 8401" is no reason to cut a device off from its clinic. */
function isDeviceKeyRejection(message: string): boolean {
  return /\b401\b|unauthorized|invalid.*device.*key|device.*key.*invalid/i.test(message);
}
