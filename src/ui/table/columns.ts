import type { ReactNode } from 'react';

/** Decides the side, the width, and that only `text` may be cut; a `code` is a document, phone or number. */
export type ColumnKind = 'text' | 'code' | 'status' | 'date' | 'number' | 'money';

export interface Column<Row> {
  id: string;
  title: string;
  kind?: ColumnKind | undefined;
  /** The least it needs, in ems; a table with more room spreads it over all columns. */
  width?: number | undefined;
  cell: (row: Row) => ReactNode;
  /** A grey line beneath. */
  detail?: ((row: Row) => ReactNode) | undefined;
  /** Shown in grey for an empty cell: "Não informado". */
  missing?: string | undefined;
  sortable?: boolean | undefined;
  /** Left out where the table has no room for all; of several, the last goes first. */
  spare?: boolean | undefined;
  /** Stands at the foot of the column. */
  total?: ReactNode;
}

/** How a row reads where there is no room for columns: two lines, one exceptional status, one icon. */
export interface RowSummary {
  title: ReactNode;
  detail?: ReactNode;
  status?: ReactNode;
  action?: ReactNode;
}

export interface TableSort {
  by: string;
  descending?: boolean | undefined;
}

const WIDTHS: Record<ColumnKind, number> = {
  text: 10,
  code: 11,
  status: 7.5,
  date: 7,
  number: 6,
  money: 8.5,
};
const FIRST_COLUMN_WIDTH = 13;

export function columnWidths<Row>(columns: readonly Column<Row>[]): number[] {
  return columns.map(
    ({ width, kind = 'text' }, place) => width ?? (place === 0 ? FIRST_COLUMN_WIDTH : WIDTHS[kind]),
  );
}

/** The columns for which there are so many ems, or nothing if even the ones that must stay have no room. */
export function columnsWithin<Row>(columns: readonly Column<Row>[], ems: number): readonly Column<Row>[] {
  if (columnWidths(columns).reduce((sum, width) => sum + width, 0) <= ems) return columns;
  const leastNeeded = columns.findLast(({ spare }) => spare);
  if (!leastNeeded) return [];
  return columnsWithin(
    columns.filter((column) => column !== leastNeeded),
    ems,
  );
}

export function isRightAligned<Row>({ kind }: Column<Row>): boolean {
  return kind === 'number' || kind === 'money';
}
