import type { TransactionRunner } from '@/store/types.ts';
import type { PushedEntity } from '../model/pushed-entity.ts';

export type TransactionOver = (tables: readonly string[]) => TransactionRunner;

/**
 * The waiting change, its record's sync state, the audit trail and the held conflicts change together: a page
 * closed in between would leave a change that nobody sends and nobody sees.
 */
export class PushTransaction {
  private readonly transactionOver: TransactionOver;

  constructor(transactionOver: TransactionOver) {
    this.transactionOver = transactionOver;
  }

  /** `entity` when its records are written as well. */
  run<Result>(work: () => Promise<Result>, entity?: PushedEntity): Promise<Result> {
    const tables = ['outbox', 'syncRecords', 'auditEvents', 'appState', ...(entity?.tables ?? [])];
    return this.transactionOver(tables).run(work);
  }
}
