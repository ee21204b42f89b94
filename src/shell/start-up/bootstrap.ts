import type { AppState, PatchState } from '@/app/app-state.tsx';
import { loadTenantVertical } from '@/app/vertical.ts';
import {
  authService,
  companyProfileStore,
  deviceRelease,
  initializeLocalDatabase,
  networkMonitor,
  persistedValues,
  setOutboxHlcClock,
} from '@/container/index.ts';
import { SIGNED_OUT_STATE, signedInState } from '@/identity/widgets/auth-state.ts';
import { defaultFieldClock } from '@/platform/clock.ts';
import { outlastOtherRestore } from '@/platform/restore-marker.ts';
import { companyState } from './company-state.ts';
import { clearLegacySafeModeGuard } from './legacy-safe-mode.ts';
import { runPostBootstrapTasks } from './post-bootstrap.ts';
import { repairSyncLeftovers } from './sync-leftovers.ts';

let start: Promise<void> | null = null;

/** The start of this page: however often it is asked for, it happens once, and again only after it failed. */
export function bootstrapApplicationOnce(patchState: PatchState): Promise<void> {
  start ??= bootstrapApplication(patchState).catch((error: unknown) => {
    start = null;
    throw error;
  });
  return start;
}

async function bootstrapApplication(patchState: PatchState): Promise<void> {
  // First of all: whatever the start itself queues for the server needs its stamp.
  setOutboxHlcClock(defaultFieldClock);
  const online = networkMonitor.isOnline();
  patchState({ bootStatus: 'booting', online, syncStatus: online ? 'syncing' : 'offline' });
  await outlastOtherRestore(() =>
    patchState({ startNotice: 'Os dados deste aparelho estão sendo substituídos em outra janela.' }),
  );
  await initializeLocalDatabase(() =>
    patchState({ startNotice: 'Feche as outras janelas do sistema para concluir a atualização.' }),
  );
  // Before anything is queued, which a device without a clinic would count as its new one's.
  await deviceRelease.undo();
  clearLegacySafeModeGuard();
  await repairSyncLeftovers();
  await persistedValues.hydrateFoundationCache();
  await loadTenantVertical();
  patchState({
    ...companyState(companyProfileStore.loadCompanyProfile()),
    syncSummary: persistedValues.readSyncSummary(),
  });
  patchState({ ...(await readAuthState()), bootStatus: 'ready' });
  void runPostBootstrapTasks(patchState);
}

async function readAuthState(): Promise<Partial<AppState>> {
  const found = await authService.bootstrap();
  if (found.status === 'authenticated') return signedInState(found.context);
  if (found.status === 'unauthenticated') return SIGNED_OUT_STATE;
  return { ...SIGNED_OUT_STATE, authStatus: found.status, bootstrapReason: found.reason };
}
