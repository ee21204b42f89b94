import { SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { RECEIVABLE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { Button, CheckboxCard, DateField, Field, IconButton, SearchInput } from '@/ui/index.ts';
import type { Receivables } from './use-receivables.ts';

const STATUS_FILTERS = { '': 'Todos os status', ...RECEIVABLE_STATUS_LABELS };

export function ReceivablesFilterBar({ list }: { list: Receivables }) {
  const isPhone = useIsPhone();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <search className="receivables-filters" aria-label="Filtros de cobranças">
      <Field className="receivables-filters__search" label="Filtros" htmlFor="receivables-search">
        <SearchInput
          id="receivables-search"
          value={list.filters.search}
          onChange={(search) => list.updateFilter('search', search)}
          placeholder="Atendimento ou cliente"
        />
      </Field>
      {isPhone && (
        <IconButton
          icon={<SlidersHorizontal className="icon icon--20" />}
          label="Mais filtros"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        />
      )}
      {(!isPhone || isOpen) && <FilterFields list={list} />}
    </search>
  );
}

function FilterFields({ list: { filters, hasFilters, updateFilter, clearFilters } }: { list: Receivables }) {
  return (
    <>
      <TextField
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
