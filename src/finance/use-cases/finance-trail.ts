import type { AuditCaptureInput, AuditEvent, AuditWriter } from '@/audit/model/event.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import type { PlainObject } from '@/lib/values.ts';

export type MoneyEvent = Pick<
  AuditCaptureInput,
  'entityName' | 'entityId' | 'eventType' | 'before' | 'after' | 'payload'
>;

interface FinanceRun {
  entityId: string;
  eventType: string;
  login: string;
  occurredAt: string;
  payload: PlainObject;
  /** How many records of each kind were changed. */
  counts: Readonly<Record<string, number>>;
  before?: PlainObject;
  after?: PlainObject;
}

/** What the audit trail says of money: who moved it, and what the system repaired or settled by itself. */
export class FinanceTrail {
  private readonly audit: AuditWriter;

  constructor(audit: AuditWriter) {
    this.audit = audit;
  }

  /** Call it inside the transaction, after its records. */
  async record(user: UserSnapshot | null, chargeId: string, events: readonly MoneyEvent[]): Promise<void> {
    for (const event of events) {
      await this.audit.capture({
        ...event,
        actor: financeActor(user),
        module: 'financeiro',
        aggregateId: chargeId,
        sensitivity: 'restricted',
        retentionClass: 'regulated',
      });
    }
  }

  /** One summary of a run that changed something. */
  recordRun({ login, counts, ...run }: FinanceRun): Promise<AuditEvent> {
    const diff = Object.fromEntries(
      Object.entries(counts).map(([name, after]) => [name, { before: 0, after }]),
    );
    return this.audit.capture({
      ...run,
      entityName: 'charge',
      diff,
      actor: { id: 'system', login },
      module: 'financeiro',
      syncStatus: 'queued',
      retentionClass: 'regulated',
    });
  }
}

/** Who registered a payment, as the payment itself says. */
export function paymentActor(user: UserSnapshot | null) {
  const { id, login = '' } = financeActor(user);
  return { actorId: id, actorLogin: login };
}

function financeActor(user: UserSnapshot | null) {
  return { id: user?.id ?? 'system.local', login: user?.login, role: user?.role };
}
