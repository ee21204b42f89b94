/*
 * Draws the filters above the list of charges: the search goes into the shared filter bar, the
 * other fields lie inside it. No filter value is held here. Each field shows what useReceivables
 * keeps and writes back through updateFilter, from which the visible rows are worked out anew.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { FilterField } from '@/app/fields/filter-field.tsx';
import { FilterBar } from '@/app/filter-bar.tsx';
import { RECEIVABLE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { Button, CheckboxCard, DateField } from '@/ui/index.ts';
import type { Receivables } from './use-receivables.ts';

/**
 * The added entry lets the select go back to showing every status; the indicator cards use the
 * same value when they are switched off.
 */
const STATUS_FILTERS = { '': 'Todos os status', ...RECEIVABLE_STATUS_LABELS };

export function ReceivablesFilterBar({ list }: { list: Receivables }) {
  return (
    <FilterBar
      className="receivables-filters"
      label="Filtros de cobranças"
      search={{
        id: 'receivables-search',
        label: 'Filtros',
        placeholder: 'Atendimento ou cliente',
        value: list.filters.search,
        onChange: (search) => list.updateFilter('search', search),
      }}
    >
      <FilterFields list={list} />
    </FilterBar>
  );
}

/**
 * hasFilters looks at all the filter values, the search text among them, so the clearing button
 * also appears when only the search is filled in.
 */
function FilterFields({ list: { filters, hasFilters, updateFilter, clearFilters } }: { list: Receivables }) {
  return (
    <>
      <FilterField
        label="Filtrar por cliente"
        placeholder="Cliente"
        value={filters.clientName}
        onChange={(clientName) => updateFilter('clientName', clientName)}
      />
      <CodeSelect
        label="Filtrar por status"
        labels={STATUS_FILTERS}
        value={filters.status}
        onChange={(status) => updateFilter('status', status)}
      />
      <DateField
        label="Data inicial"
        value={filters.dateFrom}
        onChange={(dateFrom) => updateFilter('dateFrom', dateFrom)}
      />
      <DateField
        label="Data final"
        value={filters.dateTo}
        onChange={(dateTo) => updateFilter('dateTo', dateTo)}
      />
      <CheckboxCard checked={filters.overdue} onChange={(overdue) => updateFilter('overdue', overdue)}>
        Apenas vencidas
      </CheckboxCard>
      {hasFilters && (
        <Button tone="ghost" onClick={clearFilters}>
          Limpar filtros
        </Button>
      )}
    </>
  );
}
