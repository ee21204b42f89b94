/*
 * Merges two client entries: linked records move to the target, the target's gaps are filled from
 * the source, and the source is archived. `execute` checks the input, then finds and rewrites the
 * records in one transaction. Appointments follow once that transaction is done, and the audit
 * event comes last because it reports their number. Refusals come back as results with a code,
 * while other errors are thrown.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { isAnonymizedClient } from '../model/anonymized-client.ts';
import type { AppointmentMover } from '../model/appointment-mover.ts';
import { type Client, clientDisplayName } from '../model/client.ts';
import { type BackfilledField, backfillClient, endMerged } from '../model/client-merge.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import { ClientLinkMover, type MovedRecords } from './client-link-mover.ts';

export interface MergeClientsInput {
  /** The client that stays. */
  targetClientId: string;
  /** The one that is archived. */
  sourceClientId: string;
  userPermissions: UserPermissions;
  /**
   * Without it, the audit event names "system" as the actor.
   */
  actorId?: string | undefined;
}

/**
 * What the caller gets back and the audit event stores. Appointments are counted apart from the
 * other records because they move outside the transaction.
 */
interface MergeOutcome {
  moved: MovedRecords & { agendaAppointments: number };
  backfilledFields: BackfilledField[];
}

export interface MergeClientsDependencies {
  stores: Stores;
  records: RecordWriters;
  auditService: AuditWriter;
  runInTransaction: TransactionRunner['run'];
  agenda: AppointmentMover;
}

/**
 * Both clients as they were read, before any change. `now` is taken once, so the archived entry
 * and the audit event carry the same time.
 */
interface Merge {
  source: Client;
  target: Client;
  now: string;
}

/** Folds a client that was entered twice into the entry that stays. */
export class MergeClientsUseCase {
  private readonly deps: MergeClientsDependencies;
  private readonly links: ClientLinkMover;

  constructor(deps: MergeClientsDependencies) {
    this.deps = deps;
    const { stores, records } = deps;
    // The mover gets its encounters through listByClient, which decides which ones change hands
    // and are counted; a deleted one is not among them.
    const listEncounters = (clientId: string) => stores.encounters.listByClient(clientId);
    this.links = new ClientLinkMover({ stores, records, listEncounters });
  }

  /** A failure throws, and then nothing has been merged. */
  execute(input: MergeClientsInput) {
    // `refuse` leaves the function from wherever it is called, and `answer` turns that into a
    // result with success false.
    return answer(async () => {
      const { targetClientId, sourceClientId, userPermissions, actorId } = input;
      if (!canEditClients(userPermissions)) {
        refuse('Permissão insuficiente para unificar clientes.', { code: 'PERMISSION_DENIED' });
      }
      if (sourceClientId === targetClientId) {
        refuse('Selecione dois cadastros diferentes.', { code: 'SAME_CLIENT' });
      }
      // The clients are looked up inside the transaction too, so the checks on them and the writes
      // that rely on them belong together. A refusal in there also ends it before anything is
      // written.
      const { merge, moved, backfilledFields } = await this.deps.runInTransaction(async () => {
        const clients = await this.findClients(input);
        return { merge: clients, ...(await this.mergeRecords(clients)) };
      });
      // The count starts at 0 so that the audit event has a number even if moving the appointments
      // throws.
      const outcome = { moved: { ...moved, agendaAppointments: 0 }, backfilledFields };
      try {
        // This waits for the transaction to finish, so appointments never point to a target whose
        // merge was undone.
        outcome.moved.agendaAppointments = await this.deps.agenda.moveAppointments(merge.source.id, {
          id: merge.target.id,
          name: clientDisplayName(merge.target),
        });
      } finally {
        // The merge stands, whatever became of the appointments.
        await this.audit(merge, outcome, actorId);
      }
      return { targetClientId, sourceClientId, ...outcome };
    });
  }

  private async findClients({ targetClientId, sourceClientId }: MergeClientsInput): Promise<Merge> {
    const { clients } = this.deps.stores;
    // The source is looked up first: if both are unknown, the code is SOURCE_NOT_FOUND.
    const source =
      (await clients.getById(sourceClientId)) ??
      refuse('Cadastro a ser arquivado não encontrado.', { code: 'SOURCE_NOT_FOUND' });
    const target =
      (await clients.getById(targetClientId)) ??
      refuse('Cadastro a ser mantido não encontrado.', { code: 'TARGET_NOT_FOUND' });
    // Only the target has to be active, since records moved to an archived entry would drop out of
    // sight with it.
    if (target.deletedAt) {
      refuse('O cadastro a ser mantido está arquivado. Escolha outro.', { code: 'TARGET_ARCHIVED' });
    }
    return { source, target, now: new Date().toISOString() };
  }

  private async mergeRecords({ source, target, now }: Merge) {
    const { stores, records } = this.deps;
    // The animals include those the source owns only in part, such as a 30 percent share beside
    // another owner.
    const moved = await this.links.move({
      sourceId: source.id,
      target: { id: target.id, name: clientDisplayName(target) },
      animals: await stores.animals.listOwnedBy(source.id),
    });
    // The order of the arguments matters: the first client keeps its own values, and the second
    // only supplies what is missing.
    const { client, backfilledFields } = backfillClient(target, source);
    // Even with nothing to fill: whoever deletes the client elsewhere doesn't know that this one holds two.
    await records.clients.put(client);
    // An erased client is nobody any more: what is opened for them elsewhere doesn't concern the other one.
    const mergedIntoId = isAnonymizedClient(source) ? null : target.id;
    // Writes the source back as archived at `now`, with a pointer to the target unless the source
    // was anonymized.
    await records.clients.put(endMerged(source, mergedIntoId, now));
    return { moved, backfilledFields };
  }

  /**
   * Takes the clients as they were before the merge, so the event keeps the name under which the
   * source was known.
   */
  private async audit(
    { source, target, now }: Merge,
    outcome: MergeOutcome,
    actorId = 'system',
  ): Promise<void> {
    await this.deps.auditService.capture({
      entityName: 'client',
      entityId: target.id,
      eventType: 'clientes.merge',
      actor: { id: actorId, login: 'client-merge' },
      occurredAt: now,
      origin: 'web',
      module: 'clients',
      payload: {
        sourceClientId: source.id,
        targetClientId: target.id,
        sourceName: clientDisplayName(source),
        targetName: clientDisplayName(target),
        ...outcome,
      },
      diff: { archivedClient: { before: source.id, after: null } },
      syncStatus: 'queued',
      sensitivity: 'internal',
      retentionClass: 'regulated',
    });
  }
}
