import type { ReactNode } from 'react';
import { Button, Field, SearchInput, Segments, WorklistTools } from '@/ui/index.ts';
import './list-tools.css';

interface ListToolsProps<Filter extends string> {
  figures: ReactNode;
  search: { id: string; placeholder: string; value: string; onChange: (search: string) => void };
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

/** What stands above a list of the catalog: its figures, and what it can be narrowed down to. */
export function ListTools<Filter extends string>(props: ListToolsProps<Filter>) {
  const { figures, search, label, quickFilters, quickFilter, onQuickFilter, onClear, children } = props;
  const options = Object.entries<string>(quickFilters).map(([value, text]) => ({
    value: value as Filter, // the keys of an object are texts to the compiler
    label: text,
  }));
  return (
    <>
      <WorklistTools>
        {figures}
        <search>
          <Field label="Busca rápida" htmlFor={search.id}>
            <SearchInput {...search} />
          </Field>
        </search>
      </WorklistTools>
      <div className="list-filters">
        <Segments label={label} options={options} value={quickFilter} onChange={onQuickFilter} />
        {children}
        <Button tone="ghost" onClick={onClear}>
          Limpar filtros
        </Button>
      </div>
    </>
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
