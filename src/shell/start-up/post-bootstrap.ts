/*
 * Runs the slow tail of the start-up in order: server health, first sync, company profile, sync
 * monitor, upkeep, and last the removal of an exported backup. What the screens need to know
 * reaches them through patchState.
 */
import type { PatchState } from '@/app/app-state.tsx';
import { fetchServerHealth, firstSync, networkMonitor, syncEngine } from '@/container/index.ts';
import { registerBackgroundWorker } from '../worker-registration/register.ts';
import { logFailure } from './bootstrap-log.ts';
import { rehydrateCompanyProfile } from './company-state.ts';

/** What follows the first screen, while the user already works. */
export async function runPostBootstrapTasks(patchState: PatchState): Promise<void> {
  // Begun first: a clinic's server that is slow to answer must not keep the application from working offline.
  const worker = registerBackgroundWorker();
  // These steps share one fate: if the first sync throws, the profile, the monitor and upkeep are
  // skipped.
  await logFailure('Falha nas tarefas que seguem o início do sistema.', async () => {
    // A failed request doesn't end the group, since it is turned into a healthError.
    await checkServerHealth(patchState);
    await firstSync.afterStartUp(patchState, worker);
    await rehydrateCompanyProfile(patchState);
    await syncEngine.refreshSyncMonitor(patchState);
    const { runUpkeep } = await import('./upkeep.ts');
    await runUpkeep();
  });
  // Wrapped on its own, so that a failure in the group above doesn't cancel it.
  await logFailure('Falha ao remover o último backup exportado.', async () => {
    const { backupExport } = await import('@/container/admin.ts');
    await backupExport.removeExported();
  });
}

async function checkServerHealth(patchState: PatchState): Promise<void> {
  try {
    // Clears the message of an earlier failure. The connection is read after the answer has
    // arrived, not before.
    patchState({ health: await fetchServerHealth(), healthError: '', online: networkMonitor.isOnline() });
  } catch (error) {
    const healthError = error instanceof Error ? error.message : 'Falha ao consultar a API de sincronização.';
    patchState({ health: null, healthError, online: networkMonitor.isOnline() });
  }
}
