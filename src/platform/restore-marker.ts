import { readPersistentString, removePersistentString, writePersistentString } from './string-store.ts';

export const CRITICAL_RESTORE_MARKER_KEY = 'ost:critical-local-restore-in-progress';
const RESTORE_LOCK = 'ost:critical-local-restore';

let releaseLock: (() => void) | null = null;

/** Tells every open page that the local data are being rewritten: none may sync meanwhile. */
export function setCriticalRestoreMarker(): void {
  writeMarker();
  releaseLock ??= holdRestoreLock();
}

export function clearCriticalRestoreMarker(): void {
  releaseLock?.();
  releaseLock = null;
  removePersistentString(CRITICAL_RESTORE_MARKER_KEY);
}

export function isCriticalRestoreInProgress(): boolean {
  return readPersistentString(CRITICAL_RESTORE_MARKER_KEY) !== null;
}

/**
 * A page closed in the middle of a restore leaves its marker behind, which would end syncing for good. The
 * browser frees the page's lock, though: a marker whose lock is free belongs to nobody.
 */
export async function removeStaleRestoreMarker(): Promise<void> {
  if (!isCriticalRestoreInProgress()) return;
  await requestRestoreLock({ ifAvailable: true }, (lock) => {
    if (lock) removePersistentString(CRITICAL_RESTORE_MARKER_KEY);
  });
}

/** Waits while another page rewrites the local data. `onWait` hears that there is something to wait for. */
export async function outlastOtherRestore(onWait: () => void): Promise<void> {
  await removeStaleRestoreMarker();
  if (!isCriticalRestoreInProgress()) return;
  onWait();
  // Free once the other page is done, reloaded or closed.
  await requestRestoreLock({}, () => void removePersistentString(CRITICAL_RESTORE_MARKER_KEY));
}

/** Hears when another page begins to rewrite the local data. */
export function onRestoreElsewhere(listener: () => void): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === CRITICAL_RESTORE_MARKER_KEY && newValue !== null) listener();
  });
}

function holdRestoreLock(): () => void {
  let over = false;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void requestRestoreLock({}, () => {
    // A page that started between the marker and the lock has taken the marker for a stale one.
    if (!over) writeMarker();
    return released;
  });
  return () => {
    over = true;
    release();
  };
}

function writeMarker(): void {
  writePersistentString(CRITICAL_RESTORE_MARKER_KEY, new Date().toISOString());
}

/** Runs nothing where the browser has no locks or refuses them. */
async function requestRestoreLock(
  options: LockOptions,
  whileHeld: (lock: Lock | null) => void | Promise<void>,
): Promise<void> {
  try {
    await globalThis.navigator?.locks?.request(RESTORE_LOCK, options, whileHeld);
  } catch {
    // The marker alone still protects the restore.
  }
}
