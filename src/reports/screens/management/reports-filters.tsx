/*
 * Lays out the report's filters and passes each change on to the shared state, keeping none of its
 * own. The date fields show what has been typed, whereas the month, basis, item type and search
 * show the filters in force. Picking a month fills both dates through the state. The caller may
 * add its action buttons as children at the end.
 */
import type { ReactNode } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { listMonthsBack, todayLocalDate } from '@/lib/dates.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';
import { BASIS_LABELS } from '@/reports/model/report.ts';
import { DateField, Field, SearchInput } from '@/ui/index.ts';
import type { ReportsState } from './use-reports-state.ts';

/**
 * The keys are the values the filter stores; "all" stands beside the real item types as the choice
 * that doesn't narrow.
 */
const ITEM_TYPES = {
  all: 'Todos os itens',
  product: 'Produtos',
  service: 'Serviços',
  exam: 'Exames',
} as const;

/**
 * Ten years of months.
 */
const OFFERED_MONTHS = 120;
const monthName = new Intl.DateTimeFormat('pt-BR', { month: 'long', year: 'numeric' });

interface ReportsFiltersProps {
  state: ReportsState;
  /** The actions, where they don't lie at the foot. */
  children: ReactNode;
}

export function ReportsFilters({ state, children }: ReportsFiltersProps) {
  const { filters, updateFilters, typed, typeDate } = state;
  // Follows the start date alone, so a range running over several months still shows the month it
  // begins in.
  const month = monthOfDate(filters.startDate);
  return (
    <search className="reports-filters" aria-label="Filtros dos relatórios">
      <CodeSelect
        className="reports-filters__month"
        label="Mês"
        helper="Preenche o mês inteiro"
        labels={nameMonths(month)}
        value={month}
        onChange={state.chooseMonth}
      />
      <DateField label="Início" value={typed.startDate} onChange={(date) => typeDate('startDate', date)} />
      <DateField label="Fim" value={typed.endDate} onChange={(date) => typeDate('endDate', date)} />
      <CodeSelect
        label="Base"
        labels={BASIS_LABELS}
        value={filters.basis}
        onChange={(basis) => updateFilters({ basis })}
      />
      <CodeSelect
        label="Tipo de item"
        labels={ITEM_TYPES}
        value={filters.itemType}
        onChange={(itemType) => updateFilters({ itemType })}
      />
      <Field className="reports-filters__search" label="Buscar item" htmlFor="reports-search">
        <SearchInput
          id="reports-search"
          value={filters.search}
          placeholder="Produto, serviço, exame ou código"
          ariaLabel="Buscar item"
          onChange={(search) => updateFilters({ search })}
        />
      </Field>
      {children}
    </search>
  );
}

/** The browser's own month field follows the browser's language, and in some it is a mere text. */
function nameMonths(chosen: string): Record<string, string> {
  const months = listMonthsBack(todayLocalDate(), OFFERED_MONTHS);
  // An older or later start date can lie outside the offered months. Its month is then put in
  // front, or the select would have a value without a label.
  const offered = months.includes(chosen) ? months : [chosen, ...months];
  // Noon in the middle of the month is read as local time, so no time zone can push the name into
  // a neighbouring month. The month keys contain a dash and aren't array indexes, so the object
  // keeps them in list order.
  return Object.fromEntries(
    offered.map((month) => [month, monthName.format(new Date(`${month}-15T12:00:00`))]),
  );
}
