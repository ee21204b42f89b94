import type { PatchState } from '@/app/app-state.tsx';
import { firstSync, syncEngine } from '@/container/index.ts';
import { logFailure } from './bootstrap-log.ts';
import { rehydrateCompanyProfile } from './company-state.ts';

/** Fetches the clinic's data after a sign-in on a new device. Whatever fails, the user gets to work. */
export async function runPostLoginBootstrap(patchState: PatchState): Promise<void> {
  await firstSync.afterSignIn(patchState);
  await logFailure('Falha ao atualizar monitor após sincronização pós-login.', () =>
    syncEngine.refreshSyncMonitor(patchState),
  );
  await logFailure('Falha ao re-hidratar perfil da empresa após sincronização pós-login.', () =>
    rehydrateCompanyProfile(patchState),
  );
}
