/*
 * Narrows the plugin bridge to application updates, passing on download progress as plain numbers.
 */
import { getNativePlugin, listenToPlugin, type UpdatePlugin } from './bridge.ts';

export function getNativeUpdatePlugin(): UpdatePlugin | null {
  return getNativePlugin('OstUpdate');
}

/** Percents of the running download, where the shell reports them. */
export function onUpdateProgress(listener: (percent: number) => void): () => void {
  return listenToPlugin<{ percent: number }>(
    (onProgress) => getNativeUpdatePlugin()?.addListener?.('updateProgress', onProgress),
    ({ percent }) => {
      // The type isn't checked at run time, so an event without a numeric percent is skipped.
      if (typeof percent === 'number') listener(percent);
    },
  );
}
