import { nonBlankOrAbsent } from '@/lib/stored-values.ts';
import type { StoreName, Stores, TransactionOver } from '@/store/types.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { RecordStore } from '../records/kind.ts';

export interface FileOwnersDependencies {
  syncRecords: Pick<Stores['syncRecords'], 'getByEntity'>;
  outbox: FollowUpWriter;
  transactionOver: TransactionOver;
}

export interface ChangedOwner<Owner> {
  record: Owner;
  /** The change waits for the next push. */
  isQueued: boolean;
}

/** Records of one kind that own files, as the uploads write them. */
export class FileOwners<Owner extends { id: string; updatedAt: string }> {
  private readonly name: StoreName;
  private readonly records: RecordStore<Owner>;
  private readonly deps: FileOwnersDependencies;

  constructor(name: StoreName, records: RecordStore<Owner>, deps: FileOwnersDependencies) {
    this.name = name;
    this.records = records;
    this.deps = deps;
  }

  read(id: string): Promise<Owner | undefined> {
    return this.records.getById(id);
  }

  /**
   * Changes the record as it stands now: somebody may have edited it while its file was on its way. `change`
   * gives null to leave it alone, as when the file was replaced meanwhile. What the server must learn is queued
   * in the same transaction: a page closed in between would leave the other devices without the file.
   */
  async change(
    id: string,
    change: (record: Owner) => Owner | null,
    isNewsToServer = false,
  ): Promise<ChangedOwner<Owner> | null> {
    return this.deps.transactionOver(this.name, 'outbox', 'syncRecords').run(async () => {
      const stored = await this.records.getById(id);
      const record = stored ? change(stored) : null;
      if (record === null) return null;
      await this.records.upsert(record);
      return { record, isQueued: isNewsToServer && (await this.queue(record)) };
    });
  }

  private async queue(record: Owner): Promise<boolean> {
    const sync = await this.deps.syncRecords.getByEntity(this.name, record.id);
    const baseRevision = nonBlankOrAbsent(sync?.remoteRevision)?.trim();
    const queued = await this.deps.outbox.enqueueFollowUp(buildRecordUpsert(this.name, record, baseRevision));
    return queued !== null;
  }
}

/** Null when the record no longer has the file. */
export function changeFile<File>(
  files: readonly File[],
  isMeant: (file: File) => boolean,
  change: (file: File) => File,
): File[] | null {
  return files.some(isMeant) ? files.map((file) => (isMeant(file) ? change(file) : file)) : null;
}
