import { logger } from '@/platform/log.ts';
import type { SyncConflictOutcome } from '@/sync/model/dispatch.ts';
import { judgeConflict, type LwwVerdict, readRemoteUpdatedAt } from '@/sync/model/lww-verdict.ts';
import type { OutboxEnqueueInput, OutboxItem } from '@/sync/model/outbox.ts';
import { readOutboxRecordUpdatedAt } from '@/sync/model/outbox-change.ts';
import type { OutboxService } from '../outbox/outbox-service.ts';
import type { RecordQueue } from '../outbox/record-queue.ts';
import { findEntityOf, type SyncedEntity } from '../records/synced-entity.ts';
import type { PushJournal } from './push-journal.ts';
import type { PushTransaction } from './push-transaction.ts';
import type { SurfacedConflicts } from './surfaced-conflicts.ts';

const HELD_MESSAGE = 'Edição concorrente: aguardando resolução do usuário (manter local ou dispensar).';

const LOG_MESSAGES: Readonly<Record<LwwVerdict, string>> = {
  equal: 'Conflito LWW: timestamps iguais — dados já em sincronia',
  'local-newer': 'Conflito LWW: local mais recente — re-enfileirando com baseRevision correto',
  held: 'Conflito LWW remoto-mais-novo surfável: preservado local e parqueado para o usuário',
  'remote-wins': 'Conflito LWW: remoto mais recente — estado do servidor aplicado localmente',
};

const log = logger.module('outbox-processor');

interface LwwSettlementDeps {
  outbox: OutboxService;
  queue: RecordQueue;
  journal: PushJournal;
  conflicts: SurfacedConflicts;
  entities: readonly SyncedEntity[];
  transaction: PushTransaction;
}

/** Settles a change that crossed another one on the server: both are merged, or the last writer wins. */
export class LwwSettlement {
  private readonly deps: LwwSettlementDeps;

  constructor(deps: LwwSettlementDeps) {
    this.deps = deps;
  }

  /** Fails without a trace when something can't be stored: the change then waits for another attempt. */
  async handleLwwConflict(item: OutboxItem, outcome: SyncConflictOutcome): Promise<void> {
    const { aggregateType, aggregateId } = item;
    const entity = findEntityOf(item, this.deps.entities);
    await this.deps.transaction.run(async () => {
      if (entity && (await this.join(entity, item, outcome))) return;
      const verdict = judgeConflict(item, outcome, entity?.sendChosen !== undefined);
      if (await this.leaveToLaterEdits(item, outcome, verdict)) return;
      await this.apply(verdict, item, outcome, entity);
      const { remoteRevision } = outcome;
      log.info(LOG_MESSAGES[verdict], { aggregateType, aggregateId, remoteRevision });
    }, entity);
  }

  /** False for kinds of record of which one version has to win, and when the server didn't send its own. */
  private async join(
    entity: SyncedEntity,
    item: OutboxItem,
    { remoteRecord, remoteRevision }: SyncConflictOutcome,
  ): Promise<boolean> {
    const { outbox, queue, journal, conflicts } = this.deps;
    if (!entity.join || !remoteRecord || remoteRevision === undefined) return false;
    await outbox.markSucceeded(item, remoteRevision);
    await conflicts.cleanupSurfaceableConflict(item);
    // What is queued now names this revision.
    await journal.saveSyncRecord(item, 'pending', { remoteRevision });
    await entity.join(remoteRecord);
    const localRevisionOverride = await entity.readUpdatedAt(item.aggregateId);
    const waiting = await queue.listOfRecord(item);
    await journal.saveAcknowledged(item, waiting, { remoteRevision, localRevisionOverride });
    return true;
  }

  /**
   * An edit saved during the push holds the whole record and takes the place of what was sent. Sending the
   * old content again, or storing the server's, would overwrite it.
   */
  private async leaveToLaterEdits(
    item: OutboxItem,
    outcome: SyncConflictOutcome,
    verdict: LwwVerdict,
  ): Promise<boolean> {
    const { outbox, queue, journal } = this.deps;
    const laterEdits = await queue.listLaterEdits(item);
    if (laterEdits.length === 0) return false;
    await outbox.markSucceeded(item);
    // On the server's revision a later edit would pass, even one that is older than the version there. Without it
    // the edit is refused as well and judged by itself, and the user still gets to choose.
    const isNewest = laterEdits.every(
      ({ payload }) => readOutboxRecordUpdatedAt(payload) >= readRemoteUpdatedAt(outcome),
    );
    const baseRevision = isNewest && verdict !== 'held' ? outcome.remoteRevision : undefined;
    if (baseRevision !== undefined) await queue.rebase(laterEdits, baseRevision);
    await journal.saveAcknowledged(item, laterEdits, { remoteRevision: baseRevision });
    return true;
  }

  private async apply(
    verdict: LwwVerdict,
    item: OutboxItem,
    outcome: SyncConflictOutcome,
    entity: SyncedEntity | undefined,
  ): Promise<void> {
    switch (verdict) {
      case 'equal':
        return this.acknowledge(item, outcome, {
          strategy: 'lww_equal_timestamp',
          localRevision: readOutboxRecordUpdatedAt(item.payload),
        });
      case 'local-newer':
        return this.sendAgain(item, outcome);
      case 'held':
        return this.hold(item, outcome);
      case 'remote-wins':
        return this.acknowledge(item, outcome, {
          strategy: 'lww_remote_wins',
          localRevision: await applyRemoteRecord(item, outcome, entity),
        });
    }
  }

  private async acknowledge(
    item: OutboxItem,
    { remoteRevision }: SyncConflictOutcome,
    { strategy, localRevision }: { strategy: string; localRevision: string },
  ): Promise<void> {
    const { outbox, journal, conflicts } = this.deps;
    await outbox.markSucceeded(item, remoteRevision);
    await conflicts.cleanupSurfaceableConflict(item);
    await journal.saveSyncRecord(item, 'synced', { remoteRevision, localRevisionOverride: localRevision });
    await journal.recordStep(item, 'sync.ack', 'success', 'acked', { remoteRevision, strategy });
  }

  private async sendAgain(item: OutboxItem, { remoteRevision }: SyncConflictOutcome): Promise<void> {
    const { outbox, journal, conflicts } = this.deps;
    await outbox.markSucceeded(item, remoteRevision);
    await outbox.enqueue(onRevision(item, remoteRevision));
    await conflicts.cleanupSurfaceableConflict(item);
    await journal.saveSyncRecord(item, 'pending', { remoteRevision });
  }

  private async hold(item: OutboxItem, outcome: SyncConflictOutcome): Promise<void> {
    const { outbox, journal, conflicts } = this.deps;
    const { error, remoteRevision } = outcome;
    await conflicts.recordSurfaceableConflict(item, outcome);
    await outbox.markConflict(item, error, remoteRevision);
    // Without the server's revision: an edit of the held version would name it and replace the server's unasked.
    await journal.saveSyncRecord(item, 'conflict', {
      failureKind: 'conflict',
      errorMessage: HELD_MESSAGE,
    });
    await journal.recordStep(item, 'sync.conflict_detected', 'conflict', 'conflict', {
      error,
      remoteRevision,
      strategy: 'surfaced_for_user_resolution',
    });
  }
}

/** Gives the time of the version that this device then holds. */
async function applyRemoteRecord(
  { aggregateId }: OutboxItem,
  outcome: SyncConflictOutcome,
  entity: SyncedEntity | undefined,
): Promise<string> {
  if (outcome.remoteRecord) await entity?.storeServerVersion(outcome.remoteRecord);
  return (await entity?.readUpdatedAt(aggregateId)) ?? readRemoteUpdatedAt(outcome);
}

function onRevision(item: OutboxItem, baseRevision: string | undefined): OutboxEnqueueInput {
  const { type, payload, aggregateType, aggregateId, eventType, replaced } = item;
  const operation = eventType.slice(eventType.lastIndexOf('.') + 1) || 'upsert';
  return {
    type,
    payload,
    aggregateType,
    aggregateId,
    eventType,
    baseRevision,
    replaced,
    dedupeKey: `${aggregateType}:${aggregateId}:${operation}`,
  };
}
