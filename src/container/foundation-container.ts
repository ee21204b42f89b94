/*
 * Creates the stores and builds on them, in a fixed order, what the rest of the container shares:
 * agenda and admin records, then the sync, then identity. The sync takes its entities and
 * settlements from the modules, and identity takes callbacks into the sync. Admin and sync point
 * back to identity only from within arrow functions, as it is built last. The parts end up flat in
 * one object, created once on loading.
 */
import { buildSyncedAdminRecords, listAdminSyncedEntities } from '@/admin/synced.ts';
import type { AuditWriter } from '@/audit/model/event.ts';
import { AuditService } from '@/audit/use-cases/audit-service.ts';
import { buildAgenda, listClinicalSyncedEntities } from '@/clinical/synced.ts';
import { buildVisitSettlements } from '@/encounters/domain/synced.ts';
import { buildMoneySettlement } from '@/finance/synced.ts';
import { buildIdentityUseCases } from '@/identity/container.ts';
import { DeviceRelease } from '@/identity/use-cases/device-release.ts';
import { buildClientSettlement } from '@/patients/synced.ts';
import { buildInvoiceSettlement } from '@/purchasing/synced.ts';
import type { Foundation } from '@/store/foundation.ts';
import { PersistedValues } from '@/store/persisted-values.ts';
import { createStores, type Stores } from '@/store/stores.ts';
import { transactionOver } from '@/store/transactions.ts';
import { buildSyncUseCases } from '@/sync/container.ts';
import { OutboxService } from '@/sync/use-cases/outbox/outbox-service.ts';
import { createKinds } from '@/sync/use-cases/records/kinds.ts';
import { pageServices } from './page-services.ts';

/**
 * What every page needs from its start: the stores, sign-in and sync. All else is in the file of its module beside this
 * one, which comes with the screens that import it. Nothing here opens the database.
 */
export function createFoundationContainer() {
  const stores = createStores();
  const foundation = createFoundation(stores);
  // One instance goes to admin, sync and identity, so that what identity forgets is what the
  // others hold.
  const values = new PersistedValues(stores);
  const agenda = buildAgenda(foundation);
  const admin = buildSyncedAdminRecords(foundation, {
    values,
    // Identity is declared further down: read at once instead of in a callback, it would throw.
    // Nothing may call this before the container is complete.
    getCurrentUser: () => identity.authService.getCurrentUserSnapshot(),
  });
  const sync = buildSyncUseCases(foundation, {
    ...pageServices,
    values,
    company: admin.companyProfile,
    ownEntities: [
      ...listAdminSyncedEntities(foundation, { ...admin, values }),
      ...listClinicalSyncedEntities(foundation),
    ],
    // Closes the circle between the two: identity needs the finished sync, so the sync can reach
    // identity only later, through this callback.
    forgetDismissedKey: () => identity.dismissedDevice.forgetKey(),
    settlements: [
      ...buildVisitSettlements(foundation),
      buildInvoiceSettlement(foundation),
      buildMoneySettlement(foundation),
      buildClientSettlement(foundation, agenda),
    ],
  });
  const identity = buildIdentityUseCases(foundation, {
    remoteIdentity: sync.remoteIdentity,
    reconcileUserRoster: () => sync.userRoster.reconcileUserRoster(),
    countFilesToUpload: () => sync.missingFiles.countUnsentFiles(),
    countUndecidedTexts: () => sync.syncConflictStore.countTexts(),
    countWaitingItems: () => sync.countWaitingItems(),
    stopRunningCycles: () => sync.syncEngine.stopRunningCycles(),
    forgetCachedValues: values.forgetPersistedValues,
  });
  // Where two parts share a name, the later spread wins.
  return {
    ...stores,
    foundation,
    values,
    deviceRelease: new DeviceRelease(stores.appStateKV),
    agenda,
    ...admin,
    ...sync,
    ...identity,
  };
}

function createFoundation(stores: Stores): Foundation {
  const createOutboxService = (audit?: AuditWriter) => new OutboxService(stores.outbox, audit);
  return {
    stores,
    createAuditService: () => new AuditService(stores.audit),
    createOutboxService,
    // The audit writer given here goes on to the outbox of these writers; without one, that outbox
    // gets none. Each call makes new services over the same stores.
    createRecordWriters: (audit) =>
      createKinds({ stores, outbox: createOutboxService(audit), transactionOver }),
  };
}

/** The application's one container; it outlives every database that is opened under it. */
export const foundationContainer = createFoundationContainer();
