/*
 * Lays out figures as metric cards in a grid and makes those that can be selected report their id
 * when clicked.
 */
import type { ReactNode } from 'react';
import { MetricGrid } from '../layout/containers.tsx';
import type { StatusTone } from '../tones.tsx';
import { MetricCard } from './metric-card.tsx';

export interface Figure<Id extends string> {
  /**
   * Also the React key, so it must be unique within the row.
   */
  id: Id;
  label: string;
  value: ReactNode;
  description?: ReactNode;
  tone?: StatusTone | undefined;
  /** One that nothing can be narrowed down to. */
  isPlain?: boolean;
}

export interface FigureRowProps<Id extends string> {
  figures: readonly Figure<Id>[];
  selected?: Id | null | undefined;
  /** Makes the figures selectable. */
  onSelect?: ((id: Id) => void) | undefined;
}

/**
 * The selection belongs to the caller: a click just reports the id, and the card becomes active
 * once `selected` comes back with it. A plain figure gets no click handler, even where the others
 * have one.
 */
export function FigureRow<Id extends string>({ figures, selected, onSelect }: FigureRowProps<Id>) {
  return (
    <MetricGrid>
      {figures.map(({ id, isPlain = false, ...figure }) => (
        <MetricCard
          key={id}
          {...figure}
          active={id === selected}
          onClick={isPlain || !onSelect ? undefined : () => onSelect(id)}
        />
      ))}
    </MetricGrid>
  );
}
