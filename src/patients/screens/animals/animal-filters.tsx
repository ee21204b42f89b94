/*
 * Renders the filter bar above the list of animals. The fields keep no state of their own: each
 * one shows a value from `screen.filters` and reports a change through `updateFilter` with the
 * name of its filter, after which the screen state supplies the new values. Suggestions and
 * clients come from the same screen object.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { FilterBar } from '@/app/filter-bar.tsx';
import { useTenantVertical } from '@/app/vertical.ts';
import { ANIMAL_STATUS_LABELS } from '@/patients/model/animal.ts';
import { ClientSelect } from '@/patients/widgets/client-select.tsx';
import { Button } from '@/ui/index.ts';
import type { AnimalsScreenState } from './use-animals-state.ts';

export function AnimalFilterFields({ screen }: { screen: AnimalsScreenState }) {
  return (
    <FilterBar
      className="animal-filters"
      label="Filtros de animais"
      search={{
        id: 'animals-search',
        label: 'Busca rápida',
        placeholder: 'Buscar por nome, chip, passaporte ou raça',
        value: screen.filters.search,
        onChange: (text) => screen.updateFilter('search', text),
      }}
    >
      <FurtherFilters screen={screen} />
    </FilterBar>
  );
}

/**
 * The status select gets an extra entry with an empty code in front of the known ones, so "all" is
 * an ordinary choice and an empty text stands for no restriction.
 */
function FurtherFilters({ screen }: { screen: AnimalsScreenState }) {
  // `updateFilter` is called detached from `screen`, so it must not depend on `this`.
  const { filters, updateFilter } = screen;
  const { ownerTerm } = useTenantVertical();
  return (
    <>
      <ClientSelect
        label="Recorte operacional"
        placeholder={`Filtrar por ${ownerTerm.toLowerCase()}`}
        clients={screen.clients}
        value={filters.clientId}
        onChange={(clientId) => updateFilter('clientId', clientId)}
      />
      <SuggestingInput
        label="Raça"
        placeholder="Filtrar por raça"
        suggestions={screen.breeds}
        value={filters.breed}
        onChange={(breed) => updateFilter('breed', breed)}
      />
      <CodeSelect
        label="Status"
        labels={{ '': 'Todos os status', ...ANIMAL_STATUS_LABELS }}
        value={filters.status}
        onChange={(status) => updateFilter('status', status)}
      />
      <SuggestingInput
        label="Espécie"
        placeholder="Ex.: Equino"
        suggestions={screen.species}
        value={filters.species}
        onChange={(species) => updateFilter('species', species)}
      />
      <Button tone="ghost" onClick={screen.clearFilters}>
        Limpar filtros
      </Button>
    </>
  );
}
