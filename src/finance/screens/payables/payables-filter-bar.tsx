/*
 * Offers the search and filters for payable titles and reports how many remain. Every control
 * writes one field through updateFilters and reads it back from the screen object, so the bar
 * keeps no state and follows changes made elsewhere, such as by the indicators.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { PAYABLE_QUICK_FILTERS, type PayableQuickFilter } from '@/finance/model/payable-list.ts';
import { PAYABLE_STATUS_LABELS } from '@/finance/model/payable-title.ts';
import { formatCount } from '@/lib/formats.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { Button, CheckboxCard, Field, SearchInput, Segments } from '@/ui/index.ts';
import type { Payables } from './use-payables.ts';

/**
 * Object.entries types its keys as plain strings. The isKeyOf test narrows each one to a quick
 * filter, and flatMap lets a failing key yield an empty array and drop out, which filter followed
 * by map would not express as directly. The satisfies check is for the compiler only.
 */
const QUICK_FILTERS = Object.entries(PAYABLE_QUICK_FILTERS).flatMap(([value, label]) =>
  isKeyOf(PAYABLE_QUICK_FILTERS, value) ? [{ value: value satisfies PayableQuickFilter, label }] : [],
);

/**
 * The empty key stands for no status restriction and is listed first.
 */
const STATUSES = { '': 'Todos os status', ...PAYABLE_STATUS_LABELS };

export function PayablesFilterBar({ screen }: { screen: Payables }) {
  // titles and visibleTitles give the counts before and after filtering: with 12 titles and 3
  // visible, the line begins "3 de 12". The pending and overdue counts come from summary instead,
  // so they need not add up to either number.
  const { filters, updateFilters, summary, titles, visibleTitles } = screen;
  return (
    <search className="payables-filters" aria-label="Filtros de contas a pagar">
      <Field className="payables-filters__search" label="Busca rápida" htmlFor="payables-search">
        <SearchInput
          id="payables-search"
          value={filters.search}
          onChange={(search) => updateFilters({ search })}
          placeholder="Buscar fornecedor ou NF-e"
        />
      </Field>
      <CodeSelect
        label="Status"
        labels={STATUSES}
        value={filters.status}
        onChange={(status) => updateFilters({ status })}
      />
      <CheckboxCard checked={filters.overdueOnly} onChange={(overdueOnly) => updateFilters({ overdueOnly })}>
        Somente vencidos
      </CheckboxCard>
      {screen.hasFilters && (
        <Button tone="ghost" onClick={screen.clearFilters}>
          Limpar filtros
        </Button>
      )}
      <div className="payables-filters__quick">
        <Segments
          label="Filtros rápidos de contas a pagar"
          options={QUICK_FILTERS}
          value={filters.quick}
          onChange={(quick) => updateFilters({ quick })}
        />
        <p>
          {formatCount(visibleTitles.length)} de {formatCount(titles.length)} ·{' '}
          {formatCount(summary.countPending)} pendentes · {formatCount(summary.countOverdue)} vencidos
        </p>
      </div>
    </search>
  );
}
