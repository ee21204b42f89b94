/** Stands for the rows that aren't drawn. */
export function RowGap({ as: Row, height }: { as: 'tr' | 'li'; height: number }) {
  return height > 0 ? <Row aria-hidden="true" className="erp-row-gap" style={{ height }} /> : null;
}
