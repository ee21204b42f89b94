import { EncounterCharges } from '@/encounters/domain/use-cases/encounter-charges.ts';
import { ChargeLedger } from '@/finance/use-cases/charge-ledger.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import { ApplyMarendoFinancialPlanUseCase } from './use-cases/apply-marendo-financial-plan.ts';
import { CompanyProfileStore } from './use-cases/company-profile-store.ts';
import { LegalAcceptances } from './use-cases/legal-acceptances.ts';
import { RepairMarendoImportUseCase } from './use-cases/repair-marendo-import.ts';

/** What the clinic's own data need of the other modules. */
export interface AdminSurroundings {
  values: PersistedValues;
  getCurrentUser: () => UserSnapshot | null;
}

export function buildAdminUseCases(foundation: Foundation, { values, getCurrentUser }: AdminSurroundings) {
  const { stores, createAuditService, createOutboxService } = foundation;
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
    migrationUseCases: buildMigrationUseCases(foundation),
  };
}

/** Corrections of what was imported from the clinic's earlier system. */
function buildMigrationUseCases({ stores, createRecordWriters, createAuditService }: Foundation) {
  // One entry in the audit trail speaks for all that a plan changes.
  const records = createRecordWriters();
  const billing = writingTo(
    'encounters',
    'charges',
    'installments',
    'payments',
    'clientCredits',
    'batchCloses',
  );
  const ledger = new ChargeLedger(stores, records, billing);
  const charges = new EncounterCharges(stores, records, ledger);
  return {
    repairMarendoImport: new RepairMarendoImportUseCase({
      stores,
      records,
      audit: createAuditService(),
      transaction: writingTo('encounters', 'encounterItems', 'animals'),
    }),
    applyMarendoFinancialPlan: new ApplyMarendoFinancialPlanUseCase({
      stores,
      ledger,
      findBatchCharge: (encounter) => charges.findOfBatch(encounter),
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
