/*
 * Builds the use cases of clients and animals over the shared foundation; whether a sync runs is
 * asked at each call.
 */
import { buildPatientsUseCases } from '@/patients/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, agenda, values, syncConflictStore, syncEngine } = foundationContainer;

export const { clientsUseCases, animalsUseCases } = buildPatientsUseCases(foundation, {
  values,
  agenda,
  conflicts: syncConflictStore,
  isSyncRunning: () => syncEngine.isRunning(),
});
