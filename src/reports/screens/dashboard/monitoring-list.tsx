import type { ReactNode } from 'react';
import { Skeleton, SurfaceCard, type SurfaceCardProps } from '@/ui/index.ts';
import './monitoring.css';

interface MonitoringListProps<Entry> extends Pick<SurfaceCardProps, 'eyebrow' | 'title' | 'description'> {
  /** Undefined while they are being read. */
  entries: readonly Entry[] | undefined;
  /** Stands in place of the entries where there are none. */
  empty: ReactNode;
  children: (entry: Entry) => ReactNode;
}

/** What comes next, beside the work of today. */
export function MonitoringList<Entry extends { readonly id: string }>({
  entries,
  empty,
  children,
  ...card
}: MonitoringListProps<Entry>) {
  return (
    <SurfaceCard {...card}>
      {entries?.length === 0 && empty}
      <ul className="monitoring-list" aria-busy={!entries}>
        {entries?.map((entry) => <li key={entry.id}>{children(entry)}</li>) ??
          ['first', 'second', 'third'].map((place) => (
            <li key={place}>
              <div>
                <Skeleton width="62%" height={14} />
                <Skeleton width="84%" height={12} />
              </div>
            </li>
          ))}
      </ul>
    </SurfaceCard>
  );
}
