import type { Foundation } from '@/store/types.ts';
import { DashboardReader, type DashboardReaderDependencies } from './use-cases/dashboard-reader.ts';

/** What the dashboard and the reports need of the other modules. */
type ReportsSurroundings = Omit<DashboardReaderDependencies, 'stores'>;

export function buildReportsUseCases({ stores }: Foundation, surroundings: ReportsSurroundings) {
  return {
    dashboardReader: new DashboardReader({ stores, ...surroundings }),
  };
}
