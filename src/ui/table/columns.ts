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

export function isRightAligned<Row>({ kind }: Column<Row>): boolean {
  return kind === 'number' || kind === 'money';
}
