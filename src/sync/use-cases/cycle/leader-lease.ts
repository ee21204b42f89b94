import { randomId } from '@/lib/ids.ts';
import { asPlainObject, isOneOf, storedFields } from '@/lib/values.ts';
import {
  readPersistentString,
  removePersistentString,
  writePersistentString,
} from '@/platform/string-store.ts';
import { type StartTimer, startTimer } from './timers.ts';

export const SYNC_LEADER_KEY = 'erp:sync:leader';
export const LEADER_LEASE_MS = 45_000;

/** Which of this device's open pages syncs, and until when. */
export interface LeaderLease {
  tabId: string;
  expiresAt: number;
}

declare global {
  var __erpSyncTabId__: string | undefined;
}

/** The same for the whole life of the page, even when the application is evaluated in it twice. */
export function getSyncTabId(): string {
  if (typeof window === 'undefined') return 'tab-server';
  globalThis.__erpSyncTabId__ ??= `tab-${randomId()}`;
  return globalThis.__erpSyncTabId__;
}

export function readLeaderLease(): LeaderLease | null {
  try {
    const stored = storedFields<LeaderLease>(JSON.parse(readPersistentString(SYNC_LEADER_KEY) ?? 'null'));
    const { tabId, expiresAt } = stored;
    return typeof tabId === 'string' && typeof expiresAt === 'number' ? { tabId, expiresAt } : null;
  } catch {
    return null;
  }
}

export function writeLeaderLease(tabId: string, expiresAt: number): boolean {
  return writePersistentString(SYNC_LEADER_KEY, JSON.stringify({ tabId, expiresAt }));
}

export function releaseLeaderLease(tabId: string): void {
  if (readLeaderLease()?.tabId === tabId) removePersistentString(SYNC_LEADER_KEY);
}

const LEADER_REQUESTS = ['sync-requested', 'news-requested', 'news-awaited'] as const;
/** What a page can ask of the one that syncs: a whole cycle, or only what other devices changed. It can wait for that. */
export type LeaderRequest = (typeof LEADER_REQUESTS)[number];

type LeaderMessage =
  | { type: 'leader-changed'; leaderId: string; expiresAt: number }
  | { type: 'leader-released'; leaderId: string }
  | { type: 'news-fetched' }
  | { type: LeaderRequest };

/** The part of a broadcast channel that is used here. */
export type LeaderAnnouncements = Pick<BroadcastChannel, 'postMessage' | 'close' | 'onmessage'>;

export function openLeaderAnnouncements(): LeaderAnnouncements | null {
  return typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('erp-sync-leader');
}

/** Lets one of the device's open pages sync: two would send the same changes at the same time. */
export class SyncLeaderChannel {
  private readonly tabId: string;
  private readonly channel: LeaderAnnouncements | null;
  private readonly startTimer: StartTimer;
  private readonly awaitingNews = new Set<() => void>();
  private cancelRenewal = () => {};
  private closed = false;

  constructor(channel = openLeaderAnnouncements(), tabId = getSyncTabId(), start: StartTimer = startTimer) {
    this.channel = channel;
    this.tabId = tabId;
    this.startTimer = start;
  }

  getTabId(): string {
    return this.tabId;
  }

  isLeader(): boolean {
    return findLeader() === this.tabId;
  }

  isAnotherLeading(): boolean {
    const leader = findLeader();
    return leader !== null && leader !== this.tabId;
  }

  snapshot() {
    const lease = readLeaderLease();
    return {
      tabId: this.tabId,
      isLeader: this.isLeader(),
      leaderId: lease?.tabId ?? null,
      expiresAt: lease?.expiresAt ?? null,
    };
  }

  /** Takes or renews the lease, unless another page holds it. */
  ensureLeadership(): boolean {
    if (this.closed || this.isAnotherLeading()) return false;
    if (!this.takeLease()) {
      throw new Error('O navegador recusou gravar qual janela sincroniza. Libere espaço e tente novamente.');
    }
    return true;
  }

  /** What was saved in this page would otherwise wait until somebody works in the page that syncs. */
  askLeader(request: LeaderRequest): void {
    this.broadcast({ type: request });
  }

  /** Completes once the page that syncs has asked the server anew; never, when that page was killed. */
  awaitNews(): Promise<void> {
    return new Promise((resolve) => {
      this.awaitingNews.add(resolve);
      this.askLeader('news-awaited');
    });
  }

  tellNewsFetched(): void {
    this.broadcast({ type: 'news-fetched' });
  }

  /** Calls back when another page asks this one to sync; gives the end of the subscription. */
  onAsked(callback: (request: LeaderRequest) => void): () => void {
    const { channel } = this;
    if (channel === null) return () => {};
    channel.onmessage = ({ data }) => {
      const { type } = asPlainObject(data);
      if (isOneOf(LEADER_REQUESTS, type) && this.isLeader()) callback(type);
      if (type !== 'news-fetched') return;
      for (const goOn of this.awaitingNews) goOn();
      this.awaitingNews.clear();
    };
    return () => {
      channel.onmessage = null;
    };
  }

  /**
   * Calls back when the lease of another page runs out. A page that was killed leaves it behind, and without this
   * nobody would take up its work; one that is alive renews it, and then nothing happens.
   */
  watchForeignLease(onVacant: () => void): () => void {
    const lease = readLeaderLease();
    if (lease === null || !this.isAnotherLeading()) return () => {};
    // Timers are not exact: one that came a moment early would take the page for alive.
    return this.startTimer(lease.expiresAt - Date.now() + 1_000, () => {
      if (findLeader() === null) onVacant();
    });
  }

  /** Gives way to another page at once. This one may ask again: a page that was left can come back. */
  release(): void {
    this.cancelRenewal();
    releaseLeaderLease(this.tabId);
    this.broadcast({ type: 'leader-released', leaderId: this.tabId });
  }

  /** Gives the lease up for good. */
  close(): void {
    if (this.closed) return;
    this.release();
    this.closed = true;
    this.channel?.close();
  }

  private takeLease(): boolean {
    const expiresAt = Date.now() + LEADER_LEASE_MS;
    if (!writeLeaderLease(this.tabId, expiresAt)) return false;
    this.broadcast({ type: 'leader-changed', leaderId: this.tabId, expiresAt });
    this.armRenewal();
    return true;
  }

  private armRenewal(): void {
    this.cancelRenewal();
    this.cancelRenewal = this.startTimer(LEADER_LEASE_MS / 2, () => {
      if (this.isLeader()) this.takeLease();
    });
  }

  private broadcast(message: LeaderMessage): void {
    if (this.closed) return;
    try {
      this.channel?.postMessage({ ...message, sourceTabId: this.tabId, at: new Date().toISOString() });
    } catch (error) {
      // The browser has closed the channel of a page that it put aside: the lease holds without announcements.
      if (!(error instanceof DOMException && error.name === 'InvalidStateError')) throw error;
    }
  }
}

/** The page that syncs, if any. */
function findLeader(): string | null {
  const lease = readLeaderLease();
  return lease !== null && isInForce(lease) ? lease.tabId : null;
}

/** A lease that reaches further ahead than any can was written before the device's clock was set back. */
function isInForce({ expiresAt }: LeaderLease): boolean {
  const remaining = expiresAt - Date.now();
  return remaining > 0 && remaining <= LEADER_LEASE_MS;
}
