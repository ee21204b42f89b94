import { SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import { TextField } from '@/app/fields/text-field.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { DEFAULT_VACCINE_FILTERS } from '@/clinical/model/vaccine-list.ts';
import { Button, CheckboxCard, DateField, Field, IconButton, SearchInput } from '@/ui/index.ts';
import type { VaccinesState } from './use-vaccines-state.ts';

export function VaccineFilterFields({ screen }: { screen: VaccinesState }) {
  const isPhone = useIsPhone();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <search className="vaccine-filters" aria-label="Filtros de vacinas">
      <Field className="vaccine-filters__search" label="Busca principal" htmlFor="vaccines-search">
        <SearchInput
          id="vaccines-search"
          value={screen.filters.search}
          onChange={(text) => screen.updateFilter('search', text)}
          placeholder="Vacina, animal ou lote"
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
      {(!isPhone || isOpen) && <FurtherFilters screen={screen} />}
    </search>
  );
}

function FurtherFilters({ screen }: { screen: VaccinesState }) {
  const { filters, updateFilter } = screen;
  const isUntouched = JSON.stringify(filters) === JSON.stringify(DEFAULT_VACCINE_FILTERS);
  return (
    <>
      <TextField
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
