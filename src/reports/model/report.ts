import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem, EncounterItemType } from '@/encounters/domain/model/item.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import type { ClientCredit, Payment } from '@/finance/model/receivables.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import type { CashBook } from './cash-book.ts';
import type { DayRange } from './day-keys.ts';

export const BASIS_LABELS = { competence: 'Competência', cash: 'Caixa' } as const;
/** By what was done in the period, or by what was paid in it. */
export type ReportBasis = keyof typeof BASIS_LABELS;

export const ITEM_TYPE_LABELS = {
  product: 'Produto',
  service: 'Serviço',
  exam: 'Exame',
} as const satisfies Record<EncounterItemType, string>;
export const ITEM_TYPES = ['product', 'service', 'exam'] as const satisfies readonly EncounterItemType[];

export interface ReportPeriod extends DayRange {
  basis: ReportBasis;
}

/** The records that a report is made of: all of them, or those that its period needs. */
export interface ReportRecords {
  period: ReportPeriod;
  encounters: readonly Encounter[];
  encounterItems: readonly EncounterItem[];
  charges: readonly Charge[];
  payments: readonly Payment[];
  clientCredits?: readonly ClientCredit[];
  products: readonly Product[];
  services: readonly ServiceRecord[];
  exams: readonly Exam[];
  payableTitles?: readonly PayableTitle[];
  inventoryMovements?: readonly InventoryMovement[];
  /** The company's rate per kilometre. */
  kmRatePerKm?: number;
}

/** A change that the server may not have yet. */
export type WaitingChange = Pick<OutboxItem, 'aggregateType' | 'aggregateId' | 'status'>;

export interface ReportInput extends ReportRecords {
  outboxItems?: readonly WaitingChange[];
  /** The current time as ISO text. */
  now?: () => string;
}

export const REPORT_AMOUNTS = [
  'grossRevenue',
  'discountAmount',
  'netRevenue',
  'costAmount',
  'estimatedCostAmount',
  'grossProfit',
  'receivedAmount',
  'openReceivableAmount',
  'unbilledAmount',
] as const;
export type ReportAmounts = Record<(typeof REPORT_AMOUNTS)[number], number>;

export interface ReportTimePoint extends ReportAmounts {
  date: string;
}

/** How many lines took their cost from where, and which of them call for a look. */
export interface CostCounts {
  missingCostCount: number;
  belowCostCount: number;
  inventoryCostCount: number;
  snapshotCostCount: number;
  catalogCostFallbackCount: number;
}

export interface ReportItemRow extends ReportAmounts, CostCounts {
  itemKey: string;
  itemId: string;
  itemType: EncounterItemType;
  itemName: string;
  itemCode: string;
  quantity: number;
  /** Lines. */
  salesCount: number;
  timeSeries: ReportTimePoint[];
  marginPercent: number;
  markupPercent: number;
}

export interface ReportSummary extends ReportAmounts, CostCounts {
  marginPercent: number;
  markupPercent: number;
  /** Visits; lines, where the report is narrowed to some items. */
  salesCount: number;
  itemCount: number;
  averageTicket: number;
  productRevenue: number;
  serviceRevenue: number;
  examRevenue: number;
  productProfit: number;
  serviceProfit: number;
  examProfit: number;
  travelRevenue: number;
  pendingSyncCount: number;
  failedSyncCount: number;
}

export type RowsByType = Record<EncounterItemType, ReportItemRow[]>;

export interface ReportSourceSummary {
  encounters: number;
  encounterItems: number;
  charges: number;
  payments: number;
  payableTitles: number;
  products: number;
  services: number;
  exams: number;
  inventoryMovements: number;
  outboxItems: number;
}

export interface ManagementReport {
  generatedAt: string;
  period: ReportPeriod;
  summary: ReportSummary;
  rows: ReportItemRow[];
  rowsByType: RowsByType;
  timeSeries: ReportTimePoint[];
  cashBook: CashBook;
  sourceSummary: ReportSourceSummary;
  consistencyNotes: string[];
}
