/*
 * Shows the overall state at the top of the sync centre: a toned badge, a message with advice, the
 * progress of a cycle and the times of the last sync and update. `explainSync` turns the app state
 * into status and words, and `syncCenterTone` then weighs that status against conflicts and
 * failures.
 */
import { useAppState } from '@/app/app-state.tsx';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { formatBuildLabel } from '@/platform/build-identity.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import type { SyncProgress } from '@/sync/model/monitor.ts';
import { Badge, QuantityBar } from '@/ui/index.ts';
import { explainSync } from './explanations.ts';
import { SYNC_STATUS_LABELS, syncCenterTone, triggerLabel } from './sync-labels.ts';

export function SyncStateHead({ conflictsAndQuarantine }: { conflictsAndQuarantine: number }) {
  const { state } = useAppState();
  const { syncSummary, syncMonitor } = state;
  const { attachmentReuploadCount, irrecoverableAttachmentCount } = syncMonitor;
  // The badge takes its label from this status, not directly from the app state's `syncStatus`.
  const { status, message, advice } = explainSync(state, isLinkedToServer());
  // A single failed attachment makes this 1, which is enough for a `danger` tone even when the
  // status is `synced`.
  const failures = syncSummary.failedCount + attachmentReuploadCount + irrecoverableAttachmentCount;
  const tone = syncCenterTone(status, conflictsAndQuarantine, failures);
  return (
    <div className="erp-sync-head">
      <div className="erp-sync-head__state">
        <Badge tone={tone}>{SYNC_STATUS_LABELS[status]}</Badge>
        <b>{message}</b>
        {advice && <p>{advice}</p>}
      </div>
      {syncMonitor.progress.status !== 'idle' && <Progress {...syncMonitor.progress} />}
      <p className="erp-desc">
        Última sincronização: {formatDateTimeBR(syncSummary.lastSyncAt)} · Atualizado em{' '}
        {formatDateTimeBR(syncSummary.updatedAt)}
        <br />
        Versão do app: {formatBuildLabel()}
      </p>
    </div>
  );
}

/**
 * `percent` runs from 0 to 100, while the bar takes a share: 40 becomes 0.4. The value for screen
 * readers is clamped to the declared range; the visible text shows the figure as given.
 */
function Progress({ status, trigger, percent }: SyncProgress) {
  return (
    <div className="erp-sync-head__progress">
      <span>{triggerLabel(trigger)}</span>
      <b>{percent}%</b>
      <div
        role="progressbar"
        aria-label="Progresso da sincronização"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.min(100, Math.max(0, percent))}
      >
        <QuantityBar share={percent / 100} tone={status === 'running' ? 'info' : 'neutral'} />
      </div>
    </div>
  );
}
