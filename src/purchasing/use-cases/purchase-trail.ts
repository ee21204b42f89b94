import type { AuditWriter } from '@/audit/model/event.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { PurchaseDocument } from '../model/document.ts';
import type { PurchaseRevisionMeta } from '../model/document-revisions.ts';

interface PurchaseEvent {
  eventType: string;
  before: PurchaseDocument;
  after: PurchaseDocument;
  payload: PlainObject;
}

/** What the audit trail says of supplier invoices. Call it inside the transaction, after the records. */
export class PurchaseTrail {
  private readonly audit: AuditWriter;

  constructor(audit: AuditWriter) {
    this.audit = audit;
  }

  async record(user: ActingUser, { eventType, before, after, payload }: PurchaseEvent): Promise<void> {
    const { actorId, actorLogin } = purchaseActor(user);
    await this.audit.capture({
      entityName: 'purchase_document',
      entityId: after.documentKey,
      eventType,
      actor: { id: actorId, login: actorLogin, role: user?.role },
      module: 'importacaoxml',
      before: withoutHistory(before),
      after: withoutHistory(after),
      payload,
      sensitivity: 'internal',
      retentionClass: 'regulated',
    });
  }
}

export function purchaseActor(user: ActingUser): Pick<PurchaseRevisionMeta, 'actorId' | 'actorLogin'> {
  return { actorId: user?.id ?? 'system.local', actorLogin: user?.login ?? 'system.local' };
}

/** The file and the earlier revisions lie in the invoice itself: here they would fill the device. */
function withoutHistory({ revisions: _revisions, fileEvidence, ...document }: PurchaseDocument): PlainObject {
  return { ...document, fileEvidence: fileEvidence && { ...fileEvidence, rawContent: '' } };
}
