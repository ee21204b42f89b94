import { httpFetch } from '@/platform/http.ts';
import { isAppVisible, onAppForeground } from '@/platform/lifecycle.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { readPlatformOnline, watchPlatformConnection } from '@/platform/network-status.ts';
import { readPageLocation } from '@/platform/page.ts';
import {
  chooseBaseAddress,
  configuredSyncBase,
  DEFAULT_SYNC_SERVER_ORIGIN,
} from '../server-api/base-address.ts';
import { type StartTimer, startTimer } from './timers.ts';

const PROBE_TIMEOUT_MS = 5_000;
const PROBE_INTERVAL_MS = 60_000;

type OnlineListener = (online: boolean) => void;

/** Gives whether the server answered. */
type ServerQuestion = () => Promise<boolean>;

/** Online means that the clinic's server answers: a stable's router without internet says "connected" too. */
export class NetworkMonitor {
  private readonly listeners = new Set<OnlineListener>();
  private readonly startTimer: StartTimer;
  private currentOnline = readPlatformOnline();
  private stopWatching: (() => void) | null = null;

  constructor(start: StartTimer = startTimer) {
    this.startTimer = start;
  }

  isOnline(): boolean {
    return this.currentOnline;
  }

  /** The listener hears the current value at once, then each change. */
  subscribe(listener: OnlineListener): () => void {
    this.listeners.add(listener);
    listener(this.currentOnline);
    return () => this.listeners.delete(listener);
  }

  /**
   * Gives the function that ends the watch; a second start joins the first. `askForNews` takes the place of each
   * minute's probe: one question a minute is enough.
   */
  start(askForNews: ServerQuestion = async () => false): () => void {
    if (typeof window === 'undefined') return () => {};
    this.stopWatching ??= isNativePlatform() ? this.watchShell(askForNews) : this.watchBrowser(askForNews);
    return this.stopWatching;
  }

  async checkRealConnectivity(): Promise<boolean> {
    const probeUrl = resolveProbeUrl();
    if (!readPlatformOnline() || probeUrl === null) return readPlatformOnline();
    try {
      const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
      const response = await httpFetch(probeUrl, { credentials: 'omit', cache: 'no-store', signal });
      return response.ok;
    } catch {
      return false;
    }
  }

  /** The shell knows the connection better than a probe. */
  private watchShell(askForNews: ServerQuestion): () => void {
    return this.endingWith(
      watchPlatformConnection((connected) => this.updateCurrentOnline(connected, true)),
      this.askEachMinute(askForNews),
    );
  }

  private watchBrowser(askForNews: ServerQuestion): () => void {
    const stopListening = watchPlatformConnection((connected) => this.verifyAndEmit(connected, true));
    void this.verifyAndEmit(readPlatformOnline(), true);
    const stopAsking = this.askEachMinute(async () => {
      if (!(await askForNews())) await this.verifyAndEmit(readPlatformOnline(), false);
    });
    return this.endingWith(stopListening, stopAsking);
  }

  /** And at once when somebody returns. In a pocket a phone shouldn't wake its radio each minute. */
  private askEachMinute(ask: () => Promise<unknown>): () => void {
    let cancel = () => {};
    const askLater = () => {
      cancel();
      cancel = this.startTimer(PROBE_INTERVAL_MS, () => {
        askLater();
        // A hidden page may be the one that sends for the others: that an outage is over it has to notice.
        if (isAppVisible() || !this.currentOnline) void ask();
      });
    };
    askLater();
    const stopListening = onAppForeground(() => {
      askLater();
      void ask();
    });
    return () => {
      cancel();
      stopListening();
    };
  }

  private endingWith(...stops: (() => void)[]): () => void {
    return () => {
      for (const stop of stops) stop();
      this.stopWatching = null;
    };
  }

  private async verifyAndEmit(looksOnline: boolean, force: boolean): Promise<void> {
    this.updateCurrentOnline(looksOnline && (await this.checkRealConnectivity()), force);
  }

  /** With `force`, the listeners also hear a value that stayed the same. */
  private updateCurrentOnline(online: boolean, force: boolean): void {
    const isNews = force || online !== this.currentOnline;
    this.currentOnline = online;
    if (!isNews) return;
    for (const listener of this.listeners) listener(online);
  }
}

/** None for a page opened from a file: it could reach no server of its own. */
export function resolveProbeUrl(): string | null {
  const location = readPageLocation();
  if (location === null || !/^https?:/i.test(location.origin)) return null;
  const base = chooseBaseAddress(configuredSyncBase(), DEFAULT_SYNC_SERVER_ORIGIN, isLocalRuntimeHost());
  return `${base}/health`;
}

/** Narrower than the API client's test, except for "::1": elsewhere the probe goes to the real server. */
export function isLocalRuntimeHost(): boolean {
  const hostname = isNativePlatform() ? '' : (readPageLocation()?.hostname ?? '');
  return ['localhost', '127.0.0.1', '::1'].includes(hostname);
}
