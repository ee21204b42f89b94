import { restoreProduct } from '@/catalog/model/restored-product.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import { getStoredTenantId, isLinkedToServer } from '@/platform/device-values.ts';
import { withFileOnDisk } from '@/platform/growing-file.ts';
import { removeKeptForms } from '@/platform/kept-forms.ts';
import { logger } from '@/platform/log.ts';
import { clearCriticalRestoreMarker, setCriticalRestoreMarker } from '@/platform/restore-marker.ts';
import type { BackupRows, RestorableRows, StoredBlob, StoreName, Stores } from '@/store/types.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';
import { isUnsentChange, queueAnew } from '@/sync/model/restored-change.ts';
import type { BackupContents, BackupFileEntry, OpenedFile } from '../model/backup-contents.ts';
import { openBackupFile } from './open-backup.ts';
import { listRecordedFiles } from './recorded-files.ts';
import { labelOfStore } from './store-labels.ts';

export interface BackupRestoreDependencies {
  audit: Pick<Stores['audit'], 'append'>;
  refusalOfStores: (stores: BackupContents['stores'], version: number) => string | null;
  prepareRestorableRows: (stores: BackupContents['stores'], version: number) => Promise<RestorableRows>;
  replaceAllRows: (
    rows: BackupRows,
    untouched: readonly StoreName[],
  ) => Promise<Readonly<Record<StoreName, number>>>;
  files: {
    listBlobKeys: () => Promise<string[]>;
    getStoredBlob: (key: string) => Promise<StoredBlob | null>;
    putStoredBlob: (file: StoredBlob) => Promise<void>;
    deleteBlob: (key: string) => Promise<void>;
  };
  getCurrentUser: () => UserSnapshot | null;
  /** Changes and files that only this device has. */
  countPendingChanges: () => Promise<number>;
  stopRunningCycles: () => Promise<void>;
  kindNames: KindNames;
  /** Unties the device from its clinic; `undo` ties it again. */
  deviceRelease: { begin: () => Promise<void>; undo: () => Promise<void> };
}

export interface PreparedRestore extends RestorableRows {
  readonly files: readonly BackupFileEntry[];
  readonly isOtherClinic: boolean;
  /** What the backup names and nobody can bring back, for the person who decides. */
  readonly losses: readonly { readonly label: string; readonly count: number }[];
}

/** Other windows end what they have under way by loading anew. */
const OTHER_WINDOWS_MS = 1_000;

const log = logger.module('backup-state');

/** Puts a backup in the place of all that this device holds. Until its one transaction is through, nothing is lost. */
export class BackupRestore {
  private readonly deps: BackupRestoreDependencies;

  constructor(deps: BackupRestoreDependencies) {
    this.deps = deps;
  }

  /** Fails only when the file can't be read at all. */
  async open(file: Blob): Promise<OpenedFile> {
    const opened = await openBackupFile(file);
    return 'contents' in opened ? this.check(opened.contents) : opened;
  }

  /** A plain backup, or one just unlocked. */
  check(contents: BackupContents): OpenedFile {
    const reason = this.deps.refusalOfStores(contents.stores, contents.meta.databaseVersion);
    return reason === null ? { valid: true, contents } : { valid: false, reason };
  }

  /** How many changes a restore would take from this device, and from the clinic's server. */
  async countUnsent(): Promise<number> {
    return isLinkedToServer() ? this.deps.countPendingChanges() : 0;
  }

  /** Everything that can be judged before anything changes. Uses up the contents. */
  prepare({ meta, stores, files, unsent, tenantId }: BackupContents) {
    return answer(async (): Promise<PreparedRestore> => {
      this.refuseUnlessPermitted();
      const prepared = await this.deps.prepareRestorableRows(stores, meta.databaseVersion);
      const { rows, leftOut } = prepared;
      const changes = Array.isArray(unsent) ? unsent.filter(isUnsentChange) : [];
      rows.outbox = changes.map((change) => ({ ...queueAnew(change, this.deps.kindNames) }));
      const unsentProducts = new Set(
        changes
          .filter(({ aggregateType }) => aggregateType === 'products')
          .map(({ aggregateId }) => aggregateId),
      );
      rows.products = rows.products.map((row) => restoreProduct(row, unsentProducts.has(String(row['id']))));
      const missingFiles = await this.countMissingFiles(rows, files);
      const losses = Object.entries(leftOut).map(([name, count]) => ({
        label: labelOfStore(name, this.deps.kindNames),
        count,
      }));
      if (missingFiles > 0) losses.push({ label: 'Arquivos de anexo', count: missingFiles });
      return { ...prepared, files, losses, isOtherClinic: this.isOtherClinic(tenantId, rows.users) };
    });
  }

  /** The page has to load anew afterwards: what it keeps in memory is of the time before. */
  run(prepared: PreparedRestore) {
    return answer(async () => {
      this.refuseUnlessPermitted();
      const startedAt = Date.now();
      setCriticalRestoreMarker();
      try {
        await this.deps.stopRunningCycles();
        await new Promise((resolve) => setTimeout(resolve, OTHER_WINDOWS_MS));
        const counts = await this.replace(prepared);
        // From here on the clinic is the restored one, whatever else goes wrong.
        const restoredTotal = Object.values(counts).reduce((sum, count) => sum + count, 0);
        await this.complete(prepared, restoredTotal, Date.now() - startedAt);
        return { restoredTotal };
      } catch (error) {
        log.error('[BACKUP_RESTORE] FAIL', { error: String(error) });
        clearCriticalRestoreMarker();
        throw error;
      }
    });
  }

  private async replace({ rows, untouched, files, isOtherClinic }: PreparedRestore) {
    const added: string[] = [];
    try {
      await this.addFiles(files, added);
      if (isOtherClinic) await this.deps.deviceRelease.begin();
      return await this.deps.replaceAllRows(rows, untouched);
    } catch (error) {
      await orLog('Aparelho segue sem vínculo até o próximo início.', () => this.deps.deviceRelease.undo());
      for (const key of added) await this.deps.files.deleteBlob(key).catch(() => {});
      throw error;
    }
  }

  /** Those whose place is free; the others still belong to the records of today. */
  private async addFiles(files: readonly BackupFileEntry[], added: string[]): Promise<void> {
    const taken = new Set(await this.deps.files.listBlobKeys());
    for (const file of files) {
      if (taken.has(file.key)) continue;
      added.push(file.key);
      await this.store(file);
    }
  }

  /** Nothing here may turn a restored clinic into a failure: the user would try again or give up. */
  private async complete(
    { files, isOtherClinic }: PreparedRestore,
    restoredTotal: number,
    durationMs: number,
  ): Promise<void> {
    if (isOtherClinic) await removeKeptForms();
    for (const file of files) {
      await orLog('Arquivo do backup não substituiu o deste aparelho.', async () => {
        if (await this.differs(file)) await this.store(file);
      });
    }
    await orLog('Restauração sem registro na auditoria.', () =>
      this.deps.audit.append({
        id: createId('audit'),
        entityName: 'backup',
        entityId: '',
        eventType: 'backup.restore.completed',
        actorId: 'system',
        payload: { restoredTotal, durationMs },
        occurredAt: new Date().toISOString(),
        outcome: 'success',
        origin: 'system',
        module: 'backup',
      }),
    );
    log.info('[BACKUP_RESTORE] DONE', { restoredTotal, durationMs });
  }

  private async differs({ key, size, storedAt }: BackupFileEntry): Promise<boolean> {
    const stored = await this.findReadable(key);
    return stored?.size !== size || stored.storedAt !== storedAt;
  }

  /** The browser can lose the content of a file that it still lists. */
  private async findReadable(key: string): Promise<StoredBlob | null> {
    try {
      const stored = await this.deps.files.getStoredBlob(key);
      await stored?.blob.slice(0, 1).arrayBuffer();
      return stored;
    } catch {
      return null;
    }
  }

  private async store({ key, mimeType, storedAt, read }: BackupFileEntry): Promise<void> {
    const content = await read();
    const put = (blob: Blob) =>
      this.deps.files.putStoredBlob({ key, blob, mimeType, size: blob.size, storedAt });
    await withFileOnDisk(content, mimeType, put);
    // A private window's database holds only the way to that file, which is gone by now.
    if (!(await this.findReadable(key))) await put(new Blob([content], { type: mimeType }));
  }

  private async countMissingFiles(rows: BackupRows, files: readonly BackupFileEntry[]): Promise<number> {
    const known = new Set(['', ...files.map(({ key }) => key), ...(await this.deps.files.listBlobKeys())]);
    const lost = listRecordedFiles(rows).filter(({ key, isUploaded }) => !isUploaded && !known.has(key));
    return new Set(lost.map(({ key }) => key)).size;
  }

  private isOtherClinic(tenantId: unknown, users: readonly PlainObject[]): boolean {
    if (isNonBlankText(tenantId)) return tenantId !== getStoredTenantId();
    const userId = this.deps.getCurrentUser()?.id;
    return !users.some(({ id }) => id === userId);
  }

  private refuseUnlessPermitted(): void {
    if (!can(this.deps.getCurrentUser(), 'backup.record.restore')) {
      refuse('Restauração bloqueada por permissão do perfil atual.');
    }
  }
}

async function orLog(message: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(message, { error: String(error) });
  }
}
