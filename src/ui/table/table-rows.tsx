/*
 * Draws the worklist as a table, of which only the rows near the visible stretch exist in the
 * document. `useRowWindow` gets the keys of all rows and the body to measure, and answers with the
 * slice to draw and the heights of the two gaps. Sorting and ticking are left to the parent
 * through callbacks. The optional tick and action columns appear in the column group, head, body
 * and foot under the same conditions, which must stay alike or the cells shift.
 */
import { ArrowDown, ArrowUp } from 'lucide-react';
import { useRef } from 'react';
import { joinClassNames } from '../class-names.ts';
import { type Column, columnWidths, isRightAligned, type TableSort } from './columns.ts';
import type { DataTableProps } from './data-table.tsx';
import { rowAttributes } from './row-behaviour.ts';
import { RowGap } from './row-gap.tsx';
import { textOf } from './text-of.ts';
import { TICK_WIDTH, Tick } from './tick.tsx';
import { useRowWindow } from './use-row-window.ts';

interface Props<Row> extends DataTableProps<Row> {
  /**
   * Required here, since `DataTable` has already filled in the default that it also used to work
   * out the room.
   */
  actionsWidth: number;
}

export function TableRows<Row>(props: Props<Row>) {
  // `columns` are those that `DataTable` found room for, not necessarily all that its caller
  // passed.
  const { label, rows, rowKey, columns, actions, actionsTitle = 'Ações', actionsWidth, revealKey } = props;
  const { ticks } = props;
  const body = useRef<HTMLTableSectionElement>(null);
  // The ref is on the body rather than the table, so the heights of head and foot don't count
  // towards the place of a row.
  const { from, to, above, below } = useRowWindow(body, rows.map(rowKey), revealKey ?? undefined);
  // The row count includes the line of titles, which is row 1, so the data starts at 2. With
  // `from` 10, the fourth drawn row has place 3 and index 10 + 3 + 2 = 15. This tells assistive
  // technology the true position although other rows aren't drawn.
  return (
    <table className="erp-table" aria-label={label} aria-rowcount={rows.length + 1}>
      <colgroup>
        {ticks && <col style={{ width: `${TICK_WIDTH}em` }} />}
        {columnWidths(columns).map((width, place) => (
          <col key={columns[place]?.id} style={{ width: `${width}em` }} />
        ))}
        {actions && <col style={{ width: `${actionsWidth}em` }} />}
      </colgroup>
      <thead>
        <tr>
          {ticks && (
            <th scope="col">
              <span className="sr">Selecionar</span>
            </th>
          )}
          {columns.map((column) => (
            <ColumnTitle key={column.id} column={column} sort={props.sort} onSort={props.onSort} />
          ))}
          {actions && (
            <th scope="col" className="right">
              {actionsTitle}
            </th>
          )}
        </tr>
      </thead>
      <tbody ref={body}>
        <RowGap as="tr" height={above} />
        {rows.slice(from, to).map((row, place) => (
          <tr key={rowKey(row)} aria-rowindex={from + place + 2} {...rowAttributes(row, props)}>
            {ticks && (
              <td className="tick">
                <Tick row={row} ticks={ticks} />
              </td>
            )}
            {columns.map((column) => (
              <Cell key={column.id} column={column} row={row} />
            ))}
            {actions && (
              <td>
                <div className="row-actions">{actions(row)}</div>
              </td>
            )}
          </tr>
        ))}
        <RowGap as="tr" height={below} />
      </tbody>
      {columns.some((column) => column.total) && (
        <tfoot>
          <tr>
            {ticks && <td />}
            {columns.map((column) => (
              <td key={column.id} className={cellClass(column)}>
                {column.total}
              </td>
            ))}
            {actions && <td />}
          </tr>
        </tfoot>
      )}
    </table>
  );
}

interface ColumnTitleProps<Row> {
  column: Column<Row>;
  sort: TableSort | undefined;
  onSort: ((columnId: string) => void) | undefined;
}

function ColumnTitle<Row>({ column, sort, onSort }: ColumnTitleProps<Row>) {
  const className = cellClass(column);
  // A sortable column without a handler gets a plain title too, so there is never a button that
  // does nothing.
  if (!column.sortable || !onSort) {
    return (
      <th scope="col" className={className}>
        {column.title}
      </th>
    );
  }
  // Without `sort` this is false, which is why `sort.descending` can be read below without another
  // check.
  const isSorted = sort?.by === column.id;
  const Arrow = sort?.descending ? ArrowDown : ArrowUp;
  // A sortable but unsorted column says 'none', while one that can't be sorted has no `aria-sort`
  // at all. The click passes on only the id; the parent decides the direction.
  return (
    <th
      scope="col"
      className={className}
      aria-sort={isSorted ? (sort.descending ? 'descending' : 'ascending') : 'none'}
    >
      <button type="button" onClick={() => onSort(column.id)}>
        {column.title}
        {isSorted && <Arrow className="icon" aria-hidden="true" />}
      </button>
    </th>
  );
}

function Cell<Row>({ column, row }: { column: Column<Row>; row: Row }) {
  const content = column.cell(row);
  const detail = column.detail?.(row);
  // A 0 is a value and is shown; '', null, undefined and false count as missing and give way to
  // the column's `missing` text or a dash.
  const isMissing = !content && content !== 0;
  return (
    <td className={cellClass(column)}>
      <span className={isMissing ? 'muted' : undefined} title={textOf(content)}>
        {isMissing ? (column.missing ?? '—') : content}
      </span>
      {detail && <small title={textOf(detail)}>{detail}</small>}
    </td>
  );
}

/**
 * The kind is itself a class name, 'text' where none is set. Title, cells and total all use this,
 * so they stay aligned with each other.
 */
function cellClass<Row>(column: Column<Row>): string {
  return joinClassNames(column.kind ?? 'text', isRightAligned(column) && 'right');
}
