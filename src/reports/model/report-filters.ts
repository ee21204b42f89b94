/*
 * Narrows a finished management report to the item rows that match a type and a search text. With
 * a filter active, the split by type, the summary and the time series are rebuilt from the rows
 * that are left; without one, the report's own are handed on. The notes follow whichever summary
 * is shown, while the cash book stays that of the whole report.
 */
import type { EncounterItemType } from '@/encounters/domain/model/item.ts';
import { searchedBy } from '@/lib/search-text.ts';
import type { CashBook } from './cash-book.ts';
import { buildFilteredConsistencyNotes } from './consistency-notes.ts';
import {
  ITEM_TYPE_LABELS,
  type ManagementReport,
  type ReportItemRow,
  type ReportPeriod,
  type ReportSummary,
  type ReportTimePoint,
  type RowsByType,
} from './report.ts';
import { buildTimeSeries, splitByType, summarizeRows } from './report-rows.ts';

export interface ItemFilters {
  itemType: EncounterItemType | 'all';
  search: string;
}

export interface ReportFilters extends ReportPeriod, ItemFilters {}

/** What the screen shows of a report. */
export interface FilteredReport {
  rows: readonly ReportItemRow[];
  rowsByType: RowsByType;
  summary: ReportSummary;
  timeSeries: readonly ReportTimePoint[];
  cashBook: CashBook;
  consistencyNotes: string[];
  hasActiveItemFilter: boolean;
}

export function applyReportFilters(report: ManagementReport, filters: ItemFilters): FilteredReport {
  const { cashBook, period } = report;
  // A search of nothing but blanks counts as no filter.
  const hasActiveItemFilter = filters.itemType !== 'all' || filters.search.trim() !== '';
  const rows = filterReportRows(report.rows, filters);
  // Unfiltered figures have to come from the report itself: there salesCount means distinct
  // visits, which can't be worked out again from rows.
  const view = hasActiveItemFilter
    ? {
        rowsByType: splitByType(rows),
        summary: summarizeFilteredRows(rows, report.summary),
        timeSeries: buildTimeSeries(rows.flatMap((row) => row.timeSeries)),
      }
    : report;
  return {
    rows,
    rowsByType: view.rowsByType,
    summary: view.summary,
    timeSeries: view.timeSeries,
    cashBook,
    consistencyNotes: buildFilteredConsistencyNotes(period.basis, view.summary, hasActiveItemFilter),
    hasActiveItemFilter,
  };
}

/**
 * The type is searched by its label, not by its stored key.
 */
const findsItem = searchedBy(({ itemName, itemCode, itemType }: ReportItemRow) => [
  itemName,
  itemCode,
  ITEM_TYPE_LABELS[itemType],
]);

function filterReportRows(
  rows: readonly ReportItemRow[],
  { itemType, search }: ItemFilters,
): readonly ReportItemRow[] {
  const isFound = findsItem(search);
  return rows.filter((row) => (itemType === 'all' || row.itemType === itemType) && isFound(row));
}

/** Rows don't know their visits: what is counted are lines. Kilometres belong to no item and stay. */
function summarizeFilteredRows(rows: readonly ReportItemRow[], whole: ReportSummary): ReportSummary {
  // Rows with a salesCount of 3 and 2 give 5 for both counts below, even if all five lines belong
  // to one visit.
  const lineCount = rows.reduce((total, { salesCount }) => total + salesCount, 0);
  // The sync counts are taken over whole too, since outbox items aren't tied to rows.
  const { travelRevenue, pendingSyncCount, failedSyncCount } = whole;
  return summarizeRows(rows, {
    travelRevenue,
    pendingSyncCount,
    failedSyncCount,
    salesCount: lineCount,
    itemCount: lineCount,
  });
}
