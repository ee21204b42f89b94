/*
 * Builds the admin use cases from the shared foundation and exports them ready for use.
 */
import { buildAdminUseCases } from '@/admin/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, authService, companyProfile, countPendingChanges, deviceRelease, kindNames, syncEngine } =
  foundationContainer;

export const { companyUseCases, migrationUseCases, backupExport, backupRestore, loadStoreCounts } =
  buildAdminUseCases(foundation, {
    companyProfile,
    // Wrapped in a function, so the user is looked up at each call, not when this module loads.
    getCurrentUser: () => authService.getCurrentUserSnapshot(),
    countPendingChanges,
    stopRunningCycles: () => syncEngine.stopRunningCycles(),
    kindNames,
    deviceRelease,
  });
