/*
 * Turns what a use case reports into a full audit entry and appends it to the trail. Defaults lie
 * undermost, the caller's fields over them, and the id and the actor on top. Numbering is left to
 * the store, so the returned event doesn't show a revision that was given there.
 */
import { createId } from '@/lib/ids.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { Stores } from '@/store/types.ts';
import type { AuditCaptureInput, AuditEvent, AuditWriter } from '../model/event.ts';

/** Writes the audit trail. Call it inside the transaction of the change: both land, or neither. */
export class AuditService implements AuditWriter {
  private readonly trail: Stores['audit'];

  constructor(trail: Stores['audit']) {
    this.trail = trail;
  }

  async capture({ actor, ...given }: AuditCaptureInput): Promise<AuditEvent> {
    const event: AuditEvent = {
      payload: {},
      occurredAt: new Date().toISOString(),
      origin: 'web',
      outcome: 'success',
      syncStatus: 'not_applicable',
      sensitivity: 'internal',
      retentionClass: 'standard',
      ...given,
      id: createId('audit'),
      actorId: actor.id,
      ...presentFields({ actorLogin: actor.login, actorRole: actor.role, sessionId: actor.sessionId }),
    };
    // Awaited, so that a failed append rejects capture too and the caller hears of it.
    await this.trail.append(event);
    return event;
  }
}
