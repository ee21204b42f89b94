/*
 * Runs the start-up code as a freshly loaded page without a network would, replacing single
 * container methods to make them fail. Each test opens a page of its own through openPage, and
 * patches are merged into page.state, which the tests read where the application would have React
 * state. They cover an empty installation, repeated and failed starts, the work after login and a
 * company name that changes in the database.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { IDBFactory } from 'fake-indexeddb';
import { expect, it, vi } from 'vitest';
import { type AppState, INITIAL_APP_STATE } from '@/app/app-state.tsx';

/** A page that has just been loaded, without a network. */
async function openPage() {
  stubStringStorage();
  vi.stubGlobal('fetch', async () => Promise.reject(new TypeError('Failed to fetch')));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Has to come before the imports below: bootstrap.ts keeps its start in a module variable, which
  // would otherwise carry over from the test before.
  vi.resetModules();
  const page = { state: INITIAL_APP_STATE };
  const patchState = (patch: Partial<AppState>) => {
    // The state is replaced but the page object stays, so a test that holds the object sees later
    // patches.
    page.state = { ...page.state, ...patch };
  };
  const container = await import('@/container/index.ts');
  const { bootstrapApplicationOnce } = await import('./bootstrap.ts');
  const { followCompanyProfile } = await import('./company-state.ts');
  const { runPostLoginBootstrap } = await import('./post-login.ts');
  return {
    page,
    container,
    start: () => bootstrapApplicationOnce(patchState),
    fetchClinic: () => runPostLoginBootstrap(patchState),
    followCompany: () => followCompanyProfile(patchState),
  };
}

it('opens an empty installation, even when a repair of old records fails', async () => {
  const { page, container, start } = await openPage();
  const repair = vi.spyOn(container.startUpRepairs, 'reconcileLegacyServiceConflicts');
  repair.mockRejectedValue(new Error('Fila ilegível'));
  await start();
  // Without this the test would also pass if the start never reached the failing repair.
  expect(repair).toHaveBeenCalledOnce();
  expect(page.state).toMatchObject({
    bootStatus: 'ready',
    authStatus: 'bootstrap_required',
    bootstrapReason: 'empty_installation',
    companyName: 'Ostrel Vidoda',
  });
});

it('starts once a page, and anew only after a failure', async () => {
  const { container, start } = await openPage();
  const bootstrap = vi.spyOn(container.authService, 'bootstrap');
  // Fails for the first call only; after that the spy runs the real method.
  bootstrap.mockRejectedValueOnce(new Error('Banco ilegível'));
  expect(await Promise.allSettled([start(), start()])).toMatchObject([
    { reason: new Error('Banco ilegível') },
    { reason: new Error('Banco ilegível') },
  ]);
  await Promise.all([start(), start()]);
  await start();
  // Two runs for five calls: the first two share the failed run, the other three share the one
  // that succeeded.
  expect(bootstrap).toHaveBeenCalledTimes(2);
});

it('comes to an end for the user of a new device, whatever became of its first data', async () => {
  const { container, start, fetchClinic } = await openPage();
  await start();
  vi.spyOn(container.syncEngine, 'refreshSyncMonitor').mockRejectedValue(new Error('Banco ilegível'));
  vi.spyOn(container.companyProfileStore, 'reloadCompanyProfile').mockRejectedValue(new Error('Sem perfil'));
  await expect(fetchClinic()).resolves.toBeUndefined();
});

it('shows what another window makes of the clinic, until the page closes', async () => {
  const { page, start, followCompany } = await openPage();
  await start();
  const { default: Dexie } = await import('dexie');
  // Dexie runs live queries only where it finds a browser's databases.
  Dexie.dependencies.indexedDB = new IDBFactory();
  const { getDatabase } = await import('@/store/database.ts');
  // Writes to the table directly, past the page's own profile store, as a save from another window
  // would arrive.
  const save = (tradeName: string) =>
    getDatabase().company.put({ key: 'profile', value: { tradeName }, updatedAt: '' });
  const unfollow = followCompany();
  await save('Haras Alfa');
  // The live query answers some time after the save, so the name is polled for.
  await vi.waitFor(() => expect(page.state.companyName).toBe('Haras Alfa'));
  unfollow();
});
