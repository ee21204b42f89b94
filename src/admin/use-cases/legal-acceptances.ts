/*
 * Keeps the clinic's acceptances of legal documents as one list under a single key and queues
 * those made on this device for sending. Local acceptances go through `append` and then the
 * outbox, while those of other devices are only appended, so they are not sent back. Both ways
 * read, extend and rewrite the whole list, which is why they do it inside a transaction. Whether
 * the clinic is covered is worked out from the list each time it is asked.
 */
import { createId } from '@/lib/ids.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import {
  coversRequiredDocuments,
  isLegalAcceptance,
  LEGAL_DOCUMENT_VERSIONS,
  type LegalAcceptance,
  REQUIRED_LEGAL_DOCUMENTS,
} from '../model/legal-acceptance.ts';

const LEGAL_ACCEPTANCES_KEY = 'legal:acceptances:v1';

export interface LegalAcceptancesDependencies {
  values: Stores['appStateKV'];
  outbox: OutboxWriter;
  transaction: TransactionRunner;
}

/** Which legal documents the clinic has accepted. The whole list is one stored value. */
export class LegalAcceptances {
  private readonly deps: LegalAcceptancesDependencies;

  constructor(deps: LegalAcceptancesDependencies) {
    this.deps = deps;
  }

  /**
   * Entries that fail `isLegalAcceptance` are passed over, and a missing or odd value reads as an
   * empty list. As `append` builds on this result, such entries also leave the store at the next
   * write.
   */
  async loadLegalAcceptances(): Promise<LegalAcceptance[]> {
    const stored = await this.deps.values.get(LEGAL_ACCEPTANCES_KEY);
    return Array.isArray(stored) ? stored.filter(isLegalAcceptance) : [];
  }

  async hasAcceptedRequiredLegalDocuments(): Promise<boolean> {
    return coversRequiredDocuments(await this.loadLegalAcceptances());
  }

  async recordLegalAcceptance(by: { acceptedByEmail: string; userAgent: string | null }): Promise<void> {
    // Taken once, so that the documents accepted together carry the same instant.
    const acceptedAt = new Date().toISOString();
    const acceptances = REQUIRED_LEGAL_DOCUMENTS.map(
      (documentType): LegalAcceptance => ({
        id: createId('legal'),
        tenantId: getStoredTenantId() ?? '',
        ...by,
        documentType,
        documentVersion: LEGAL_DOCUMENT_VERSIONS[documentType],
        acceptedAt,
        ipAddress: null,
      }),
    );
    // List and outbox share the transaction: if queueing fails, the list must not claim an
    // acceptance that would never be sent.
    await this.deps.transaction.run(async () => {
      await this.append(acceptances);
      for (const acceptance of acceptances) await this.enqueue(acceptance);
    });
  }

  /** For what another device of the clinic recorded. */
  async applyRemoteLegalAcceptance(record: unknown): Promise<void> {
    if (!isLegalAcceptance(record)) return;
    await this.deps.transaction.run(async () => {
      // Read within the transaction, so that two pulls of the same record can't both find its id
      // missing.
      const known = await this.loadLegalAcceptances();
      if (!known.some(({ id }) => id === record.id)) await this.append([record]);
    });
  }

  /** Inside a transaction only: another writer would drop what was appended in between. */
  private async append(acceptances: readonly LegalAcceptance[]): Promise<void> {
    const known = await this.loadLegalAcceptances();
    await this.deps.values.put(LEGAL_ACCEPTANCES_KEY, [...known, ...acceptances]);
  }

  private async enqueue(acceptance: LegalAcceptance): Promise<void> {
    // Without a stored tenant the id is an empty string, and the entry is queued with a
    // `syncBlockedReason` in place of a `tenantId`.
    const { id, tenantId, acceptedAt } = acceptance;
    // Built from the record's id alone: `legal_2` gives `legalAcceptances:legal_2:upsert`, which
    // also serves as the mutation id.
    const dedupeKey = `legalAcceptances:${id}:upsert`;
    await this.deps.outbox.enqueue({
      type: 'sync.legalAcceptances.upsert',
      aggregateType: 'legalAcceptances',
      aggregateId: id,
      eventType: 'upsert',
      dedupeKey,
      payload: {
        record: { ...acceptance, createdAt: acceptedAt, updatedAt: acceptedAt },
        metadata: {
          ...(tenantId ? { tenantId } : { syncBlockedReason: 'sync_tenant_missing' }),
          clientMutationId: dedupeKey,
          changedFields: [
            'acceptedByEmail',
            'documentType',
            'documentVersion',
            'acceptedAt',
            'ipAddress',
            'userAgent',
            'updatedAt',
          ],
        },
      },
    });
  }
}
