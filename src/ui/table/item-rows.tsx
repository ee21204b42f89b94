/*
 * Draws the rows as two-line list items, for when the table's columns don't fit. `useRowWindow`
 * picks the stretch to draw and measures it in the list, `summary` gives the content of each item,
 * and two gaps keep the height of the rest.
 */
import { useRef } from 'react';
import type { DataTableProps } from './data-table.tsx';
import { rowAttributes } from './row-behaviour.ts';
import { RowGap } from './row-gap.tsx';
import { textOf } from './text-of.ts';
import { Tick } from './tick.tsx';
import { useRowWindow } from './use-row-window.ts';

export function ItemRows<Row>(props: DataTableProps<Row>) {
  const { label, rows, rowKey, summary, onOpen, revealKey, ticks } = props;
  // The hook measures the direct children of this element and matches them to the keys by
  // position, so each row must stay exactly one `li`.
  const list = useRef<HTMLUListElement>(null);
  const { from, to, above, below } = useRowWindow(list, rows.map(rowKey), revealKey ?? undefined);
  return (
    <ul ref={list} className="erp-items" aria-label={label}>
      <RowGap as="li" height={above} />
      {rows.slice(from, to).map((row) => {
        const { title, detail, status, action } = summary(row);
        const lines = (
          <>
            <b title={textOf(title)}>{title}</b>
            {detail && <small title={textOf(detail)}>{detail}</small>}
          </>
        );
        // Both the `li` and its inner button can open the row. `rowAttributes` ignores clicks that
        // come from a button, so `onOpen` runs once for each click.
        return (
          <li key={rowKey(row)} {...rowAttributes(row, props)}>
            {ticks && <Tick row={row} ticks={ticks} />}
            {onOpen ? (
              <button type="button" className="erp-items__lines" onClick={() => onOpen(row)}>
                {lines}
              </button>
            ) : (
              <div className="erp-items__lines">{lines}</div>
            )}
            {status}
            {action}
          </li>
        );
      })}
      <RowGap as="li" height={below} />
    </ul>
  );
}
