import { getStoredTenantId } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { notifySyncApplied } from '@/platform/window-events.ts';
import type { UnsettledRows } from '@/store/types.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { SyncPullRequest, SyncPullResponse } from '@/sync/model/server-replies.ts';
import type { StartTimer } from '../cycle/timers.ts';
import { PULL_PAGE_LIMIT_MAX } from '../server-api/sync-endpoints.ts';
import type { PulledChanges } from './pulled-changes.ts';

const PULL_PAGE_ATTEMPTS = 3;
const RETRY_DELAY_MS = 600;

const pullLog = logger.module('sync-engine');

export interface RemotePullDependencies {
  changes: PulledChanges;
  unsettled: Pick<UnsettledRows, 'beginFirstPull'>;
  /** Takes over what other windows have stored, their place in the feed among it. */
  hydrateFoundationCache: () => Promise<void>;
  readSyncCursor: () => string;
  writeSyncCursor: (cursor: string) => Promise<void>;
  pullSyncEvents: (request: SyncPullRequest) => Promise<SyncPullResponse>;
  /** Has all that only lacked a way to the server tried again. */
  retryUnreached: () => Promise<unknown>;
  startTimer: StartTimer;
}

/** Fetches what the clinic's other devices changed since the last pull, page by page. */
export class RemotePull {
  private readonly deps: RemotePullDependencies;
  /** Not after every answer: a record too large for a slow line would use up the phone's data. */
  private wasLastAnswered = false;

  constructor(deps: RemotePullDependencies) {
    this.deps = deps;
  }

  /** `onPage` hears how many pages and items have been applied so far. */
  async pull(watch: SyncCycleWatch, onPage: (pages: number, items: number) => Promise<void>): Promise<void> {
    const tenantId = getStoredTenantId();
    if (tenantId === null) throw new Error('Tenant de sincronização ausente para pull remoto.');
    const fetchAfter = (place: string) =>
      this.fetchWithRetry({ cursor: place || null, limit: PULL_PAGE_LIMIT_MAX, tenantId }, watch.signal);
    // A window that takes over in the middle of a first sync would otherwise begin it again.
    await this.deps.hydrateFoundationCache();
    let cursor = this.deps.readSyncCursor();
    if (cursor === '') await this.deps.unsettled.beginFirstPull();
    let coming: Promise<SyncPullResponse> | null = fetchAfter(cursor);
    let pages = 0;
    let items = 0;
    try {
      while (coming) {
        const page = acceptPage(await coming, watch);
        const reached: string = page.cursor || cursor;
        const hasMoved = reached !== cursor;
        const isMoreExpected = page.hasMore && page.items.length > 0;
        cursor = reached;
        // The next page travels while this one is stored: a first sync has thousands of them.
        coming = isMoreExpected && hasMoved ? fetchAfter(cursor) : null;
        // Its failure is told when its turn comes, or never if storing this one fails first.
        coming?.catch(() => {});
        await this.deps.changes.apply(page.items);
        pages += 1;
        items += page.items.length;
        // Only now: a page that failed must come again.
        if (hasMoved) await this.deps.writeSyncCursor(cursor);
        await onPage(pages, items);
        if (isMoreExpected && !hasMoved) warnOfStandstill({ cursor, pages, items });
      }
    } finally {
      if (items > 0) notifySyncApplied({ reason: 'remote-pull', itemCount: items });
    }
  }

  private async fetchWithRetry(request: SyncPullRequest, signal: AbortSignal): Promise<SyncPullResponse> {
    for (let attempt = 1; ; attempt += 1) {
      signal.throwIfAborted();
      try {
        const page = await this.deps.pullSyncEvents(request);
        if (!this.wasLastAnswered) await this.deps.retryUnreached();
        this.wasLastAnswered = true;
        return page;
      } catch (error) {
        this.wasLastAnswered = false;
        if (attempt === PULL_PAGE_ATTEMPTS) {
          throw error instanceof Error ? error : new Error('Falha de rede ao puxar página do pull.');
        }
        await this.wait(RETRY_DELAY_MS * attempt);
      }
    }
  }

  private wait(delayMs: number): Promise<void> {
    return new Promise((resolve) => {
      this.deps.startTimer(delayMs, resolve);
    });
  }
}

function acceptPage(page: SyncPullResponse, watch: SyncCycleWatch): SyncPullResponse {
  // The cycle may have been ended while the server answered: then another one writes, or a restore.
  watch.progressed();
  watch.signal.throwIfAborted();
  if (!page.success) throw new Error(page.error || 'Falha ao puxar alterações remotas.');
  return page;
}

function warnOfStandstill(position: { cursor: string; pages: number; items: number }): void {
  pullLog.warn(
    'Pull parou: servidor diz hasMore mas o cursor não avançou. Provável página cheia de registros sem last_event_id — progresso parado neste ciclo. Ver RUNBOOK-0021 §8.3 (toda escrita em canonical_records avança o cursor).',
    position,
  );
}
