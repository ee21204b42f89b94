/*
 * Replaces the global `ostNative` with an Android bridge whose plugins record their jobs in plain
 * arrays instead of doing them. Tests read those arrays and drive the other direction through the
 * event sources: code under test registers with a plugin's `addListener`, and a later `emit` calls
 * it. The returned `plugins` is the very object that the bridge holds, so changes to it take
 * effect at once. The stub stays in place until Vitest's globals are unstubbed.
 */
import { vi } from 'vitest';
import type { NativeBridge, NetworkStatus } from '@/platform/native/bridge.ts';

/**
 * Runs the code under test inside the Android shell: all plugins answer, and what they were asked to do is
 * kept. Delete a plugin, or replace it, to see what happens without it.
 */
export function stubNativeShell() {
  const network = createEventSource<NetworkStatus>();
  const lifecycle = createEventSource<{ isActive: boolean }>();
  const updateProgress = createEventSource<{ percent: number }>();
  const printed: { name: string; html: string }[] = [];
  const sharedPdfs: { html: string; fileName: string }[] = [];
  const installed: string[] = [];
  let connected = true;

  const plugins: NativeBridge['plugins'] = {
    OstPdf: { sharePdfFromHtml: async (document) => sharedPdfs.push(document) },
    OstUpdate: {
      getInstalledVersion: async () => ({ versionCode: 41 }),
      downloadAndInstall: async ({ url }) => installed.push(url),
      addListener: (_event, listener) => updateProgress.listen(listener),
    },
    printer: { printHtml: async (job) => printed.push(job) },
    network: {
      getStatus: async () => ({ connected }),
      addListener: (_event, listener) => network.listen(listener),
    },
    lifecycle: { addListener: (_event, listener) => lifecycle.listen(listener) },
  };
  const bridge: NativeBridge = { getPlatform: () => 'android', plugins };
  vi.stubGlobal('ostNative', bridge);

  return {
    plugins,
    printed,
    sharedPdfs,
    installed,
    lifecycle,
    updateProgress,
    setConnected(now: boolean) {
      // Set before the event goes out, so a listener that asks `getStatus` in response gets the
      // new state.
      connected = now;
      network.emit({ connected });
    },
  };
}

function createEventSource<Detail>() {
  const listeners = new Set<(detail: Detail) => void>();
  return {
    listeners,
    // The listener is in the set as soon as this is called, even if the caller never awaits the
    // handle.
    listen: async (listener: (detail: Detail) => void) => {
      listeners.add(listener);
      return { remove: () => listeners.delete(listener) };
    },
    emit: (detail: Detail) => {
      for (const listener of listeners) listener(detail);
    },
  };
}
