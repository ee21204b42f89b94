/*
 * Gives the sync centre's cards one shape of list: a `ul` of rows, or a short text when there is
 * nothing to list.
 */
import type { ReactNode } from 'react';
import { ActionBar, InlineEmptyState } from '@/ui/index.ts';

interface SyncCenterListProps<Item> {
  items: readonly Item[];
  empty: string;
  /** Gives a `SyncItem` with a key. */
  renderItem: (item: Item) => ReactNode;
}

export function SyncCenterList<Item>({ items, empty, renderItem }: SyncCenterListProps<Item>) {
  if (items.length === 0) return <InlineEmptyState>{empty}</InlineEmptyState>;
  // The key has to sit on the element that `renderItem` returns, since no wrapper is added here.
  return <ul>{items.map(renderItem)}</ul>;
}

interface SyncItemProps {
  title: string;
  /** Its state, at the end of the title's line. */
  state: ReactNode;
  actions?: ReactNode;
  children: ReactNode;
}

/**
 * Gives an `li`, so it belongs inside a list. Without `actions` no bar is drawn.
 */
export function SyncItem({ title, state, actions, children }: SyncItemProps) {
  return (
    <li className="erp-sync-item">
      <div className="erp-sync-item__head">
        <b>{title}</b>
        <span>{state}</span>
      </div>
      {children}
      {actions && <ActionBar>{actions}</ActionBar>}
    </li>
  );
}
