/*
 * Turns the server's answer to one sent change into local state. `settle` branches on the kind of
 * outcome: a success goes through `acknowledge`, a conflict either fails for manual review or is
 * handed to `lww`, and the others end in `fail`. Both `acknowledge` and `fail` do their writes
 * within a single `PushTransaction.run`, and the journal is given the same facts as the queue. The
 * boolean result tells the caller whether the change is dealt with; false means that it was
 * written down as failed, held or postponed.
 */
import type { AuditOutcome } from '@/audit/model/event.ts';
import { failureText } from '@/lib/failures.ts';
import { logger } from '@/platform/log.ts';
import type { EncountersRepository } from '@/store/types.ts';
import type { SyncConflictOutcome, SyncDispatchOutcome } from '@/sync/model/dispatch.ts';
import { judgeConflict, readRemoteUpdatedAt } from '@/sync/model/lww-verdict.ts';
import type { OutboxFailureKind, OutboxItem } from '@/sync/model/outbox.ts';
import { findStandingVersion } from '@/sync/model/passed-over-change.ts';
import type { OutboxService } from '../outbox/outbox-service.ts';
import type { RecordQueue } from '../outbox/record-queue.ts';
import { storeVersionOfServer } from '../pull/pulled-changes.ts';
import { findEntityOf, type SyncedEntity } from '../records/synced-entity.ts';
import type { LwwSettlement } from './lww-settlement.ts';
import type { PushJournal } from './push-journal.ts';
import type { PushTransaction } from './push-transaction.ts';
import type { SurfacedConflicts } from './surfaced-conflicts.ts';

const log = logger.module('outbox-processor');

interface OutcomeSettlementDeps {
  outbox: OutboxService;
  queue: RecordQueue;
  journal: PushJournal;
  conflicts: SurfacedConflicts;
  entities: readonly SyncedEntity[];
  transaction: PushTransaction;
  lww: LwwSettlement;
  encounters: EncountersRepository;
}

/**
 * `kind` reaches both the queue row, through `markFailed`, and the sync state, through
 * `saveFailed`. Without `audited`, `fail` records no audit step, which is how an unreachable
 * server is treated.
 */
interface Failure {
  kind: OutboxFailureKind;
  error: string;
  remoteRevision?: string | undefined;
  /** What the record's sync state says when it isn't the error itself. */
  message?: string;
  audited?: readonly [eventType: string, outcome: AuditOutcome, syncStatus: string];
}

/** Brings a change, its record's sync state and the audit trail to what the server answered. */
export class OutcomeSettlement {
  private readonly deps: OutcomeSettlementDeps;

  constructor(deps: OutcomeSettlementDeps) {
    this.deps = deps;
  }

  /** True when the server has the change, or its conflict is decided. */
  async settle(item: OutboxItem, outcome: SyncDispatchOutcome): Promise<boolean> {
    switch (outcome.kind) {
      case 'success':
        // The acknowledgement comes first and in a transaction of its own. Adopting the number
        // afterwards can fail without undoing it, and the change still counts as sent.
        await this.acknowledge(item, outcome.remoteRevision);
        if (outcome.canonicalEncounterNumber && isEncounter(item)) {
          await this.adoptCanonicalEncounterNumber(item, outcome.canonicalEncounterNumber);
        }
        return true;
      case 'conflict':
        return this.settleConflict(item, outcome);
      case 'unavailable':
        return this.fail(item, { kind: 'unavailable', error: outcome.reason });
      case 'retry':
        return this.retryLater(item, outcome.error);
      case 'permanent_failure':
        return this.fail(item, {
          kind: 'permanent',
          error: outcome.error,
          audited: ['sync.reject', 'rejected', 'failed'],
        });
    }
  }

  /** For an installation without a server. */
  async postpone(item: OutboxItem): Promise<void> {
    await this.fail(item, {
      kind: 'unavailable',
      error: 'Transporte remoto indisponível nesta instalação.',
      message: 'Sincronização remota ainda não configurada.',
    });
  }

  private async acknowledge(item: OutboxItem, remoteRevision?: string): Promise<void> {
    const { outbox, queue, journal, conflicts, entities, transaction } = this.deps;
    const entity = findEntityOf(item, entities);
    await transaction.run(async () => {
      // Listed once, before the row is marked: the rebase, the sync state, the cleanup of
      // conflicts and the last step all decide by this same list.
      const later = await queue.listLaterEdits(item);
      const acknowledged = await outbox.markSucceeded(item, remoteRevision);
      await entity?.noteAccepted?.(item);
      await queue.deleteOutdated(item);
      // Kinds of records that name no revision are judged by their times alone.
      const based = later.filter(({ baseRevision }) => baseRevision !== undefined);
      // An edit made while this one was on its way still names the revision it was built on. If it
      // names '3' and the server now answers '4', it is handed on to be rebased to '4'; without an
      // answered revision it stays as it is.
      if (remoteRevision !== undefined) await queue.rebase(based, remoteRevision);
      await journal.saveAcknowledged(item, later, { remoteRevision });
      await journal.recordStep(item, 'sync.ack', 'success', 'acked', { remoteRevision });
      // A later edit that is itself in conflict still needs the choice that is kept for this
      // record, so the cleanup waits.
      const isStillHeld = later.some(({ status }) => status === 'conflict');
      if (!isStillHeld) await conflicts.cleanupSurfaceableConflict(item);
      // Only with no later edit may the record be finished. Otherwise the server's version could
      // replace newer local content, and the record would be marked as synced with an edit still
      // waiting.
      if (entity && later.length === 0) await finishRecord(entity, acknowledged);
    }, entity);
  }

  private async settleConflict(item: OutboxItem, outcome: SyncConflictOutcome): Promise<boolean> {
    const { aggregateType, aggregateId } = item;
    const { error, remoteRevision } = outcome;
    // A kind that no entity answers for is treated like one where no version gives way, so its
    // conflicts go to manual review unless the local change is the newer.
    const { versions = 'none-gives-way' } = findEntityOf(item, this.deps.entities) ?? {};
    // The edit after one whose receipt got lost is refused for this device's own version: nobody has to settle that.
    const isNewest = readRemoteUpdatedAt(outcome) !== '' && judgeConflict(item, outcome) === 'local-newer';
    // With the error 'Antigo' and no remote time, `isNewest` is false. A kind whose versions don't
    // give way then fails with the message 'Antigo Política: manual-review.', while the audit step
    // keeps the bare 'Antigo'.
    if (!isNewest && versions === 'none-gives-way') {
      log.warn('Conflito requer revisão manual', { aggregateType, aggregateId });
      return this.fail(item, {
        kind: 'conflict',
        error,
        remoteRevision,
        message: `${error} Política: manual-review.`,
        audited: ['sync.conflict_detected', 'conflict', 'conflict'],
      });
    }
    // An error while settling must not count as a decision: it becomes a transient failure and
    // `settle` gives false.
    try {
      await this.deps.lww.handleLwwConflict(item, outcome);
      return true;
    } catch (failure) {
      const reason = failureText(failure);
      log.warn('applyRemoteRecord: falha ao aplicar registro remoto localmente', {
        aggregateType,
        aggregateId,
        error: reason,
      });
      return this.retryLater(item, reason);
    }
  }

  private retryLater(item: OutboxItem, error: string): Promise<false> {
    return this.fail(item, { kind: 'transient', error, audited: ['sync.retry', 'failure', 'failed'] });
  }

  /**
   * The result type is the literal false, so callers can return it directly as their own answer.
   */
  private async fail(item: OutboxItem, failure: Failure): Promise<false> {
    const { outbox, journal, transaction } = this.deps;
    const { kind, error, remoteRevision, message = error, audited } = failure;
    await transaction.run(async () => {
      // The journal needs the row that `markFailed` gives back, since `saveFailed` decides by its
      // status. `item` still has the status from before the failure.
      const row = await outbox.markFailed(item, error, kind);
      await journal.saveFailed(row, { remoteRevision, failureKind: kind, errorMessage: message });
      if (!audited) return;
      const [eventType, outcome, syncStatus] = audited;
      await journal.recordStep(item, eventType, outcome, syncStatus, { error, remoteRevision });
    });
    return false;
  }

  /** Nothing but the number changes: with a time of its own this would count as an edit. */
  private async adoptCanonicalEncounterNumber(item: OutboxItem, encounterNumber: string): Promise<void> {
    const { encounters, entities, transaction } = this.deps;
    const id = item.aggregateId;
    try {
      await transaction.run(
        async () => {
          // Read from the store rather than taken from the payload: the upsert writes the whole
          // encounter, and fields edited since the change was queued would otherwise be lost. A
          // missing encounter, or one that already has the number, is left alone.
          const encounter = await encounters.getById(id);
          if (!encounter || encounter.encounterNumber === encounterNumber) return;
          await encounters.upsert({ ...encounter, encounterNumber });
          const previous = encounter.encounterNumber;
          log.info('Número de atendimento definitivo adotado do servidor', { id, encounterNumber, previous });
        },
        findEntityOf(item, entities),
      );
    } catch (error) {
      log.warn('Falha ao adotar número canônico do atendimento', { id, error: String(error) });
    }
  }
}

/** The record as the server has it. */
async function finishRecord(entity: SyncedEntity, item: OutboxItem): Promise<void> {
  // The server's version has to be stored before `markSynced`, which may read the stored record to
  // set its status. In the other order the status would land on a version about to be replaced.
  const standing = findStandingVersion(item);
  if (standing) await storeVersionOfServer(entity, standing);
  await entity.markSynced?.(item.aggregateId);
}

/**
 * Both spellings count. Under any other, a change would be acknowledged without its number being
 * adopted.
 */
function isEncounter({ aggregateType }: OutboxItem): boolean {
  return aggregateType === 'encounters' || aggregateType === 'encounter';
}
