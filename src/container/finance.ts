/*
 * Builds the finance use cases over the shared foundation and lends them visits, sync state and
 * company profile as callbacks, read at each call.
 */
import { settleVisits } from '@/encounters/domain/synced.ts';
import { buildFinanceUseCases } from '@/finance/container.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, companyProfile, networkMonitor, syncEngine } = foundationContainer;

export const { financeiroUseCases, contasPagarUseCases, notaFiscalUseCases } = buildFinanceUseCases(
  foundation,
  {
    settleVisits: (ids) => settleVisits(foundation, ids),
    // A device that isn't linked to a server has nothing to wait for and counts as caught up.
    hasCaughtUp: () => !isLinkedToServer() || syncEngine.hasCaughtUp(),
    isOnline: () => networkMonitor.isOnline(),
    loadCompanyProfile: () => companyProfile.loadCompanyProfile(),
    reloadCompanyProfile: () => companyProfile.reloadCompanyProfile(),
  },
);
