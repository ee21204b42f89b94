/*
 * Runs the backup screen: storage figures, export, and the restore that replaces this device's
 * data. All of it shares one state object, whose phase tells what is going on and whose pending
 * fields hold the step that waits for the user. A chosen file passes through take, which parks it
 * as locked or as ready to confirm; unlocking sends it through take again. Confirming prepares the
 * restore, and replaceData then runs it at once or, if something would be lost, after a second
 * consent. Failures end in fail, which sets the phase and shows a toast.
 */
import { useEffect, useRef, useState } from 'react';
import type {
  BackupContents,
  ExportedBackup,
  LockedBackup,
  OpenedFile,
} from '@/admin/model/backup-contents.ts';
import { BACKUP_FILE_TYPE } from '@/admin/model/backup-file.ts';
import type { StoreCount } from '@/admin/model/store-count.ts';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { scheduleAppReload } from '@/app/reload.ts';
import { backupExport, backupRestore, loadStoreCounts } from '@/container/admin.ts';
import { getStorageEstimate } from '@/container/index.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { orRefuse } from '@/lib/refusal.ts';
import { shareOrDownloadFile } from '@/platform/files.ts';
import { isDiskFull } from '@/platform/full-disk.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';
import { showToast } from '@/ui/index.ts';
import { percentOf } from './storage-use.ts';

const LAST_BACKUP_EXPORT_KEY = 'oeq.backup.lastExportedAt';
/**
 * In milliseconds, counted from the moment the success toast is raised.
 */
const RELOAD_AFTER_MS = 1_800;

/**
 * Derived from the parameter of run, so a change there shows up here when types are checked.
 */
type PreparedRestore = Parameters<typeof backupRestore.run>[0];

type BackupPhase =
  'idle' | 'exporting' | 'export_done' | 'reading_file' | 'validating' | 'restoring' | 'error';

export interface StorageUse {
  usageBytes: number;
  quotaBytes: number;
  /**
   * Whole number from percentOf, 0 when the quota is 0.
   */
  usagePercent: number;
  isPersisted: boolean;
}

interface BackupState {
  phase: BackupPhase;
  /**
   * Emptied when an export, a reading, an unlocking or a restore begins, and on cancel.
   */
  errorMessage: string;
  /**
   * ISO time, or an empty string when none is stored on this device.
   */
  lastExportedAt: string;
  storageEstimate: StorageUse | null;
  storeCounts: readonly StoreCount[];
  countsLoading: boolean;
  /** Written, but not yet in the user's hands. */
  exported: ExportedBackup | null;
  /** File names that the last export had to leave out. */
  unreadable: readonly string[];
  /** Waits for its password. */
  pendingProtected: LockedBackup | null;
  /** Waits for the user's confirmation. */
  pending: { contents: BackupContents; unsentHere: number } | null;
  /** Waits for the user to accept what can't be restored. */
  incomplete: PreparedRestore | null;
}

export type BackupScreenState = ReturnType<typeof useBackupState>;

export function useBackupState() {
  const companyName = useAppField('companyName');
  const { patchState } = useAppStateOperations();
  const requireStepUp = useStepUp();
  const [state, setState] = useState<BackupState>(() => ({
    phase: 'idle',
    errorMessage: '',
    lastExportedAt: readPersistentString(LAST_BACKUP_EXPORT_KEY) ?? '',
    storageEstimate: null,
    storeCounts: [],
    countsLoading: false,
    exported: null,
    unreadable: [],
    pendingProtected: null,
    pending: null,
    incomplete: null,
  }));
  // Merges into the newest state instead of the rendered one, so patches made after an await, or
  // two in a row, don't undo each other.
  const patch = (changes: Partial<BackupState>) => setState((current) => ({ ...current, ...changes }));
  // The screen keeps the full message, while the toast may be given a shorter one.
  const fail = (errorMessage: string, toast = errorMessage) => {
    patch({ phase: 'error', errorMessage });
    showToast(toast, 'danger');
  };

  async function reloadCounts() {
    patch({ countsLoading: true });
    // A failed load becomes null, and the counts already shown then stay as they are.
    const storeCounts = await loadStoreCounts().catch(() => null);
    patch({ countsLoading: false, ...(storeCounts && { storeCounts }) });
  }

  const isLoaded = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    // React's strict mode runs effects twice in development; the ref keeps the second run from
    // loading everything again.
    if (isLoaded.current) return;
    isLoaded.current = true;
    void getStorageEstimate().then((estimate) => {
      // Without an estimate both figures count as 0, and the patch below still stores the empty
      // estimate rather than an object with a percentage alone.
      const usagePercent = percentOf(estimate?.usageBytes ?? 0, estimate?.quotaBytes ?? 0);
      patch({ storageEstimate: estimate && { ...estimate, usagePercent } });
    });
    void reloadCounts();
  }, []);

  /** True when it ended well. */
  async function handleExport(passphrase: string): Promise<boolean> {
    patch({ phase: 'exporting', errorMessage: '', unreadable: [] });
    try {
      // orRefuse stands inside the try, so a refusal that it throws is reported like any other
      // failure.
      const exported = orRefuse(await backupExport.execute({ passphrase, companyName }));
      patch({ unreadable: exported.unreadable });
      // The share sheet opens only at a tap, and the last one was minutes ago.
      if (isNativePlatform()) patch({ phase: 'idle', exported });
      else await handOver(exported);
      return true;
    } catch (error) {
      fail(`Falha ao gerar backup${reasonOf(error)}`, 'Falha ao gerar backup. Tente novamente.');
      return false;
    }
  }

  // Called by handleExport outside the native app, and by the screen, at the user's tap, inside
  // it.
  async function handOver({ file, fileName }: ExportedBackup) {
    const isTaken = await shareOrDownloadFile({
      content: file,
      fileName,
      mimeType: BACKUP_FILE_TYPE,
      title: 'Backup da clínica',
    });
    // A file that wasn't taken doesn't count as a backup: the date stays, and so does exported,
    // which can then be offered again.
    if (!isTaken) return;
    const lastExportedAt = new Date().toISOString();
    writePersistentString(LAST_BACKUP_EXPORT_KEY, lastExportedAt);
    patch({ phase: 'export_done', lastExportedAt, exported: null });
    showToast(`Backup gerado: ${fileName}`, 'success');
  }

  // Common end of opening a file and of unlocking one. Each outcome sets the phase, so the callers
  // needn't.
  async function take(opened: OpenedFile) {
    // pendingProtected is left alone here, so after a wrong password the locked backup is still
    // there for another try.
    if (!opened.valid) return fail(opened.reason);
    if ('locked' in opened) return patch({ phase: 'idle', pendingProtected: opened.locked });
    const unsentHere = await backupRestore.countUnsent();
    const pending = { contents: opened.contents, unsentHere };
    return patch({ phase: 'idle', pending, pendingProtected: null });
  }

  async function handleFileSelected(file: File) {
    // Drops what an earlier file left behind, so that an unreadable new file can't leave the old
    // one waiting for confirmation.
    patch({ phase: 'reading_file', errorMessage: '', pending: null, pendingProtected: null });
    try {
      await take(await backupRestore.open(file));
    } catch (error) {
      fail(`Erro ao ler arquivo${reasonOf(error)}`, 'Erro ao ler arquivo de backup.');
    }
  }

  async function handleUnlockProtectedBackup(passphrase: string) {
    if (!state.pendingProtected) return;
    patch({ phase: 'validating', errorMessage: '' });
    try {
      // The unlocked content goes through check and take like a freshly opened file, and only a
      // valid one clears pendingProtected.
      await take(backupRestore.check(await state.pendingProtected.unlock(passphrase)));
    } catch (error) {
      fail(error instanceof Error ? error.message : 'Falha ao desbloquear backup criptografado.');
    }
  }

  function handleCancelRestore() {
    patch({ phase: 'idle', errorMessage: '', pending: null, pendingProtected: null, incomplete: null });
  }

  async function handleConfirmRestore() {
    if (!state.pending) return;
    // Comes before any change of state, so a user who breaks off here still finds the backup
    // waiting for confirmation.
    if (!(await requireStepUp('restaurar um backup no lugar dos dados deste aparelho'))) return;
    const { contents } = state.pending;
    await restoring(async () => {
      const prepared = orRefuse(await backupRestore.prepare(contents));
      if (prepared.losses.length > 0) {
        // Nothing has been replaced yet. The prepared restore is kept for handleRestoreAnyway, and
        // the app leaves its restoring state while the user decides.
        patch({ phase: 'idle', pending: null, incomplete: prepared });
        patchState({ isRestoring: false });
      } else await replaceData(prepared);
    });
  }

  // Needs no second step-up: incomplete is set only by handleConfirmRestore, after the user has
  // passed it.
  async function handleRestoreAnyway() {
    const { incomplete } = state;
    if (incomplete) await restoring(() => replaceData(incomplete));
  }

  // Frames both ways into a restore. Only a failure resets isRestoring here; after a success it
  // stays set until the reload, and work that stops halfway must reset it itself.
  async function restoring(work: () => Promise<void>) {
    patch({ phase: 'restoring', errorMessage: '' });
    patchState({ isRestoring: true });
    try {
      await work();
    } catch (error) {
      patchState({ isRestoring: false });
      // Both waiting steps are dropped, so after a failure the user starts again from the file.
      patch({ pending: null, incomplete: null });
      fail(
        `Falha ao restaurar${reasonOf(error)}`,
        'Falha ao restaurar. Veja o diagnóstico exibido na tela antes de tentar novamente.',
      );
    }
  }

  /** The phase stays: nothing may be saved here before the page has loaded anew. */
  async function replaceData(prepared: PreparedRestore) {
    // Must throw on a refusal before the next lines run, or the app would announce success and
    // reload.
    orRefuse(await backupRestore.run(prepared));
    showToast('Restauração concluída. Recarregando sistema...', 'success');
    scheduleAppReload(RELOAD_AFTER_MS);
  }

  return {
    state,
    reloadCounts,
    handleExport,
    handOver,
    handleFileSelected,
    handleUnlockProtectedBackup,
    handleCancelRestore,
    handleConfirmRestore,
    handleRestoreAnyway,
  };
}

/**
 * Ends the sentence begun by the caller: an Error with the message "x" gives ": x", and anything
 * without a message gives just a full stop. A full disk is tested first, because its own message
 * would not tell the user what to do.
 */
function reasonOf(error: unknown): string {
  if (isDiskFull(error)) return ': O aparelho está sem espaço. Libere espaço e tente de novo.';
  return error instanceof Error && error.message ? `: ${error.message}` : '.';
}
