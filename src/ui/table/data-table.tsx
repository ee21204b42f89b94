import { type ReactNode, useRef } from 'react';
import { LoadingWorklist, type LoadingWorklistProps } from '../states/loading.tsx';
import { type Column, columnsWithin, type RowSummary, type TableSort } from './columns.ts';
import { ItemRows } from './item-rows.tsx';
import { TableRows } from './table-rows.tsx';
import { TICK_WIDTH } from './tick.tsx';
import { useRoom } from './use-room.ts';

/** For acting on many rows at once. */
export interface RowTicks<Row> {
  isTicked: (row: Row) => boolean;
  onTick: (row: Row) => void;
  /** "Selecionar atendimento ATD-2026-00071" */
  label: (row: Row) => string;
  /** False for rows that the action isn't for. */
  isOffered?: (row: Row) => boolean;
}

export interface DataTableProps<Row> {
  /** What the rows are, for assistive technology. */
  label: string;
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  columns: readonly Column<Row>[];
  summary: (row: Row) => RowSummary;
  ticks?: RowTicks<Row> | undefined;
  /** A click on the row; the keyboard needs a button for the same among the `actions`. */
  onOpen?: ((row: Row) => void) | undefined;
  /** Small buttons; the opening one stands last. */
  actions?: ((row: Row) => ReactNode) | undefined;
  actionsTitle?: string | undefined;
  /** The least they need, in ems. */
  actionsWidth?: number | undefined;
  selectedKey?: string | null | undefined;
  /** The row to have in sight when the table appears: the record that was just left. */
  revealKey?: string | null | undefined;
  /** Makes each row a target of `focusScreenFlowAnchor`. */
  anchorScope?: string | undefined;
  sort?: TableSort | undefined;
  onSort?: ((columnId: string) => void) | undefined;
  /** Set while the rows are being read. Rows that are already there stay in sight. */
  loading?: LoadingWorklistProps | false | undefined;
  /** Stands where the first row would be. */
  empty: ReactNode;
}

/** A worklist: a table, or two-line items where its columns have no room. */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const { rows, actions, actionsWidth = 14, loading, empty } = props;
  const frame = useRef<HTMLDivElement>(null);
  const room = useRoom(frame);
  const taken = (actions ? actionsWidth : 0) + (props.ticks ? TICK_WIDTH : 0);
  const columns = columnsWithin(props.columns, room - taken);
  return (
    <div ref={frame} className="erp-data-table" aria-busy={Boolean(loading)}>
      {rows.length > 0 &&
        (columns.length > 0 ? (
          <TableRows {...props} columns={columns} actionsWidth={actionsWidth} />
        ) : (
          <ItemRows {...props} />
        ))}
      {rows.length === 0 && (loading ? <LoadingWorklist {...loading} /> : empty)}
    </div>
  );
}
