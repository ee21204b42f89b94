import { buildAdminUseCases, listAdminSyncedEntities } from '@/admin/container.ts';
import type { AuditWriter } from '@/audit/model/event.ts';
import { AuditService } from '@/audit/use-cases/audit-service.ts';
import { buildCatalogUseCases } from '@/catalog/container.ts';
import { buildClinicalUseCases, listClinicalSyncedEntities } from '@/clinical/container.ts';
import { buildEncountersUseCases } from '@/encounters/domain/container.ts';
import { buildEncounterWorkspace } from '@/encounters/workspace/container.ts';
import { buildFinanceUseCases } from '@/finance/container.ts';
import { buildIdentityUseCases } from '@/identity/container.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { DeviceRelease } from '@/identity/use-cases/device-release.ts';
import { buildPatientsUseCases } from '@/patients/container.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import { buildPrintingUseCases } from '@/printing/container.ts';
import { buildPurchasingUseCases } from '@/purchasing/container.ts';
import { buildReportsUseCases } from '@/reports/container.ts';
import type { Foundation } from '@/store/foundation.ts';
import { PersistedValues } from '@/store/persisted-values.ts';
import { createStores, type Stores } from '@/store/stores.ts';
import { transactionOver } from '@/store/transactions.ts';
import { buildSyncUseCases } from '@/sync/container.ts';
import { OutboxService } from '@/sync/use-cases/outbox-service.ts';
import { createRecordWriters } from '@/sync/use-cases/record-writers.ts';
import { pageServices } from './page-services.ts';

export type FoundationContainer = ReturnType<typeof createFoundationContainer>;

/** Every store and every module's use cases. Nothing here opens the database. */
export function createFoundationContainer() {
  const stores = createStores();
  const foundation = createFoundation(stores);
  const values = new PersistedValues(stores);
  const deviceRelease = new DeviceRelease(stores.appStateKV);
  const getCurrentUser = (): UserSnapshot | null => identity.authService.getCurrentUserSnapshot();

  const admin = buildAdminUseCases(foundation, {
    values,
    getCurrentUser,
    countPendingChanges: () => identity.countPendingChanges(),
    stopRunningCycles: () => sync.syncEngine.stopRunningCycles(),
    deviceRelease,
  });
  const encounters = buildEncountersUseCases(foundation);
  const clinical = buildClinicalUseCases(foundation, { ...encounters, getCurrentUser });
  const sync = buildSyncUseCases(foundation, {
    ...pageServices,
    values,
    company: admin.companyProfile,
    ownEntities: [...listAdminSyncedEntities(admin), ...listClinicalSyncedEntities(clinical)],
    settlePulled: () => encounters.batchCloseReconciliation.reconcileNoticed(),
  });
  const finance = buildFinanceUseCases(foundation, {
    hasCaughtUp: () => !isLinkedToServer() || sync.syncEngine.hasCaughtUp(),
    isOnline: () => sync.networkMonitor.isOnline(),
    loadCompanyProfile: () => admin.companyProfile.loadCompanyProfile(),
    reloadCompanyProfile: () => admin.companyProfile.reloadCompanyProfile(),
  });
  const identity = buildIdentityUseCases(foundation, {
    remoteIdentity: sync.remoteIdentity,
    reconcileUserRoster: () => sync.userRoster.reconcileUserRoster(),
    countFilesToUpload: () => sync.missingFiles.countUnsentFiles(),
    stopRunningCycles: () => sync.syncEngine.stopRunningCycles(),
    forgetCachedValues: values.forgetPersistedValues,
  });
  const patients = buildPatientsUseCases(foundation, {
    values,
    agenda: clinical.agenda,
    conflicts: sync.syncConflictStore,
    isSyncRunning: () => sync.syncEngine.isRunning(),
  });
  const catalog = buildCatalogUseCases(foundation, {
    confirmPassword: (password) => identity.authService.requireReauth(password),
    isOnline: () => sync.networkMonitor.isOnline(),
  });
  const printing = buildPrintingUseCases(foundation, admin.companyProfile);
  return {
    ...stores,
    values,
    deviceRelease,
    ...admin,
    ...clinical,
    ...sync,
    ...identity,
    ...patients,
    ...catalog,
    ...printing,
    ...encounters,
    ...buildEncounterWorkspace(foundation, { ...encounters, ...patients, ...clinical, getCurrentUser }),
    ...finance,
    ...buildPurchasingUseCases(foundation, admin.companyProfile),
    ...buildReportsUseCases(foundation, {
      receivables: finance.financeiroUseCases.receivables,
      agenda: clinical.agenda,
    }),
  };
}

export function createFoundation(stores: Stores): Foundation {
  const createOutboxService = (audit?: AuditWriter) => new OutboxService(stores.outbox, audit);
  return {
    stores,
    createAuditService: () => new AuditService(stores.audit),
    createOutboxService,
    createRecordWriters: (audit) =>
      createRecordWriters({ stores, outbox: createOutboxService(audit), transactionOver }),
  };
}

/** The application's one container; it outlives every database that is opened under it. */
export const foundationContainer = createFoundationContainer();
