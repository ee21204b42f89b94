import type { OutboxItem, OutboxItemStatus } from '@/sync/model/outbox.ts';
import { buildCashBook } from './cash-book.ts';
import { buildConsistencyNotes } from './consistency-notes.ts';
import type { ManagementReport, ReportInput } from './report.ts';
import { buildReportLines } from './report-lines.ts';
import { aggregateItemRows, buildTimeSeries, splitByType, summarizeRows } from './report-rows.ts';

/** What a period brought: by item, by day and in all, with its cash book. */
export function buildManagementReport(input: ReportInput): ManagementReport {
  const { period, payableTitles = [], inventoryMovements = [], outboxItems = [] } = input;
  const { now = () => new Date().toISOString() } = input;
  const { metrics, travelRevenue, withoutLines } = buildReportLines(input);
  const rows = aggregateItemRows(metrics);
  const summary = summarizeRows(rows, {
    travelRevenue,
    withoutLines,
    salesCount: new Set(metrics.map(({ encounter }) => encounter.id)).size,
    itemCount: metrics.length,
    ...countWaiting(outboxItems),
  });
  const cashBook = buildCashBook({ ...input, payableTitles, outboxItems });
  return {
    generatedAt: now(),
    period,
    summary,
    rows,
    rowsByType: splitByType(rows),
    timeSeries: buildTimeSeries(metrics.map((metric) => ({ ...metric, date: metric.dateKey }))),
    cashBook,
    sourceSummary: {
      encounters: input.encounters.length,
      encounterItems: input.encounterItems.length,
      charges: input.charges.length,
      payments: input.payments.length,
      payableTitles: payableTitles.length,
      products: input.products.length,
      services: input.services.length,
      exams: input.exams.length,
      inventoryMovements: inventoryMovements.length,
      outboxItems: outboxItems.length,
    },
    consistencyNotes: buildConsistencyNotes(period.basis, summary, cashBook.summary),
  };
}

const FAILED: readonly OutboxItemStatus[] = ['failed', 'dead_letter', 'conflict'];

/** What failed still waits as well. */
function countWaiting(outboxItems: readonly OutboxItem[]) {
  return {
    pendingSyncCount: outboxItems.filter(({ status }) => status !== 'synced').length,
    failedSyncCount: outboxItems.filter(({ status }) => FAILED.includes(status)).length,
  };
}
