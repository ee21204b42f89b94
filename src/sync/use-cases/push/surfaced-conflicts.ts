import { asPlainObject } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import { isAboutTexts, type SyncConflictRecorder } from '@/sync/model/conflict.ts';
import type { SyncConflictOutcome } from '@/sync/model/dispatch.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';

const log = logger.module('outbox-processor');

/** The choices that the push puts before the user. */
export class SurfacedConflicts {
  private readonly recorder: SyncConflictRecorder;

  constructor(recorder: SyncConflictRecorder) {
    this.recorder = recorder;
  }

  /** A failure is only logged: the change stays parked and can still be sent again. */
  async recordSurfaceableConflict(item: OutboxItem, outcome: SyncConflictOutcome): Promise<void> {
    const { aggregateType, aggregateId, payload } = item;
    const { remoteRecord = null, remoteRevision } = outcome;
    const localRecord = asPlainObject(payload.record);
    try {
      await this.recorder.record({ aggregateType, aggregateId, localRecord, remoteRecord, remoteRevision });
    } catch (error) {
      log.warn('Falha ao registrar conflito para resolução na UI', {
        aggregateType,
        aggregateId,
        error: String(error),
      });
    }
  }

  /** Left standing, the choice between two versions would later put an outdated one over a newer one. */
  async cleanupSurfaceableConflict({ aggregateType, aggregateId }: OutboxItem): Promise<void> {
    const held = await this.recorder.get(aggregateType, aggregateId);
    if (held && !isAboutTexts(held)) await this.recorder.resolve(aggregateType, aggregateId);
  }
}
