/*
 * Draws the filter bar of the vaccine history. It keeps no values of its own: each field shows
 * what the screen state holds and hands an edit straight back through updateFilter, one key at a
 * time. The free-text search belongs to the bar itself, while the narrower filters are passed in
 * as its children.
 */
import { FilterField } from '@/app/fields/filter-field.tsx';
import { FilterBar } from '@/app/filter-bar.tsx';
import { DEFAULT_VACCINE_FILTERS } from '@/clinical/model/vaccine-list.ts';
import { Button, CheckboxCard, DateField } from '@/ui/index.ts';
import type { VaccinesState } from './use-vaccines-state.ts';

export function VaccineFilterFields({ screen }: { screen: VaccinesState }) {
  return (
    <FilterBar
      className="vaccine-filters"
      label="Filtros de vacinas"
      search={{
        id: 'vaccines-search',
        label: 'Busca principal',
        placeholder: 'Vacina, animal ou lote',
        value: screen.filters.search,
        onChange: (text) => screen.updateFilter('search', text),
      }}
    >
      <FurtherFilters screen={screen} />
    </FilterBar>
  );
}

function FurtherFilters({ screen }: { screen: VaccinesState }) {
  const { filters, updateFilter } = screen;
  // Compares by content, so a new object with the default values still counts as untouched and the
  // clear button stays disabled. Key order counts too: the same values under keys in another order
  // would read as changed.
  const isUntouched = JSON.stringify(filters) === JSON.stringify(DEFAULT_VACCINE_FILTERS);
  return (
    <>
      <FilterField
        label="Animal"
        placeholder="Filtrar por nome do animal"
        value={filters.animalName}
        onChange={(animalName) => updateFilter('animalName', animalName)}
      />
      <DateField
        label="Aplicação a partir de"
        value={filters.dateFrom}
        onChange={(dateFrom) => updateFilter('dateFrom', dateFrom)}
      />
      <DateField
        label="Aplicação até"
        value={filters.dateTo}
        onChange={(dateTo) => updateFilter('dateTo', dateTo)}
      />
      <fieldset className="vaccine-filters__flags">
        <legend className="sr">Sinalizadores</legend>
        <CheckboxCard checked={filters.dueSoon} onChange={(dueSoon) => updateFilter('dueSoon', dueSoon)}>
          Somente reforço próximo
        </CheckboxCard>
        <CheckboxCard checked={filters.overdue} onChange={(overdue) => updateFilter('overdue', overdue)}>
          Somente reforço vencido
        </CheckboxCard>
        <Button tone="ghost" disabled={isUntouched} onClick={screen.clearFilters}>
          Limpar filtros
        </Button>
      </fieldset>
    </>
  );
}
