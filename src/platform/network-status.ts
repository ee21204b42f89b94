import { getNativePlugin, isNativePlatform, listenToPlugin, type NetworkStatus } from './native/bridge.ts';

/** What the platform says at once; online where it says nothing. Whether the server answers is another matter. */
export function readPlatformOnline(): boolean {
  return isNativePlatform() || (globalThis.navigator?.onLine ?? true);
}

/** Reports each change of the connection; the native shell also reports how it stands now. */
export function watchPlatformConnection(onChange: (connected: boolean) => void): () => void {
  return isNativePlatform() ? watchShell(onChange) : watchBrowser(onChange);
}

function watchShell(onChange: (connected: boolean) => void): () => void {
  const network = getNativePlugin('network');
  let watching = true;
  const stopListening = listenToPlugin<NetworkStatus>(
    (onStatusChange) => network?.addListener('statusChange', onStatusChange),
    ({ connected }) => onChange(connected),
  );
  const askStatus = async () => (network ? (await network.getStatus()).connected : true);
  askStatus()
    // A shell that can't tell counts as online: a wrong "offline" would keep the clinic from syncing.
    .catch(() => true)
    .then((connected) => {
      if (watching) onChange(connected);
    });
  return () => {
    watching = false;
    stopListening();
  };
}

function watchBrowser(onChange: (connected: boolean) => void): () => void {
  if (typeof window === 'undefined') return () => {};
  const onOnline = () => onChange(true);
  const onOffline = () => onChange(false);
  window.addEventListener('online', onOnline);
  window.addEventListener('offline', onOffline);
  return () => {
    window.removeEventListener('online', onOnline);
    window.removeEventListener('offline', onOffline);
  };
}
