/*
 * Lets the user move between weeks, search and filter appointments, and switch between the week
 * and the list. It keeps no agenda data itself: what it shows comes from the shared `screen`
 * state, and a click or typed text goes back through that state's functions. Its one piece of own
 * state is whether the filter fields are unfolded on a phone. Changing a filter through
 * `updateFilter` also switches the view to the list, because the week is shown unfiltered.
 */
import { ChevronLeft, ChevronRight, SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { countActiveFilters } from '@/clinical/model/agenda-view.ts';
import { formatAgendaWeekRange } from '@/clinical/model/agenda-week.ts';
import { AGENDA_STATUS_LABELS, AGENDA_TYPE_LABELS } from '@/clinical/model/appointment.ts';
import { pluralize } from '@/lib/formats.ts';
import { Button, Field, IconButton, SearchInput, Segments } from '@/ui/index.ts';
import type { AgendaState } from './use-agenda-state.ts';

/**
 * `as const` keeps the values as the literals 'week' and 'list', so they fit the view type that
 * `setView` takes instead of widening to string.
 */
const VIEWS = [
  { value: 'week', label: 'Semana' },
  { value: 'list', label: 'Lista' },
] as const;

export function AgendaFilterBar({ screen }: { screen: AgendaState }) {
  const isPhone = useIsPhone();
  // Matters on a phone alone: on a wider window the fields are shown whatever this says. Folding
  // them away unmounts them but loses nothing, since the filters live in `screen`.
  const [isOpen, setIsOpen] = useState(false);
  // Stands beside the week's count, so a filter still in force can be noticed while its fields are
  // folded away on a phone. The week's count itself ignores the filters.
  const activeFilters = countActiveFilters(screen.filters);
  return (
    <search className="agenda-bar" aria-label="Filtros e navegação da agenda">
      <div className="agenda-bar__weeks">
        <IconButton
          icon={<ChevronLeft className="icon icon--20" />}
          label="Semana anterior"
          onClick={screen.goPrevWeek}
        />
        <Button tone="ghost" onClick={screen.goToday}>
          Hoje
        </Button>
        <IconButton
          icon={<ChevronRight className="icon icon--20" />}
          label="Próxima semana"
          onClick={screen.goNextWeek}
        />
      </div>
      <p className="agenda-bar__range">
        <b>{formatAgendaWeekRange(screen.days)}</b>
        <span>
          {pluralize(screen.ofWeek.flat().length, 'compromisso na semana', 'compromissos na semana')}
          {activeFilters > 0 && ` · ${pluralize(activeFilters, 'filtro ativo', 'filtros ativos')}`}
        </span>
      </p>
      {(!isPhone || isOpen) && <FilterFields screen={screen} />}
      <Segments
        label="Visualização da agenda"
        options={VIEWS}
        value={screen.view}
        onChange={screen.setView}
      />
      {isPhone && (
        <IconButton
          icon={<SlidersHorizontal className="icon icon--20" />}
          label="Busca e filtros"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        />
      )}
    </search>
  );
}

function FilterFields({ screen }: { screen: AgendaState }) {
  // The same filters feed three controls and the clear button, which appears once at least one
  // filter is counted as active. The two selects put a choice for all before the real codes, and
  // choosing it takes that filter off again.
  const { filters, updateFilter } = screen;
  return (
    <>
      <Field className="agenda-bar__search" label="Busca rápida" htmlFor="agenda-search">
        <SearchInput
          id="agenda-search"
          value={filters.search}
          onChange={(search) => updateFilter('search', search)}
          placeholder="Buscar por título, cliente ou animal"
        />
      </Field>
      <CodeSelect
        label="Status"
        labels={{ '': 'Todos os status', ...AGENDA_STATUS_LABELS }}
        value={filters.status}
        onChange={(status) => updateFilter('status', status)}
      />
      <CodeSelect
        label="Tipo"
        labels={{ '': 'Todos os tipos', ...AGENDA_TYPE_LABELS }}
        value={filters.type}
        onChange={(type) => updateFilter('type', type)}
      />
      {countActiveFilters(filters) > 0 && (
        <Button tone="ghost" onClick={screen.clearFilters}>
          Limpar
        </Button>
      )}
    </>
  );
}
