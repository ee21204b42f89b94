import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import {
  type CompanyProfile,
  companyDisplayName,
  createDefaultCompanyProfile,
} from '@/admin/model/company-profile.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { createInitialSyncMonitor, type SyncMonitorSnapshot, type SyncStatus } from '@/sync/model/monitor.ts';
import type { ServerHealth } from '@/sync/model/server.ts';
import { createEmptySyncSummary, type SyncSummary } from '@/sync/model/sync-summary.ts';
import type { RouteKey } from './modules.ts';

export type BootstrapReason = 'empty_installation' | 'orphaned_local_database';

export interface AppState {
  bootStatus: 'idle' | 'booting' | 'ready' | 'error';
  online: boolean;
  syncStatus: SyncStatus;
  authStatus: 'loading' | 'authenticated' | 'unauthenticated' | 'bootstrap_required' | 'initial_sync';
  bootstrapReason: BootstrapReason | null;
  currentUserId: string;
  currentUser: UserSnapshot | null;
  sessionExpiresAt: string | null;
  /** What the user chose; the shell shows the dashboard instead when the user may not open it. */
  activeModule: RouteKey;
  companyName: string;
  companyProfile: CompanyProfile;
  health: ServerHealth | null;
  healthError: string;
  syncSummary: SyncSummary;
  syncMonitor: SyncMonitorSnapshot;
}

export const NOBODY = 'system.local';

export const INITIAL_APP_STATE: AppState = {
  bootStatus: 'idle',
  online: true,
  syncStatus: 'offline',
  authStatus: 'loading',
  bootstrapReason: null,
  currentUserId: NOBODY,
  currentUser: null,
  sessionExpiresAt: null,
  activeModule: 'dashboard',
  companyName: '',
  companyProfile: createDefaultCompanyProfile(),
  health: null,
  healthError: '',
  syncSummary: createEmptySyncSummary(),
  syncMonitor: createInitialSyncMonitor(),
};

export type PatchState = (patch: Partial<AppState>) => void;

export interface AppStateContextValue {
  state: AppState;
  patchState: PatchState;
  setActiveModule: (route: RouteKey) => void;
  setCompanyProfile: (profile: CompanyProfile) => void;
}

const AppStateContext = createContext<AppStateContextValue | null>(null);

export function AppStateProvider({
  children,
  initialState = INITIAL_APP_STATE,
}: {
  children: ReactNode;
  initialState?: AppState;
}) {
  const [state, setState] = useState(initialState);
  const operations = useMemo(() => {
    const patchState: PatchState = (patch) => setState((current) => ({ ...current, ...patch }));
    return {
      patchState,
      setActiveModule: (activeModule: RouteKey) => patchState({ activeModule }),
      setCompanyProfile: (companyProfile: CompanyProfile) =>
        patchState({ companyProfile, companyName: companyDisplayName(companyProfile) }),
    };
  }, []);
  const value = useMemo(() => ({ state, ...operations }), [state, operations]);
  return <AppStateContext value={value}>{children}</AppStateContext>;
}

export function useAppState(): AppStateContextValue {
  const context = useContext(AppStateContext);
  if (!context) throw new Error('useAppState deve ser usado dentro de AppStateProvider.');
  return context;
}

export function useOnlineStatus(): boolean {
  return useAppState().state.online;
}

export function useSyncStatus(): Pick<AppState, 'syncStatus' | 'syncSummary'> {
  const { syncStatus, syncSummary } = useAppState().state;
  return { syncStatus, syncSummary };
}

/** The acting user that screens pass to the operations they call. */
export function useCurrentUser(): { userId: string; user: UserSnapshot | null } {
  const { currentUser, currentUserId } = useAppState().state;
  return { userId: currentUser?.id ?? currentUserId, user: currentUser };
}
