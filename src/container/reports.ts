/*
 * Builds dashboard and reports on the receivables that finance exports, so importing this loads
 * the finance container too.
 */
import { buildReportsUseCases } from '@/reports/container.ts';
import { financeiroUseCases } from './finance.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, agenda } = foundationContainer;

export const { dashboardReader, managementReports } = buildReportsUseCases(foundation, {
  receivables: financeiroUseCases.receivables,
  agenda,
});
