/*
 * Builds a management report in two stages. The first turns the period's records into lines, and
 * from these come the item rows, the time series and a few figures that stand beside the rows. The
 * second takes that result together with the outbox items and adds the summary, the cash book, the
 * source counts and the notes. The measured part carries its records along, so it can be completed
 * again with another outbox without being measured anew.
 */
import type { OutboxItemStatus } from '@/sync/model/outbox.ts';
import { buildCashBook } from './cash-book.ts';
import { buildConsistencyNotes } from './consistency-notes.ts';
import type { ManagementReport, ReportInput, ReportItemRow, ReportRecords, WaitingChange } from './report.ts';
import { buildReportLines } from './report-lines.ts';
import { aggregateItemRows, buildTimeSeries, isSale, splitByType, summarizeRows } from './report-rows.ts';

/** What a period brought: by item, by day and in all, with its cash book. */
export function buildManagementReport({ outboxItems = [], now, ...records }: ReportInput): ManagementReport {
  return completeReport(measurePeriod(records), outboxItems, now);
}

export type MeasuredPeriod = ReturnType<typeof measurePeriod>;

/** All but what the sync still has to do, which changes many times a minute: this takes a while for a whole year. */
export function measurePeriod(records: ReportRecords) {
  const { metrics, travelRevenue, withoutLines } = buildReportLines(records);
  const rows: ReportItemRow[] = aggregateItemRows(metrics);
  // salesCount goes by distinct visit ids: three sale lines of one visit count 1 there, but 3 in
  // itemCount.
  return {
    records,
    rows,
    timeSeries: buildTimeSeries(metrics.map((metric) => ({ ...metric, date: metric.dateKey }))),
    beside: {
      travelRevenue,
      withoutLines,
      salesCount: new Set(metrics.filter(isSale).map(({ encounter }) => encounter.id)).size,
      itemCount: metrics.length,
    },
  };
}

export function completeReport(
  { records, rows, timeSeries, beside }: MeasuredPeriod,
  outboxItems: readonly WaitingChange[],
  now = () => new Date().toISOString(),
): ManagementReport {
  const { period, payableTitles = [], inventoryMovements = [] } = records;
  const summary = summarizeRows(rows, { ...beside, ...countWaiting(outboxItems) });
  // payableTitles comes after the spread, so that the defaulted list replaces one that is
  // undefined in the records.
  const cashBook = buildCashBook({ ...records, payableTitles, outboxItems });
  return {
    generatedAt: now(),
    period,
    summary,
    rows,
    rowsByType: splitByType(rows),
    timeSeries,
    cashBook,
    sourceSummary: {
      encounters: records.encounters.length,
      encounterItems: records.encounterItems.length,
      charges: records.charges.length,
      payments: records.payments.length,
      payableTitles: payableTitles.length,
      products: records.products.length,
      services: records.services.length,
      exams: records.exams.length,
      inventoryMovements: inventoryMovements.length,
      outboxItems: outboxItems.length,
    },
    consistencyNotes: buildConsistencyNotes(period.basis, summary, cashBook.summary),
  };
}

const FAILED: readonly OutboxItemStatus[] = ['failed', 'dead_letter', 'conflict'];

/** What failed still waits as well. */
function countWaiting(outboxItems: readonly WaitingChange[]) {
  // The two figures overlap and must not be added up: one item synced, one failed and one in
  // conflict give 2 pending and 2 failed.
  return {
    pendingSyncCount: outboxItems.filter(({ status }) => status !== 'synced').length,
    failedSyncCount: outboxItems.filter(({ status }) => FAILED.includes(status)).length,
  };
}
