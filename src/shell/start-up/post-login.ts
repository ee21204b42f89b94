import type { PatchState } from '@/app/app-state.tsx';
import { firstSync, syncEngine } from '@/container/index.ts';
import { createInitialSyncMonitor } from '@/sync/model/monitor.ts';
import { logFailure } from './bootstrap-log.ts';
import { rehydrateCompanyProfile } from './company-state.ts';

/** Fetches the clinic's data after a sign-in on a new device. Whatever fails, the user gets to work. */
export async function runPostLoginBootstrap(patchState: PatchState): Promise<void> {
  // What ran before the sign-in would show as the progress of this sync: "100%" at its very beginning.
  patchState({ syncMonitor: createInitialSyncMonitor() });
  await firstSync.afterSignIn(patchState);
  // Not waited for: the server is asked again, and where it has stopped answering that takes long.
  void logFailure('Falha ao atualizar monitor após sincronização pós-login.', () =>
    syncEngine.refreshSyncMonitor(patchState),
  );
  await logFailure('Falha ao re-hidratar perfil da empresa após sincronização pós-login.', () =>
    rehydrateCompanyProfile(patchState),
  );
}
