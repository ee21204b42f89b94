import type { ReactNode } from 'react';
import { Button, Segments } from '@/ui/index.ts';
import './list-filters.css';

interface ListFiltersProps<Filter extends string> {
  /** "Filtros rápidos de serviços" */
  label: string;
  /** In the order in which they are offered. */
  quickFilters: Readonly<Record<Filter, string>>;
  quickFilter: Filter;
  onQuickFilter: (filter: Filter) => void;
  onClear: () => void;
  /** Selects for what is seldom narrowed down. */
  children: ReactNode;
}

/** What a list of the catalog can be narrowed down to, besides its search. */
export function ListFilters<Filter extends string>(props: ListFiltersProps<Filter>) {
  const { label, quickFilters, quickFilter, onQuickFilter, onClear, children } = props;
  const options = Object.entries<string>(quickFilters).map(([value, text]) => ({
    value: value as Filter, // the keys of an object are texts to the compiler
    label: text,
  }));
  return (
    <div className="list-filters">
      <Segments label={label} options={options} value={quickFilter} onChange={onQuickFilter} />
      {children}
      <Button tone="ghost" onClick={onClear}>
        Limpar filtros
      </Button>
    </div>
  );
}

/** "Resumo  231 de 248 · 3 sync", beside the number of listed records. */
export function ListSummary({ title, children }: { title: string; children: ReactNode }) {
  return (
    <span className="list-summary">
      <b>{title}</b> {children}
    </span>
  );
}
