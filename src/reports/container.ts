/*
 * Builds the use cases that read for the dashboard and the reports, all over the same stores.
 */
import type { Foundation } from '@/store/types.ts';
import { DashboardReader, type DashboardReaderDependencies } from './use-cases/dashboard-reader.ts';
import { ReceiptsReader } from './use-cases/receipts-reader.ts';
import { ReportRecordsReader } from './use-cases/report-records.ts';

/** What the dashboard and the reports need of the other modules. */
type ReportsSurroundings = Omit<DashboardReaderDependencies, 'stores'>;

export function buildReportsUseCases({ stores }: Foundation, surroundings: ReportsSurroundings) {
  // The surroundings are spread last and would win over stores; their type leaves that key out.
  return {
    dashboardReader: new DashboardReader({ stores, ...surroundings }),
    managementReports: {
      records: new ReportRecordsReader(stores),
      receipts: new ReceiptsReader(stores),
    },
  };
}
