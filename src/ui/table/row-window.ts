/** Rows `from` to before `to` are drawn; gaps of `above` and `below` pixels stand for the others. */
export interface RowWindow {
  from: number;
  to: number;
  above: number;
  below: number;
}

/** The rows that touch the stretch between `top` and `bottom`, in pixels from the top of the list. */
export function rowsWithin(heights: readonly number[], top: number, bottom: number): RowWindow {
  const total = heights.reduce((sum, height) => sum + height, 0);
  // A search can leave a list shorter than the page was scrolled: its end is what comes into sight.
  const start = Math.min(top, total - (bottom - top));
  const end = start + (bottom - top);
  const rows = { from: 0, to: 0, above: 0, below: 0 };
  let offset = 0;
  heights.forEach((height, row) => {
    if (offset + height <= start) {
      rows.from = row + 1;
      rows.above += height;
    } else if (offset < end) {
      rows.to = row + 1;
    } else {
      rows.below += height;
    }
    offset += height;
  });
  return rows;
}
