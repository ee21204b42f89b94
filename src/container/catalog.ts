/*
 * Builds the catalog's use cases on the shared foundation, passing password confirmation and the
 * network state as functions asked when needed.
 */
import { buildCatalogUseCases } from '@/catalog/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, authService, networkMonitor } = foundationContainer;

export const { catalogUseCases, serviceCatalog, examCatalog } = buildCatalogUseCases(foundation, {
  confirmPassword: (password) => authService.requireReauth(password),
  isOnline: () => networkMonitor.isOnline(),
});
