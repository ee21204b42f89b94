/**
 * What the Android shell hands to the page as the global `ostNative`, before the page's scripts run. The page
 * itself is the same in a browser, where the global is missing. The shell's web view also offers the Web
 * Share API (`navigator.share`) for the system's share sheet.
 */
export interface NativeBridge {
  isNativePlatform?(): boolean;
  /** Asked when the bridge has no `isNativePlatform`: "android", or "web" outside the shell. */
  getPlatform?(): string;
  plugins: Partial<NativePlugins>;
}

export interface NativePlugins {
  /** Makes a PDF of the document and opens the share sheet for it. */
  OstPdf: { sharePdfFromHtml(document: { html: string; fileName: string }): Promise<unknown> };
  OstUpdate: UpdatePlugin;
  printer: { printHtml(job: { name: string; html: string }): Promise<unknown> };
  network: NetworkPlugin;
  lifecycle: LifecyclePlugin;
}

export interface UpdatePlugin {
  getInstalledVersion(): Promise<{ versionCode: number }>;
  /** Completes when the system's installer has the package; fails with a message for the user. */
  downloadAndInstall(source: { url: string }): Promise<unknown>;
  addListener?(event: 'updateProgress', listener: (progress: { percent: number }) => void): Registration;
}

interface NetworkPlugin {
  getStatus(): Promise<NetworkStatus>;
  addListener(event: 'statusChange', listener: (status: NetworkStatus) => void): Registration;
}

export interface NetworkStatus {
  connected: boolean;
}

interface LifecyclePlugin {
  addListener(event: 'stateChange', listener: (state: { isActive: boolean }) => void): Registration;
}

export type Registration = Promise<{ remove(): unknown }>;

declare global {
  var ostNative: NativeBridge | undefined;
}

export function isNativePlatform(): boolean {
  const bridge = globalThis.ostNative;
  if (!bridge) return false;
  if (bridge.isNativePlatform) return bridge.isNativePlatform();
  return (bridge.getPlatform?.() ?? 'web') !== 'web';
}

export function getNativePlugin<Name extends keyof NativePlugins>(name: Name): NativePlugins[Name] | null {
  return (isNativePlatform() && globalThis.ostNative?.plugins[name]) || null;
}

/**
 * Listens to a plugin, which takes a moment to register the listener. Ended before that, the listener hears
 * nothing and is removed as soon as it is registered. A plugin that is missing or refuses is silent.
 */
export function listenToPlugin<Detail>(
  register: (listener: (detail: Detail) => void) => Registration | undefined,
  listener: (detail: Detail) => void,
): () => void {
  let listening = true;
  const registration = Promise.resolve().then(() =>
    register((detail) => {
      if (listening) listener(detail);
    }),
  );
  const ignore = () => {};
  registration.catch(ignore);
  return () => {
    listening = false;
    registration.then((registered) => registered?.remove()).catch(ignore);
  };
}
