/*
 * The checkbox of one row, controlled by the parent through `RowTicks`.
 */
import type { RowTicks } from './data-table.tsx';

/** In ems. */
export const TICK_WIDTH = 3;

export function Tick<Row>({ row, ticks }: { row: Row; ticks: RowTicks<Row> }) {
  // Only an explicit false hides it; without `isOffered` each row gets one.
  if (ticks.isOffered?.(row) === false) return null;
  return (
    <input
      type="checkbox"
      aria-label={ticks.label(row)}
      checked={ticks.isTicked(row)}
      onChange={() => ticks.onTick(row)}
    />
  );
}
