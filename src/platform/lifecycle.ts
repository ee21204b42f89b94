import { getNativePlugin, isNativePlatform, listenToPlugin } from './native/bridge.ts';

/** Calls back each time the user returns to the application. */
export function onAppForeground(callback: () => void): () => void {
  if (typeof document === 'undefined') return () => {};
  return isNativePlatform() ? onShellActive(callback) : onPageVisible(callback);
}

function onShellActive(callback: () => void): () => void {
  return listenToPlugin<{ isActive: boolean }>(
    (onStateChange) => getNativePlugin('lifecycle')?.addListener('stateChange', onStateChange),
    ({ isActive }) => {
      if (isActive) callback();
    },
  );
}

function onPageVisible(callback: () => void): () => void {
  const onVisibilityChange = () => {
    if (document.visibilityState === 'visible') callback();
  };
  document.addEventListener('visibilitychange', onVisibilityChange);
  return () => document.removeEventListener('visibilitychange', onVisibilityChange);
}
