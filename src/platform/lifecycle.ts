/*
 * Gives callers one subscription for the return to the foreground, fed by the native shell's
 * plugin or by the page's visibility. The source is chosen once, at subscription, and the returned
 * function ends it.
 */
import { getNativePlugin, isNativePlatform, listenToPlugin } from './native/bridge.ts';

/** Calls back each time the user returns to the application. */
export function onAppForeground(callback: () => void): () => void {
  if (typeof document === 'undefined') return () => {};
  return isNativePlatform() ? onShellActive(callback) : onPageVisible(callback);
}

/** Whether somebody may be looking at the application. */
export function isAppVisible(): boolean {
  return typeof document === 'undefined' || document.visibilityState === 'visible';
}

function onShellActive(callback: () => void): () => void {
  return listenToPlugin<{ isActive: boolean }>(
    (onStateChange) => getNativePlugin('lifecycle')?.addListener('stateChange', onStateChange),
    ({ isActive }) => {
      // State changes that report an inactive application are dropped.
      if (isActive) callback();
    },
  );
}

function onPageVisible(callback: () => void): () => void {
  const onVisibilityChange = () => {
    if (isAppVisible()) callback();
  };
  // Removal needs this same function object, so the handler is kept in a constant.
  document.addEventListener('visibilitychange', onVisibilityChange);
  return () => document.removeEventListener('visibilitychange', onVisibilityChange);
}
