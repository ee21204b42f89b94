import type { AuditWriter } from '@/audit/model/event.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { type Client, clientDisplayName } from '../model/client.ts';
import { type BackfilledField, backfillClient } from '../model/client-merge.ts';
import { canEditClients, type UserPermissions } from '../model/edit-permissions.ts';
import { type ClientMergeAgendaPort, moveAppointments } from './appointment-mover.ts';
import { ClientLinkMover, type MovedRecords } from './client-link-mover.ts';

export interface MergeClientsInput {
  /** The client that stays. */
  targetClientId: string;
  /** The one that is archived. */
  sourceClientId: string;
  userPermissions: UserPermissions;
  actorId?: string | undefined;
}

export type ClientMergeRefusal =
  'PERMISSION_DENIED' | 'SAME_CLIENT' | 'SOURCE_NOT_FOUND' | 'TARGET_NOT_FOUND' | 'TARGET_ARCHIVED';

export interface ClientMergeSuccess {
  success: true;
  targetClientId: string;
  sourceClientId: string;
  moved: MovedRecords & { agendaAppointments: number };
  backfilledFields: BackfilledField[];
}

export type ClientMergeResult = ClientMergeSuccess | { success: false; code: ClientMergeRefusal };

export interface MergeClientsDependencies {
  stores: Stores;
  records: RecordWriters;
  auditService: AuditWriter;
  runInTransaction: TransactionRunner['run'];
  agenda: ClientMergeAgendaPort;
}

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
    const listEncounters = (clientId: string) => stores.encounters.listByClient(clientId);
    this.links = new ClientLinkMover({ stores, records, listEncounters });
  }

  /** Refusals come as codes; a failure throws, and then nothing has been merged. */
  async execute(input: MergeClientsInput): Promise<ClientMergeResult> {
    const { targetClientId, sourceClientId, userPermissions, actorId } = input;
    if (!canEditClients(userPermissions)) return refuse('PERMISSION_DENIED');
    if (sourceClientId === targetClientId) return refuse('SAME_CLIENT');
    const now = new Date().toISOString();
    const outcome = await this.deps.runInTransaction(async () => {
      const merge = await this.findClients(input, now);
      return 'code' in merge ? merge : { ...merge, ...(await this.mergeRecords(merge)) };
    });
    if ('code' in outcome) return outcome;
    const { source, target, backfilledFields } = outcome;
    const moved = { ...outcome.moved, agendaAppointments: 0 };
    try {
      moved.agendaAppointments = await moveAppointments(this.deps.agenda, {
        sourceId: source.id,
        target: { id: target.id, name: clientDisplayName(target) },
      });
    } finally {
      // The merge stands, whatever became of the appointments.
      await this.audit({ source, target, now }, { moved, backfilledFields }, actorId);
    }
    return { success: true, targetClientId, sourceClientId, moved, backfilledFields };
  }

  private async findClients({ targetClientId, sourceClientId }: MergeClientsInput, now: string) {
    const { clients } = this.deps.stores;
    const source = await clients.getById(sourceClientId);
    if (!source) return refuse('SOURCE_NOT_FOUND');
    const target = await clients.getById(targetClientId);
    if (!target) return refuse('TARGET_NOT_FOUND');
    return target.deletedAt ? refuse('TARGET_ARCHIVED') : { source, target, now };
  }

  private async mergeRecords({ source, target, now }: Merge) {
    const { stores, records } = this.deps;
    const moved = await this.links.move({
      sourceId: source.id,
      target: { id: target.id, name: clientDisplayName(target) },
      animals: await stores.animals.listOwnedBy(source.id),
    });
    const { client, backfilledFields } = backfillClient(target, source);
    if (backfilledFields.length > 0) await records.clients.change(target.id, () => client);
    await records.clients.change(source.id, () => ({ ...source, status: 'inativo', deletedAt: now }));
    return { moved, backfilledFields };
  }

  private async audit(
    { source, target, now }: Merge,
    outcome: Pick<ClientMergeSuccess, 'moved' | 'backfilledFields'>,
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

function refuse(code: ClientMergeRefusal) {
  return { success: false, code } as const;
}
