import { useCallback, useEffect, useRef, useState } from 'react';
import { type AppState, useAppState } from '@/app/app-state.tsx';
import type { CatalogConflictReview } from '@/catalog/model/catalog-review.ts';
import {
  catalogReviews,
  conflictResolutionService,
  manualSync,
  quarantine,
  syncConflictStore,
  syncEngine,
} from '@/container/index.ts';
import { failureMessage } from '@/lib/failures.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import {
  EMPTY_CONFLICT_TELEMETRY,
  type SyncConflictRecord,
  type SyncConflictTelemetry,
} from '@/sync/model/conflict.ts';
import type { SyncCenterCounts } from '@/sync/model/quarantine.ts';
import { explainSync } from './explanations.ts';
import { describeRefusedRecord, type RefusedRecord } from './refused-record.ts';
import type { ReviewAction, ReviewNotice } from './review-actions.ts';

const syncCentreLog = logger.module('sync-centre');

/** Everything that waits for a person's choice. */
interface ReviewLists {
  catalog: CatalogConflictReview[];
  conflicts: SyncConflictRecord[];
  telemetry: SyncConflictTelemetry;
  quarantined: RefusedRecord[];
  counts: SyncCenterCounts;
}

/** Until the lists are read, the monitor's figures stand: zeros would say for a moment that all is well. */
function awaitLists({ syncSummary, syncMonitor }: AppState): ReviewLists {
  const { conflictCount, deadLetterCount } = syncMonitor;
  return {
    catalog: [],
    conflicts: [],
    telemetry: EMPTY_CONFLICT_TELEMETRY,
    quarantined: [],
    counts: { pendingCount: syncSummary.pendingCount, conflictCount, deadLetterCount },
  };
}

/** The lists of the open sync centre. `perform` carries out a choice and never fails: the notice tells. */
export function useSyncReview() {
  const { state, patchState } = useAppState();
  const [lists, setLists] = useState(() => awaitLists(state));
  const [isLoading, setIsLoading] = useState(false);
  const [notice, setNotice] = useState<ReviewNotice | null>(null);
  const latestLoad = useRef(0);
  const isOutcomeAwaited = useRef(false);

  const load = useCallback(async () => {
    latestLoad.current += 1;
    const turn = latestLoad.current;
    setIsLoading(true);
    try {
      const loaded = await readReviewLists();
      // An earlier load that ends later would bring settled records back.
      if (turn === latestLoad.current) setLists(loaded);
    } catch (error) {
      setNotice(failed(error, 'Falha ao carregar a revisão manual de conflitos.'));
    }
    if (turn === latestLoad.current) setIsLoading(false);
  }, []);

  const { finishedAt } = state.syncMonitor.progress;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a cycle that ended settled some records and refused others
  useEffect(() => {
    void load();
    if (finishedAt === null || !isOutcomeAwaited.current) return;
    isOutcomeAwaited.current = false;
    setNotice(outcomeOfSync(state));
  }, [load, finishedAt]);

  async function reload() {
    setNotice(null);
    await load();
  }

  async function perform({ run, done, failure }: ReviewAction) {
    setNotice(null);
    const outcome = await run().then(
      () => done,
      (error: unknown) => failed(error, failure),
    );
    await load();
    setNotice(outcome);
    // Without it the top bar would go on calling for the choice that was just made.
    syncEngine.refreshSyncMonitor(patchState).catch((error: unknown) => {
      syncCentreLog.warn('Falha ao atualizar monitor após revisão.', { error: failureMessage(error) });
    });
  }

  async function syncNow() {
    // Where another window does the exchange, this one hears of no outcome.
    setNotice({ tone: 'info', text: 'Sincronização solicitada.' });
    isOutcomeAwaited.current = true;
    await manualSync.request('incremental').catch((error: unknown) => {
      setNotice(failed(error, 'Falha ao pedir a sincronização.'));
    });
  }

  return { ...lists, isLoading, notice, reload, perform, syncNow };
}

export type SyncReview = ReturnType<typeof useSyncReview>;

async function readReviewLists(): Promise<ReviewLists> {
  const [catalog, conflicts, telemetry, quarantined, counts] = await Promise.all([
    catalogReviews.listCatalogConflictReviews(),
    conflictResolutionService.list(),
    syncConflictStore.telemetry(),
    quarantine.listQuarantinedRecords().then((records) => Promise.all(records.map(describeRefusedRecord))),
    quarantine.readSyncCenterCounts(),
  ]);
  return { catalog, conflicts, telemetry, quarantined, counts };
}

/** The cycle itself also succeeds when the server refused some of the changes. */
function outcomeOfSync(state: AppState): ReviewNotice {
  const { status, message } = explainSync(state, isLinkedToServer());
  return status === 'synced'
    ? { tone: 'success', text: 'Sincronização concluída.' }
    : { tone: 'warning', text: `Nem tudo foi sincronizado. ${message}` };
}

function failed(error: unknown, fallback: string): ReviewNotice {
  return { tone: 'danger', text: failureMessage(error) || fallback };
}
