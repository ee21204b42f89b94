import type { TransactionOver } from '@/store/types.ts';
import type { SyncedEntity } from '../records/synced-entity.ts';

/**
 * The waiting change, its record's sync state, the audit trail and the held conflicts change together: a page
 * closed in between would leave a change that nobody sends and nobody sees.
 */
export class PushTransaction {
  private readonly transactionOver: TransactionOver;

  constructor(transactionOver: TransactionOver) {
    this.transactionOver = transactionOver;
  }

  /** `entities` whose records are written as well. */
  run<Result>(
    work: () => Promise<Result>,
    ...entities: readonly (SyncedEntity | undefined)[]
  ): Promise<Result> {
    const recordTables = entities.flatMap((entity) => entity?.tables ?? []);
    return this.transactionOver('outbox', 'syncRecords', 'auditEvents', 'appState', ...recordTables).run(
      work,
    );
  }
}
