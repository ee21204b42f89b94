/*
 * Gives the operations on visits their shared steps: reading a visit, storing it, noting an audit
 * event, checking a permission and turning failures into answers. An operation wraps its work in
 * `answerStored`, and inside it `requirePermission` and `find` break off through `refuse`. The
 * class holds only the stores it reads and audits with, and the writers that put encounters. It
 * opens no transaction itself, so its caller has to.
 */
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { failureMessage } from '@/lib/failures.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { splitEncounterByAnimal } from '../model/animal-group.ts';
import type { Encounter } from '../model/encounter.ts';

/** Who does something to a visit. */
export interface EncounterActor {
  id: string;
  login?: string | undefined;
}

interface EncounterAuditEvent {
  entityName: string;
  entityId: string;
  eventType: string;
  payload: PlainObject;
}

/** Answers a failure of the store too, after what was attempted. */
export function answerStored<Result extends object>(attempted: string, operation: () => Promise<Result>) {
  // The mapper names what was attempted before the cause; an empty failure message becomes "erro
  // desconhecido", since `||` also replaces empty text.
  return answer(operation, (error) => ({
    code: 'PERSISTENCE_ERROR',
    message: `${attempted}: ${failureMessage(error) || 'erro desconhecido'}`,
  }));
}

export function requirePermission(
  permissions: readonly string[],
  code: PermissionCode,
  message: string,
): void {
  if (!can({ permissions }, code)) refuse(message, { code: 'PERMISSION_DENIED' });
}

/** What all operations on visits do alike. Everything here belongs inside their transactions. */
export class EncounterRecords {
  private readonly stores: Pick<Stores, 'encounters' | 'audit'>;
  private readonly records: Pick<RecordWriters, 'encounters'>;

  constructor(stores: Pick<Stores, 'encounters' | 'audit'>, records: Pick<RecordWriters, 'encounters'>) {
    this.stores = stores;
    this.records = records;
  }

  async find(encounterId: string): Promise<Encounter> {
    const encounter = await this.stores.encounters.getById(encounterId);
    // `refuse` doesn't return, so callers get a visit without checking for undefined. Its status
    // is theirs to check.
    return encounter ?? refuse('Atendimento não encontrado.', { code: 'ENCOUNTER_NOT_FOUND' });
  }

  /** With a record for each animal of a shared visit, which follow its status. */
  async storeWithChildren(encounter: Encounter): Promise<Encounter> {
    const { rootEncounter, childEncounters } = splitEncounterByAnimal(encounter);
    // `Promise.all` keeps the order of its input, so the first result is the root as the writer
    // gave it back, however the writes finish.
    const [stored = rootEncounter] = await Promise.all(
      [rootEncounter, ...childEncounters].map((record) => this.records.encounters.put(record)),
    );
    return stored;
  }

  async audit(actor: EncounterActor, occurredAt: string, event: EncounterAuditEvent): Promise<void> {
    // The caller passes the time, so that several events of one operation can bear the same
    // moment.
    await this.stores.audit.append({
      ...event,
      id: createId('audit'),
      actorId: actor.id,
      ...presentFields({ actorLogin: actor.login }),
      occurredAt,
    });
  }
}
