/*
 * Assembles the sync centre as one dialog. `useSyncReview` is called once here and its result
 * handed to the panels in which a person decides, so they share the same lists, notice and reload.
 * The cards that only inform take their figures from the app state's monitor instead. Both sources
 * can change separately while the dialog is open.
 */
import { useAppState } from '@/app/app-state.tsx';
import type { RouteKey } from '@/app/modules.ts';
import type { Navigate } from '@/app/navigation.ts';
import { ActionBar, Button, Modal } from '@/ui/index.ts';
import { CatalogReviewPanel } from './catalog-review-panel.tsx';
import { ConflictHistory } from './conflict-history.tsx';
import { EditConflictPanel } from './edit-conflict-panel.tsx';
import { QuarantinePanel } from './quarantine-panel.tsx';
import { FailedAttachments, MissingProductImages, RecentConflicts, RecentRuns } from './recent-activity.tsx';
import { SyncIndicators } from './sync-indicators.tsx';
import { SyncStateHead } from './sync-state-head.tsx';
import { useSyncReview } from './use-sync-review.ts';
import './sync-centre.css';

interface SyncCenterProps {
  onClose: () => void;
  onNavigate: Navigate;
}

/** How this device stands with the clinic's server, and everything in it that needs a person. */
export function SyncCenterModal({ open, ...props }: SyncCenterProps & { open: boolean }) {
  // Closing unmounts the inner component and drops its lists and notice; opening mounts it anew,
  // which makes the review read its lists again. Keeping it mounted and only hiding it would show
  // what was read before.
  return open && <OpenSyncCenter {...props} />;
}

function OpenSyncCenter({ onClose, onNavigate }: SyncCenterProps) {
  const { syncStatus, syncMonitor, healthError } = useAppState().state;
  const review = useSyncReview();
  const { counts, conflicts, telemetry, isLoading, reload, syncNow } = review;
  // One sum feeds the head, the indicator and the conflicts card, so the three cannot disagree: 2
  // conflicts and 1 quarantined change show as 3 in the indicator and on the card.
  const conflictsAndQuarantine = counts.conflictCount + counts.deadLetterCount;

  // Given to the catalog panel, so that following a review to its module also closes the dialog.
  function openModule(route: RouteKey) {
    onNavigate(route);
    onClose();
  }

  // “Sincronizar agora” is blocked while offline and while a cycle runs, but reloading the lists
  // depends only on `isLoading`. The run history counts the server as reached only when the status
  // is not offline and the health error is empty.
  return (
    <Modal
      open
      size="lg"
      title="Central de sincronização"
      description="Estado global da sincronização, pendências locais, conflitos e execuções recentes."
      onClose={onClose}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={onClose}>
            Fechar
          </Button>
          <Button disabled={isLoading} onClick={reload}>
            {isLoading ? 'Atualizando...' : 'Atualizar revisão'}
          </Button>
          <Button
            tone="primary"
            disabled={syncStatus === 'offline' || syncMonitor.progress.status === 'running'}
            onClick={syncNow}
          >
            Sincronizar agora
          </Button>
        </ActionBar>
      }
    >
      <div className="erp-sync-centre">
        <SyncStateHead conflictsAndQuarantine={conflictsAndQuarantine} />
        {/* On a phone nobody finds the choice below all that needs none. */}
        <EditConflictPanel review={review} />
        <SyncIndicators
          pendingCount={counts.pendingCount}
          conflictsAndQuarantine={conflictsAndQuarantine}
          monitor={syncMonitor}
        />
        <CatalogReviewPanel review={review} onOpenModule={openModule} />
        <ConflictHistory telemetry={telemetry} heldCount={conflicts.length} />
        <QuarantinePanel review={review} />
        <RecentConflicts items={syncMonitor.recentConflicts} count={conflictsAndQuarantine} />
        <MissingProductImages items={syncMonitor.productImageIssues} />
        <FailedAttachments items={syncMonitor.attachmentIssues} />
        <RecentRuns
          items={syncMonitor.recentRuns}
          isServerReached={syncStatus !== 'offline' && healthError === ''}
        />
      </div>
    </Modal>
  );
}
