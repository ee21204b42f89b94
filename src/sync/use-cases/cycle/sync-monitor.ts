import { failureText } from '@/lib/failures.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';
import {
  type AttachmentIssue,
  createIdleSyncProgress,
  type ProductImageIssue,
  type SyncMonitorSnapshot,
  type SyncProgress,
} from '@/sync/model/monitor.ts';
import { deriveSyncStatus, describeSituation, isAuthorizationExpired } from '@/sync/model/monitor-status.ts';
import type { SyncStatusReport } from '@/sync/model/server.ts';
import type { PatchSyncState } from '@/sync/model/state-patch.ts';
import type { SyncSummary } from '@/sync/model/sync-summary.ts';
import type { LocalSyncFigures, LocalSyncState } from './local-sync-figures.ts';

const monitorLog = logger.module('sync-monitor');

const REBUILD_SPACING_MS = 1_000;

/** Files that did not reach the server. Finding them means reading every encounter and every product. */
export interface MissingFilesReader {
  listFailedEncounterAttachments(): Promise<AttachmentIssue[]>;
  listProductImagesPendingUpload(): Promise<ProductImageIssue[]>;
  countProductPhotosPendingUpload(): Promise<{ semCopia: number; podemSubirDaqui: number }>;
}

export interface SyncMonitorDependencies {
  figures: Pick<LocalSyncFigures, 'read'>;
  missingFiles: MissingFilesReader;
  isOnline: () => boolean;
  hasDeviceKey: () => boolean;
  fetchSyncStatus: () => Promise<SyncStatusReport>;
  readSyncSummary: () => SyncSummary;
}

const NOT_YET_SYNCED = createIdleSyncProgress('automatic', 'Aguardando sincronização automática.');

type MissingFiles = Awaited<ReturnType<SyncMonitor['readMissingFiles']>>;

interface ServerView {
  report: SyncStatusReport | null;
  authExpired: boolean;
}

const NOTHING_HEARD: ServerView = { report: null, authExpired: false };

/** What takes long to learn, as it was last read. */
interface SlowReadings {
  server: ServerView;
  missingFiles: MissingFiles;
}

const NOTHING_READ: Readonly<SlowReadings> = {
  server: NOTHING_HEARD,
  missingFiles: {
    attachmentIssues: [],
    productImageIssues: [],
    attachmentReuploadCount: 0,
    irrecoverableAttachmentCount: 0,
    productPhotosWithoutRemoteCopy: 0,
    productPhotosUploadableHere: 0,
  },
};

/** The picture of the device's sync state that the screens show. */
export class SyncMonitor {
  /** The running cycle's progress, or the last one's. */
  progress = NOT_YET_SYNCED;
  private readonly deps: SyncMonitorDependencies;
  private slowReadings: SlowReadings = { ...NOTHING_READ };
  private lastSnapshot: SyncMonitorSnapshot | null = null;
  private rebuiltAt = 0;
  private refreshCount = 0;
  private shownRefresh = 0;

  constructor(deps: SyncMonitorDependencies) {
    this.deps = deps;
  }

  /** Asks the server and searches ten years of records for missing files, too: that can take long. */
  refresh(patchState: PatchSyncState): Promise<void> {
    const { slowReadings } = this;
    return this.rebuild(patchState, async (online) => {
      [slowReadings.server, slowReadings.missingFiles] = await Promise.all([
        this.askServer(online),
        this.readMissingFiles(),
      ]);
    });
  }

  /** What this device's records say; the rest stays as it was last read. */
  refreshFigures(patchState: PatchSyncState): Promise<void> {
    return this.rebuild(patchState, async () => {});
  }

  private async rebuild(
    patchState: PatchSyncState,
    readTheRest: (online: boolean) => Promise<void>,
  ): Promise<void> {
    if (isCriticalRestoreInProgress()) {
      monitorLog.info('Monitor de sync suspenso durante restore local crítico.');
      return;
    }
    this.refreshCount += 1;
    const turn = this.refreshCount;
    const { slowReadings } = this;
    const online = this.deps.isOnline();
    const [local] = await Promise.all([this.deps.figures.read(), readTheRest(online)]);
    const isForgotten = slowReadings !== this.slowReadings;
    // One that waited long for the server would bring back what it saw before the others, or before a wipe.
    if (isForgotten || turn < this.shownRefresh) return;
    this.shownRefresh = turn;
    this.show(patchState, online, local);
    this.rebuiltAt = Date.now();
  }

  /**
   * After each page of a long pull: the progress at once, the figures once a second. Rebuilding all of it each
   * time would make the first sync of a large clinic many times longer.
   */
  async showProgress(patchState: PatchSyncState, progress: SyncProgress): Promise<void> {
    this.progress = progress;
    if (Date.now() - this.rebuiltAt >= REBUILD_SPACING_MS) {
      await this.refreshFigures(patchState);
    } else if (this.lastSnapshot) {
      this.lastSnapshot = { ...this.lastSnapshot, progress };
      patchState({ syncMonitor: this.lastSnapshot });
    }
  }

  /** After the local data were wiped: nothing of the clinic before may show again. */
  forgetReadings(): void {
    this.progress = NOT_YET_SYNCED;
    this.slowReadings = { ...NOTHING_READ };
    this.lastSnapshot = null;
  }

  private async askServer(online: boolean): Promise<ServerView> {
    if (!online || !this.deps.hasDeviceKey()) return NOTHING_HEARD;
    try {
      return { report: await this.deps.fetchSyncStatus(), authExpired: false };
    } catch (error) {
      const message = failureText(error);
      monitorLog.warn('Falha ao consultar status remoto de sincronização.', { error: message });
      return { report: null, authExpired: isAuthorizationExpired(message) };
    }
  }

  private async readMissingFiles() {
    const { missingFiles } = this.deps;
    const [attachmentIssues, productImageIssues] = await Promise.all([
      missingFiles.listFailedEncounterAttachments(),
      missingFiles.listProductImagesPendingUpload(),
    ]);
    const photos = await missingFiles.countProductPhotosPendingUpload();
    return {
      attachmentIssues,
      productImageIssues,
      attachmentReuploadCount: attachmentIssues.length,
      irrecoverableAttachmentCount: attachmentIssues.filter((issue) => issue.needsReattach).length,
      productPhotosWithoutRemoteCopy: photos.semCopia,
      productPhotosUploadableHere: photos.podemSubirDaqui,
    };
  }

  private show(patchState: PatchSyncState, online: boolean, local: LocalSyncState): void {
    const { server, missingFiles } = this.slowReadings;
    const { report, authExpired } = server;
    const { pendingCount, failedCount, conflictCount, deadLetterCount, lastSuccessAt, ...lists } = local;
    const attachmentIssueCount = missingFiles.attachmentReuploadCount;
    const syncStatus = deriveSyncStatus({
      online,
      authExpired,
      isRunning: this.progress.status === 'running',
      pendingCount,
      failedCount,
      attachmentIssueCount,
      conflictCount,
      deadLetterCount,
    });
    const recentRuns = report?.recentRuns ?? [];
    const message = describeSituation(this.progress, syncStatus, attachmentIssueCount);
    this.lastSnapshot = {
      ...lists,
      ...missingFiles,
      conflictCount,
      deadLetterCount,
      progress: { ...this.progress, message },
      recentRuns,
    };
    const syncTimes = [lastSuccessAt, ...recentRuns.map((run) => run.finishedAt)].filter(isNonBlankText);
    patchState({
      online,
      syncStatus,
      syncSummary: {
        pendingCount,
        failedCount: failedCount + deadLetterCount + conflictCount,
        processedCount: recentRuns[0]?.acceptedItems ?? 0,
        updatedAt: new Date().toISOString(),
        lastSyncAt: syncTimes.sort().at(-1) ?? this.deps.readSyncSummary().lastSyncAt,
      },
      syncMonitor: this.lastSnapshot,
    });
  }
}
