import { reloadApp } from '@/app/reload.ts';
import { authService, syncEngine } from '@/container/index.ts';
import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';

const QUIET_MS = 5_000;
const CHECK_PERIOD_MS = 1_000;

let lastInputAt = 0;
/** Where somebody last typed, picked or clicked something. */
let usedPlace: string | null = null;

/** Listens at the document, so that no screen has to report what the user does. */
export function watchPageUse(): void {
  for (const type of ['input', 'change', 'click', 'drop']) document.addEventListener(type, noteUse, true);
  for (const type of ['pointerdown', 'keydown', 'wheel']) {
    document.addEventListener(type, noteInput, { capture: true, passive: true });
  }
}

/** A page under which somebody works must stay: notes that aren't saved yet would be gone. */
export function reloadOnceNothingIsLost(): void {
  const check = setInterval(() => {
    if (!isUnused()) return;
    // Asked for again, a reload begins anew: over a slow connection it would never come to its end.
    clearInterval(check);
    reloadApp();
  }, CHECK_PERIOD_MS);
}

function isUnused(): boolean {
  return (
    Date.now() - lastInputAt >= QUIET_MS &&
    usedPlace !== readPlace() &&
    document.querySelector('[aria-modal="true"]') === null &&
    !syncEngine.isRunning() &&
    !isCriticalRestoreInProgress()
  );
}

function noteUse(): void {
  noteInput();
  usedPlace = readPlace();
}

/** The module, and whose it is: signing in or out leaves nothing of what was typed before. */
function readPlace(): string {
  return `${authService.getCurrentUserSnapshot()?.id} ${location.hash}`;
}

function noteInput(): void {
  lastInputAt = Date.now();
}
