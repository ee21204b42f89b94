/*
 * Moves one stored purchase document to REABERTO for a user who has the permission and gives a
 * reason. Both are checked before the transaction opens; the read, the transition check, the write
 * and the trail entry then share it. The new state is built as a copy, so the trail can still be
 * given the document as it was. Stock and payable titles are not touched here.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { buildPurchaseRevisionSnapshot } from '../model/document-revisions.ts';
import { assertPurchaseDocumentTransition, PURCHASE_DOCUMENT_PERMISSIONS } from '../model/document-status.ts';
import { type PurchaseTrail, purchaseActor } from './purchase-trail.ts';

export interface PurchaseReasonInput {
  documentKey: string;
  reason: string;
  user: ActingUser;
}

interface ReopenDependencies {
  documents: Pick<Stores['xmlImportsKV'], 'get' | 'put'>;
  trail: PurchaseTrail;
  transaction: TransactionRunner;
}

/** Puts a final invoice back under review. */
export class ReopenPurchaseDocumentUseCase {
  private readonly deps: ReopenDependencies;

  constructor(deps: ReopenDependencies) {
    this.deps = deps;
  }

  execute({ documentKey, reason, user }: PurchaseReasonInput) {
    return answer(async () => {
      if (!can(user, PURCHASE_DOCUMENT_PERMISSIONS.reopen)) {
        refuse('Você não tem permissão para reabrir entradas de compras.');
      }
      // A reason of blanks alone counts as none. One that passes goes into the trail as typed,
      // outer blanks included.
      if (!reason.trim()) refuse('Motivo obrigatório para reabertura controlada.');
      const { documents, trail, transaction } = this.deps;
      return transaction.run(async () => {
        const stored = await documents.get(documentKey, null);
        if (!stored) return refuse('Documento não encontrado para reabertura.');
        // Stands before the write, so a status that may not turn into REABERTO ends the work with
        // nothing stored.
        assertPurchaseDocumentTransition(stored.status, 'REABERTO');
        const document = reopen(stored, reason, user);
        // Not by its writer: the other devices learn of it with the next finalization.
        await documents.put(documentKey, document);
        await trail.record(user, {
          eventType: 'purchase_document.reopened',
          before: stored,
          after: document,
          payload: { reason, revisionNumber: document.revisionNumber },
        });
        return { document };
      });
    });
  }
}

function reopen(stored: PurchaseDocument, reason: string, user: ActingUser): PurchaseDocument {
  const now = timeOfEdit(stored);
  // Revision 3 becomes 4, and the key then ends in ":revision:4:reopen".
  const revisionNumber = stored.revisionNumber + 1;
  const status = 'REABERTO';
  // Number and status are the new ones, while the snapshot is built from the document before the
  // change. Where the notes were empty, the trim below drops the line break that would otherwise
  // lead them.
  const meta = { revisionNumber, status, capturedAt: now, ...purchaseActor(user), reason } as const;
  return {
    ...stored,
    revisionNumber,
    idempotencyKey: `${stored.documentKey}:revision:${revisionNumber}:reopen`,
    status,
    reviewNotes: `${stored.reviewNotes}\n${reason}`.trim(),
    revisions: [...stored.revisions, buildPurchaseRevisionSnapshot(stored, meta)],
    updatedAt: now,
  };
}
