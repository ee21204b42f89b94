/*
 * Wires the admin module's use cases to the stores, the blob storage and what other modules
 * supply. The company's use cases share one profile store, backup and restore share the blob
 * functions and the current user, and the two import corrections share one set of record writers.
 * Everything is handed in through constructors, so replacing a dependency is done here and not in
 * the use cases.
 */
import { EncounterCharges } from '@/encounters/domain/use-cases/encounter-charges.ts';
import { ChargeLedger } from '@/finance/use-cases/charge-ledger.ts';
import { countAllRows, readAllRows } from '@/store/backup/all-rows.ts';
import { replaceAllRows } from '@/store/backup/replace-rows.ts';
import { prepareRestorableRows, refusalOfStores } from '@/store/backup/restorable-rows.ts';
import { deleteBlob, getStoredBlob, listBlobKeys, putStoredBlob } from '@/store/blob-store.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { lookupCep, lookupCnpj } from '@/sync/use-cases/server-api/lookups.ts';
import { ApplyMarendoFinancialPlanUseCase } from './use-cases/apply-marendo-financial-plan.ts';
import { ClearCompanyUseCase } from './use-cases/clear-company.ts';
import type { CompanyProfileStore } from './use-cases/company-profile-store.ts';
import { BackupExport } from './use-cases/export-backup.ts';
import { RepairMarendoImportUseCase } from './use-cases/repair-marendo-import.ts';
import { BackupRestore, type BackupRestoreDependencies } from './use-cases/restore-backup.ts';
import { SaveCompanyUseCase } from './use-cases/save-company.ts';
import { loadStoreCounts } from './use-cases/store-counts.ts';

/**
 * Picked from the restore's own dependencies, so a changed type there shows up here at compile
 * time. The export and the store counts take their share from the same object.
 */
type BackupSurroundings = Pick<
  BackupRestoreDependencies,
  'getCurrentUser' | 'countPendingChanges' | 'stopRunningCycles' | 'kindNames' | 'deviceRelease'
>;

/** What the clinic's own data need of the other modules. */
export interface AdminSurroundings extends BackupSurroundings {
  companyProfile: CompanyProfileStore;
}

/**
 * The backup members are spread into the top level, while the company and migration use cases sit
 * in groups of their own; a new backup member must not take one of those two names.
 */
export function buildAdminUseCases(foundation: Foundation, surroundings: AdminSurroundings) {
  const { companyProfile } = surroundings;
  return {
    companyUseCases: {
      saveCompany: new SaveCompanyUseCase(companyProfile),
      clearCompany: new ClearCompanyUseCase(companyProfile),
      lookupCnpj,
      lookupCep,
    },
    migrationUseCases: buildMigrationUseCases(foundation),
    ...buildBackupUseCases(foundation, surroundings),
  };
}

function buildBackupUseCases({ stores }: Foundation, surroundings: BackupSurroundings) {
  const { getCurrentUser, countPendingChanges, stopRunningCycles, kindNames, deviceRelease } = surroundings;
  return {
    backupExport: new BackupExport({ readAllRows, listBlobKeys, getStoredBlob, getCurrentUser }),
    backupRestore: new BackupRestore({
      getCurrentUser,
      countPendingChanges,
      stopRunningCycles,
      kindNames,
      deviceRelease,
      audit: stores.audit,
      refusalOfStores,
      prepareRestorableRows,
      replaceAllRows,
      files: { listBlobKeys, getStoredBlob, putStoredBlob, deleteBlob },
    }),
    // Inside the arrow the name means the imported function, not this property, so the call
    // doesn't come back to itself.
    loadStoreCounts: () => loadStoreCounts(countAllRows, kindNames),
  };
}

/** Corrections of what was imported from the clinic's earlier system. */
function buildMigrationUseCases({ stores, createRecordWriters, createAuditService }: Foundation) {
  // One entry in the audit trail speaks for all that a plan changes.
  const records = createRecordWriters();
  // The ledger gets one writer over all six billing stores. The repair below has another, over
  // encounters, their items and animals, so a step added to either must keep to the stores named
  // for it.
  const billing = writingTo(
    'encounters',
    'charges',
    'installments',
    'payments',
    'clientCredits',
    'batchCloses',
  );
  const ledger = new ChargeLedger(stores, records, billing);
  // Built after the ledger and on top of it: the charges found for a batch and those the plan
  // changes go through the same ledger and record writers.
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
      // The arrow keeps the method bound to its object and shows the plan nothing else of it.
      findBatchCharge: (encounter) => charges.findOfBatch(encounter),
    }),
  };
}
