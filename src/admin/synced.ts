import type { UserSnapshot } from '@/identity/model/user.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import { CompanyProfileStore } from './use-cases/company-profile-store.ts';
import { LegalAcceptances } from './use-cases/legal-acceptances.ts';

interface SyncedAdminSurroundings {
  values: PersistedValues;
  getCurrentUser: () => UserSnapshot | null;
}

export function buildSyncedAdminRecords(
  { stores, createAuditService, createOutboxService }: Foundation,
  { values, getCurrentUser }: SyncedAdminSurroundings,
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

export type SyncedAdminRecords = ReturnType<typeof buildSyncedAdminRecords>;

export function listAdminSyncedEntities({
  companyProfile,
  legalAcceptances,
}: SyncedAdminRecords): SyncedEntity[] {
  return [
    takenInBy(
      eachOf((record) => companyProfile.applyPulledCompanyProfile(record)),
      {
        pulledAs: ['company'],
        tables: ['company', 'auditEvents'],
        whileUnsent: 'apply',
      },
    ),
    takenInBy(
      eachOf((record) => legalAcceptances.applyRemoteLegalAcceptance(record)),
      {
        pulledAs: ['legalAcceptances'],
        tables: ['appState'],
        whileUnsent: 'skip',
      },
    ),
  ];
}
