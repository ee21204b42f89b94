import type { UserSnapshot } from '@/identity/model/user.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import type { SyncedEntity } from '@/sync/model/synced-entity.ts';
import { CompanyProfileStore } from './use-cases/company-profile-store.ts';
import { LegalAcceptances } from './use-cases/legal-acceptances.ts';

/** What the clinic's own data need of the other modules. */
export interface AdminSurroundings {
  values: PersistedValues;
  getCurrentUser: () => UserSnapshot | null;
}

export function buildAdminUseCases(
  { stores, createAuditService, createOutboxService }: Foundation,
  { values, getCurrentUser }: AdminSurroundings,
) {
  const outbox = createOutboxService();
  return {
    companyProfile: new CompanyProfileStore({
      values,
      audit: createAuditService(),
      outbox,
      transaction: transactionOver('company', 'auditEvents', 'outbox'),
      getCurrentUser,
    }),
    legalAcceptances: new LegalAcceptances({
      values: stores.appStateKV,
      outbox,
      transaction: transactionOver('appState', 'outbox'),
    }),
  };
}

export type AdminUseCases = ReturnType<typeof buildAdminUseCases>;

export function listAdminSyncedEntities({ companyProfile, legalAcceptances }: AdminUseCases): SyncedEntity[] {
  return [
    takenInBy((record) => companyProfile.applyPulledCompanyProfile(record), {
      pulledAs: ['company'],
      whileUnsent: 'apply',
    }),
    takenInBy((record) => legalAcceptances.applyRemoteLegalAcceptance(record), {
      pulledAs: ['legalAcceptances'],
      whileUnsent: 'skip',
    }),
  ];
}

/** For kinds whose use case decides by itself, in a transaction of its own, and which the server never refuses. */
function takenInBy(
  store: SyncedEntity['storePulled'],
  kind: Pick<SyncedEntity, 'pulledAs' | 'whileUnsent'>,
): SyncedEntity {
  return {
    ...kind,
    settledAs: [],
    onPulledDeletion: 'ignore',
    tables: [],
    storePulled: store,
    storeServerVersion: store,
    readUpdatedAt: async () => undefined,
  };
}
