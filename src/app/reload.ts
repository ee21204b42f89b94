/**
 * Reloads the page, either at once or after a delay that can be cancelled by clearing the returned
 * timer.
 */
export function reloadApp(): void {
  window.location.reload();
}

export function scheduleAppReload(milliseconds: number): ReturnType<typeof setTimeout> {
  return setTimeout(reloadApp, milliseconds);
}
