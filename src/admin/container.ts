import type { UserSnapshot } from '@/identity/model/user.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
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
