import type { KeyboardEvent, MouseEvent } from 'react';

const OWN_CLICKS = 'a, button, input, select, textarea, label, .row-actions';

export interface RowSource<Row> {
  rowKey: (row: Row) => string;
  onOpen?: ((row: Row) => void) | undefined;
  selectedKey?: string | null | undefined;
  anchorScope?: string | undefined;
}

/** What makes an element a row that opens, can be focused by its record's id and shows that it is selected. */
export function rowAttributes<Row>(row: Row, { rowKey, onOpen, selectedKey, anchorScope }: RowSource<Row>) {
  const key = rowKey(row);
  return {
    'data-screen-flow-anchor': anchorScope && `${anchorScope}:${key}`,
    'aria-current': key === selectedKey || undefined,
    tabIndex: -1,
    ...(onOpen && {
      className: 'is-openable',
      onClick: (event: MouseEvent<HTMLElement>) => {
        if (isOwnClick(event)) onOpen(row);
      },
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
        if (event.key === 'Enter' && event.target === event.currentTarget) onOpen(row);
      },
    }),
  };
}

/** Buttons in the row have their own purpose, and clicks in a dialog opened from the row arrive here too. */
function isOwnClick({ target, currentTarget }: MouseEvent<HTMLElement>): boolean {
  return target instanceof Element && currentTarget.contains(target) && !target.closest(OWN_CLICKS);
}
