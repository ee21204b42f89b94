/*
 * Holds the state shared by the whole app and the hooks that read and change it. The context
 * carries a store, not the state itself, so a change doesn't redraw everything below the provider;
 * components subscribe to the whole state or to one field. Every change made through these
 * operations ends in `patchState`, which also drops what was kept for the previous user when the
 * user id changes.
 */
import { createContext, type ReactNode, useContext, useState, useSyncExternalStore } from 'react';
import {
  type CompanyProfile,
  companyDisplayName,
  createDefaultCompanyProfile,
} from '@/admin/model/company-profile.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { WatchedValue } from '@/lib/watched-value.ts';
import { createInitialSyncMonitor, type SyncMonitorSnapshot, type SyncStatus } from '@/sync/model/monitor.ts';
import type { ServerHealth } from '@/sync/model/server.ts';
import { createEmptySyncSummary, type SyncSummary } from '@/sync/model/sync-summary.ts';
import { forgetWork } from './kept-work.ts';
import type { RouteKey } from './modules.ts';
import { forgetLists } from './shared-list.ts';

export type BootstrapReason = 'empty_installation' | 'orphaned_local_database';

export interface AppState {
  bootStatus: 'idle' | 'booting' | 'ready' | 'error';
  /** What the person has to do for the start to go on. */
  startNotice: string;
  /** This page is replacing the data of the device: nobody may work in it until it has loaded anew. */
  isRestoring: boolean;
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

/**
 * The user id while nobody is signed in; `currentUser` is null in the initial state too.
 */
export const NOBODY = 'system.local';

export const INITIAL_APP_STATE: AppState = {
  bootStatus: 'idle',
  startNotice: '',
  isRestoring: false,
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

export interface AppStateOperations {
  patchState: PatchState;
  setActiveModule: (route: RouteKey) => void;
  setCompanyProfile: (profile: CompanyProfile) => void;
}

export interface AppStateContextValue extends AppStateOperations {
  state: AppState;
}

/**
 * What the context really holds. `readState` and `subscribe` stay within this file; screens get
 * the hooks.
 */
interface AppStateStore extends AppStateOperations {
  readState: () => AppState;
  subscribe: (listener: () => void) => () => void;
}

const AppStateContext = createContext<AppStateStore | null>(null);

export function AppStateProvider({
  children,
  initialState = INITIAL_APP_STATE,
}: {
  children: ReactNode;
  initialState?: AppState;
}) {
  // The initializer runs once per mounted provider, so a later change of `initialState` has no
  // effect.
  const [store] = useState(() => createStore(initialState));
  return <AppStateContext value={store}>{children}</AppStateContext>;
}

/** All of the state: a component that reads it is drawn again several times a second while a sync runs. */
export function useAppState(): AppStateContextValue {
  const { readState, subscribe, ...operations } = useStore();
  // The rest spread makes a new object on each call, but the functions in it stay the same, so
  // they can serve as effect dependencies.
  return { state: useSyncExternalStore(subscribe, readState), ...operations };
}

/** One field of the state, and no word of the others. */
export function useAppField<Field extends keyof AppState>(field: Field): AppState[Field] {
  const { readState, subscribe } = useStore();
  // React compares the field with its last value by identity: a patch that leaves this field alone
  // causes no redraw, and an object changed in place would go unnoticed.
  return useSyncExternalStore(subscribe, () => readState()[field]);
}

export function useAppStateOperations(): AppStateOperations {
  // Subscribes to nothing, so a component that only changes the state isn't redrawn when it
  // changes.
  return useStore();
}

export function useOnlineStatus(): boolean {
  return useAppField('online');
}

export function useSyncStatus(): Pick<AppState, 'syncStatus' | 'syncSummary'> {
  // Two separate subscriptions, so changes to other fields, such as `syncMonitor`, don't redraw
  // the caller.
  return { syncStatus: useAppField('syncStatus'), syncSummary: useAppField('syncSummary') };
}

/**
 * One shared array: a fresh `[]` on each call would look like a change to effects and memos that
 * depend on it.
 */
const NO_PERMISSIONS: readonly string[] = [];

/** The acting user that screens pass to the operations they call. */
export function useCurrentUser(): {
  userId: string;
  user: UserSnapshot | null;
  permissions: readonly string[];
} {
  const user = useAppField('currentUser');
  const userId = useAppField('currentUserId');
  // The id of the loaded user wins; without one, the id in the state stands in, which is `NOBODY`
  // at the start.
  return { userId: user?.id ?? userId, user, permissions: user?.permissionSnapshot ?? NO_PERMISSIONS };
}

function createStore(initialState: AppState): AppStateStore {
  const state = new WatchedValue(initialState);
  const patchState: PatchState = (patch) => {
    const before = state.read();
    // A shallow merge: nested objects are replaced whole, and a key given as undefined overwrites
    // the old value.
    const next = { ...before, ...patch };
    // This runs before the write, so that whoever is told of the new user doesn't find the lists
    // and work of the one before.
    if (next.currentUserId !== before.currentUserId) {
      forgetLists();
      forgetWork();
    }
    state.write(next);
  };
  return {
    readState: state.read,
    subscribe: state.subscribe,
    patchState,
    setActiveModule: (activeModule) => patchState({ activeModule }),
    // `companyName` is derived here alone; patching `companyProfile` directly would leave the old
    // name in place.
    setCompanyProfile: (companyProfile) =>
      patchState({ companyProfile, companyName: companyDisplayName(companyProfile) }),
  };
}

function useStore(): AppStateStore {
  const store = useContext(AppStateContext);
  if (!store) throw new Error('useAppState deve ser usado dentro de AppStateProvider.');
  return store;
}
