/*
 * Runs one pass over the outbox: it tidies the rows, lists those that are due and pushes them
 * batch by batch. A batch is marked and journaled in one transaction, sent outside of it, and then
 * settled change by change through `OutcomeSettlement`, which gets `LwwSettlement` for conflicts.
 * Both settlements share the queue, journal, conflicts and transaction built in the constructor.
 * With no transport configured, the listed changes are postponed instead.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import { logger } from '@/platform/log.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import type { SyncConflictRecorder } from '@/sync/model/conflict.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { SyncDispatchOutcome, SyncTransport } from '@/sync/model/dispatch.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { splitIntoPushBatches } from '@/sync/model/push-batches.ts';
import type { OutboxService } from '../outbox/outbox-service.ts';
import { RecordQueue } from '../outbox/record-queue.ts';
import { findEntityOf, type SyncedEntity } from '../records/synced-entity.ts';
import { LwwSettlement } from './lww-settlement.ts';
import { OutcomeSettlement } from './outcome-settlement.ts';
import { PushJournal } from './push-journal.ts';
import { PushTransaction } from './push-transaction.ts';
import { SurfacedConflicts } from './surfaced-conflicts.ts';

/** One large record can time out by itself; after three batches nobody is there, and the rest keeps waiting. */
const MAX_UNANSWERED_BATCHES = 3;

const log = logger.module('outbox-processor');

export interface OutboxProcessorDeps {
  /** Built with a transaction of its own. */
  outbox: OutboxService;
  stores: Pick<Stores, 'outbox' | 'syncRecords' | 'encounters'>;
  audit: AuditWriter;
  transport: SyncTransport;
  conflictRecorder: SyncConflictRecorder;
  entities: readonly SyncedEntity[];
  transactionOver: TransactionOver;
}

/** Sends the waiting changes to the clinic's server and settles what it answers to each. */
export class OutboxProcessor {
  private readonly deps: OutboxProcessorDeps;
  private readonly transaction: PushTransaction;
  private readonly journal: PushJournal;
  private readonly settlement: OutcomeSettlement;
  /**
   * Guards this instance only; a second processor over the same stores has a flag of its own.
   */
  private running = false;

  constructor(deps: OutboxProcessorDeps) {
    const { outbox, stores, entities } = deps;
    const transaction = new PushTransaction(deps.transactionOver);
    const journal = new PushJournal(stores.syncRecords, deps.audit);
    const queue = new RecordQueue(stores.outbox);
    const conflicts = new SurfacedConflicts(deps.conflictRecorder);
    const shared = { outbox, queue, journal, conflicts, entities, transaction };
    this.deps = deps;
    this.transaction = transaction;
    this.journal = journal;
    this.settlement = new OutcomeSettlement({
      ...shared,
      lww: new LwwSettlement(shared),
      encounters: stores.encounters,
    });
  }

  /** Gives the number of changes that are settled with the server. */
  async process(watch?: SyncCycleWatch): Promise<number> {
    // A call during a running pass doesn't wait for it but gives 0 at once. Nothing is awaited
    // between this check and setting the flag, so two calls can't both get through.
    if (this.running) {
      log.debug('Processamento ignorado porque já existe um ciclo em execução.');
      return 0;
    }
    this.running = true;
    try {
      return await this.runPass(watch);
    } finally {
      // Also reached when the pass throws, for example on an abort; otherwise every later call
      // would be ignored.
      this.running = false;
    }
  }

  private async runPass(watch?: SyncCycleWatch): Promise<number> {
    // Comes before listing, so that rows left in processing by a pass that broke off can be picked
    // up again in this one.
    await this.tidyOutbox();
    const items = await this.deps.outbox.listProcessable();
    if (items.length === 0) return 0;
    // Checked only after listing, because the waiting changes are to be marked as postponed.
    if (!this.deps.transport.isConfigured()) return this.postpone(items);
    const settled = await this.pushAll(items, watch);
    // Settled changes can free others that had to wait for them. Those go out in a later pass, as
    // `items` was listed before.
    await this.realign('Outbox reavaliada após processamento para liberar eventos causais pendentes.');
    return settled;
  }

  private async tidyOutbox(): Promise<void> {
    const { outbox } = this.deps;
    await outbox.requeueStaleProcessing();
    await this.realign('Outbox realinhada por ordem causal de agregado.');
    const count = await outbox.purgeSyncedOperationalResidue();
    if (count > 0) log.info('Resíduos operacionais synced removidos da outbox local.', { count });
  }

  private async realign(message: string): Promise<void> {
    const count = await this.deps.outbox.realignCausalOrder();
    if (count > 0) log.info(message, { count });
  }

  private async postpone(items: readonly OutboxItem[]): Promise<number> {
    for (const item of items) await this.settlement.postpone(item);
    log.warn('Processamento do outbox adiado: transporte remoto indisponível', { count: items.length });
    return 0;
  }

  /**
   * Each batch is settled before the next one is taken: a long push that ends half-way leaves two changes in
   * flight, not all of them.
   */
  private async pushAll(items: readonly OutboxItem[], watch?: SyncCycleWatch): Promise<number> {
    let settled = 0;
    let unansweredBatches = 0;
    for (const batch of splitIntoPushBatches(items)) {
      // An abort takes effect between batches only: it makes `process` throw, and what earlier
      // batches settled stays settled.
      watch?.signal.throwIfAborted();
      const outcomes = await this.push(batch);
      settled += outcomes.filter(({ isSettled }) => isSettled).length;
      watch?.progressed();
      // One reply of another kind, even 'retry', shows that somebody is there and sets the count
      // back to 0. The length is checked because `every` is true for an empty list, and a batch of
      // which nothing was taken says nothing about the server.
      const isUnanswered = outcomes.length > 0 && outcomes.every(({ kind }) => kind === 'unavailable');
      unansweredBatches = isUnanswered ? unansweredBatches + 1 : 0;
      // The batches that remain haven't been marked as processing, so their rows stay as they
      // were.
      if (unansweredBatches === MAX_UNANSWERED_BATCHES) break;
    }
    return settled;
  }

  private async push(batch: readonly OutboxItem[]) {
    const taken = await this.take(batch);
    const outcomes = await this.send(taken);
    const results: { kind: SyncDispatchOutcome['kind']; isSettled: boolean }[] = [];
    for (const [index, item] of taken.entries()) {
      // Replies are matched by position, so a transport has to answer in the order of `taken`. If
      // it gives 2 replies for 3 changes, the third counts as 'retry' and isn't lost.
      const outcome = outcomes[index] ?? { kind: 'retry', error: 'Resultado ausente do transporte.' };
      results.push({ kind: outcome.kind, isSettled: await this.settlement.settle(item, outcome) });
    }
    return results;
  }

  private async take(batch: readonly OutboxItem[]): Promise<OutboxItem[]> {
    const { outbox, stores, entities } = this.deps;
    return this.transaction.run(
      async () => {
        const items: OutboxItem[] = [];
        for (const listed of batch) {
          const waiting = await outbox.markProcessing(listed);
          if (!waiting) continue;
          const prepared = await findEntityOf(waiting, entities)?.prepare?.(waiting);
          // The row has to hold what is really sent, since a later attempt starts from the row.
          if (prepared) await stores.outbox.put(prepared);
          const item = prepared ?? waiting;
          await this.journal.recordStep(item, 'sync.dispatch', 'success', 'sent', { type: item.type });
          await this.journal.saveSyncRecord(item, 'processing');
          items.push(item);
        }
        return items;
      },
      ...batch.map((listed) => findEntityOf(listed, entities)),
    );
  }

  private async send(items: readonly OutboxItem[]): Promise<SyncDispatchOutcome[]> {
    const { transport } = this.deps;
    // A transport that can take several changes gets the whole batch in one call; otherwise each
    // change waits for the reply to the one before it.
    if (transport.sendBatch) return transport.sendBatch(items);
    const outcomes: SyncDispatchOutcome[] = [];
    for (const item of items) outcomes.push(await transport.send(item));
    return outcomes;
  }
}
