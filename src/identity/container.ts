/*
 * Builds the use cases for signing in, accounts, permissions and the device's tie to a clinic, and
 * connects them. The shared parts come first, since the later ones take them as dependencies:
 * session, account records, password check, permissions, then the auth service and the clinic
 * binding. What identity needs of other modules comes in as functions through the surroundings,
 * and the counts among them are asked for anew at each call.
 */
import { wipeLocalTenantData } from '@/store/local-wipe.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import type { RemoteIdentity } from './model/remote-identity.ts';
import { AccountPublisher, type AccountPublisherDependencies } from './use-cases/account-publisher.ts';
import { AccountRecords } from './use-cases/account-records.ts';
import { AuthService } from './use-cases/auth-service.ts';
import { ClinicBinding } from './use-cases/clinic-binding.ts';
import { CurrentSession } from './use-cases/current-session.ts';
import { countBusinessRecords, countPendingOutbox } from './use-cases/device-contents.ts';
import { DeviceProvisioning } from './use-cases/device-provisioning.ts';
import { DismissedDevice } from './use-cases/dismissed-device.ts';
import { FirstMaster } from './use-cases/first-master.ts';
import { LocalSignIn } from './use-cases/local-sign-in.ts';
import { OfflineAccounts } from './use-cases/offline-accounts.ts';
import { OwnDeviceKey } from './use-cases/own-device-key.ts';
import { PasswordCheck } from './use-cases/password-check.ts';
import { PermissionService } from './use-cases/permission-service.ts';
import { ServerSignIn } from './use-cases/server-sign-in.ts';
import { TwoStepVerification } from './use-cases/two-step-verification.ts';
import { UnclaimedRecords } from './use-cases/unclaimed-records.ts';
import { UserAccounts } from './use-cases/user-accounts.ts';

/** What signing in and out of clinics needs of the other modules. */
export interface IdentitySurroundings {
  remoteIdentity: RemoteIdentity;
  /**
   * Taken from the publisher's own dependencies, so that the two types can't drift apart.
   */
  reconcileUserRoster: AccountPublisherDependencies['reconcileUserRoster'];
  /** Files that the server doesn't have yet and whose content is on this device. */
  countFilesToUpload: () => Promise<number>;
  /** Texts that wait for somebody's choice. */
  countUndecidedTexts: () => Promise<number>;
  /** Changes that will still be sent without anybody's help. */
  countWaitingItems: () => Promise<number>;
  /** Ends the exchange with the server that is under way. */
  stopRunningCycles: () => Promise<void>;
  /** Empties what the store keeps in memory of the clinic. */
  forgetCachedValues: () => void;
}

/**
 * Every call builds a `CurrentSession` of its own, so use cases from two calls don't share one.
 */
export function buildIdentityUseCases(
  { stores, createAuditService }: Foundation,
  surroundings: IdentitySurroundings,
) {
  const { remoteIdentity, reconcileUserRoster, countFilesToUpload, countWaitingItems } = surroundings;
  const { countUndecidedTexts, stopRunningCycles, forgetCachedValues } = surroundings;
  const { users } = stores;
  // One runner serves all the use cases below that take a `transaction`. It spans accounts,
  // sessions, role tables and the audit trail together, so that a change and its audit entry can
  // stand or fall as one.
  const transaction = transactionOver(
    'users',
    'authSessions',
    'roles',
    'permissions',
    'rolePermissions',
    'userRoleAssignments',
    'userPermissionExceptions',
    'auditEvents',
  );
  // Password check, permissions, auth service, user accounts and two-step verification must get
  // this same object; with a second one they could disagree on who is signed in.
  const session = new CurrentSession();
  const accounts = new AccountRecords({ stores, transaction, audit: createAuditService() });
  const passwords = new PasswordCheck({ stores, session, accounts });
  const permissionService = new PermissionService({ stores, session, accounts, transaction });
  const countRecords = () => countBusinessRecords(stores);
  const authService = new AuthService({
    stores,
    session,
    permissions: permissionService,
    passwords,
    accounts,
    transaction,
    countBusinessRecords: countRecords,
  });
  const offlineAccounts = new OfflineAccounts({ users, accounts, transaction });
  // Counts what only this device has: with 2 entries in the outbox, 1 undecided text and 3 files
  // it gives 6. `decideTenantSwitch` chooses a wipe only at 0, so each kind of unsent work has to
  // be in the sum. If one count fails, the whole fails instead of coming out too low.
  const countPendingChanges = async () =>
    (await countPendingOutbox(stores.outbox)) + (await countUndecidedTexts()) + (await countFilesToUpload());
  const binding = new ClinicBinding({
    countPendingChanges,
    stopRunningCycles,
    // Memory has to be emptied along with the store, or values of the previous clinic would
    // outlive its records.
    wipeLocalTenantData: () => wipeLocalTenantData(forgetCachedValues),
    // The arrow function keeps `this`; the bare method would lose the service it belongs to.
    ensureAuthorizationSeed: () => permissionService.ensureAuthorizationSeed(),
    unclaimedRecords: new UnclaimedRecords({
      users,
      passwords,
      permissions: permissionService,
      countBusinessRecords: countRecords,
    }),
  });
  // The session, account records, password check, offline accounts and binding aren't handed out:
  // callers reach them only through these use cases.
  return {
    countPendingChanges,
    authService,
    permissionService,
    dismissedDevice: new DismissedDevice({
      stores,
      // Undecided texts are left out here, unlike in `countPendingChanges`: they wait for a
      // person, and this counts what can still go without one.
      countWaiting: async () => (await countWaitingItems()) + (await countFilesToUpload()),
    }),
    firstMaster: new FirstMaster({
      users,
      authService,
      accounts,
      countBusinessRecords: countRecords,
      transaction,
    }),
    localSignIn: new LocalSignIn({
      users,
      passwords,
      authService,
      accounts,
      transaction,
      ownDeviceKey: new OwnDeviceKey({
        remoteIdentity,
        authSessions: stores.authSessions,
        offlineAccounts,
        transaction,
      }),
      provisioning: new DeviceProvisioning({ remoteIdentity, binding, offlineAccounts }),
    }),
    serverSignIn: new ServerSignIn({
      remoteIdentity,
      binding,
      offlineAccounts,
      authService,
      accounts,
    }),
    userAccounts: new UserAccounts({
      users,
      session,
      authService,
      permissions: permissionService,
      accounts,
      publisher: new AccountPublisher({ remoteIdentity, reconcileUserRoster }),
      transaction,
    }),
    twoStepVerification: new TwoStepVerification({ users, remoteIdentity, session, passwords, accounts }),
  };
}
