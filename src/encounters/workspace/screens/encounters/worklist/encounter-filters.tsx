/*
 * Draws the filter bar above the visit list: a search box, a row of quick buttons and a panel that
 * opens on demand. No filter value is held here; the inputs show `list.filters` and hand back only
 * the fields they change, so the quick row and the panel stay in step with each other. The one
 * local state is whether the panel is open. Status and batch-only can be set from both places, but
 * the quick buttons replace one with the other, while the panel lets them combine.
 */
import { SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { FilterField } from '@/app/fields/filter-field.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { ENCOUNTER_STATUS_LABELS } from '@/encounters/domain/model/status.ts';
import { countFurtherFilters } from '@/encounters/workspace/model/encounter-list-filters.ts';
import { formatCount } from '@/lib/formats.ts';
import { ActionBar, Button, CheckboxCard, DateField, SearchInput } from '@/ui/index.ts';
import type { EncounterWorklist } from './use-encounter-worklist.ts';

/**
 * The empty key is the choice that lifts the status filter; the quick buttons write the same empty
 * status when they are released.
 */
const STATUS_FILTERS = { '': 'Todos os status', ...ENCOUNTER_STATUS_LABELS };

/**
 * `as const` keeps the statuses as literals, so they can be passed to `updateFilters` as a status.
 * They also end up in the button ids.
 */
const QUICK_FILTERS = [
  { status: 'quote', label: 'Orçamentos' },
  { status: 'in_progress', label: 'Em atendimento' },
  { status: 'batch_pending', label: 'Lote pendente' },
  { status: 'completed', label: 'Finalizados' },
  { status: 'batch_finalized', label: 'Lote faturado' },
] as const;

export function EncounterFilters({ list }: { list: EncounterWorklist }) {
  // Closing the panel unmounts its fields but loses nothing, because their values live in
  // `list.filters`. The count on the button still tells that some are set.
  const [isOpen, setIsOpen] = useState(false);
  const isPhone = useIsPhone();
  const count = countFurtherFilters(list.filters);
  // On a phone the button shows just the icon and the count, so this text moves to `aria-label`
  // there; otherwise a screen reader would find no name.
  const toggleName = isOpen ? 'Ocultar filtros' : 'Mais filtros';
  return (
    <search className="encounter-filters" aria-label="Filtros da fila clínica">
      <SearchInput
        id="encounter-filter-search"
        ariaLabel="Busca rápida"
        placeholder="Buscar por número, cliente ou paciente"
        value={list.filters.search}
        onChange={(search) => list.updateFilters({ search })}
      />
      <Button
        tone="ghost"
        icon={<SlidersHorizontal className="icon" />}
        aria-label={isPhone ? toggleName : undefined}
        aria-expanded={isOpen}
        aria-controls="enc-filtros-avancados"
        onClick={() => setIsOpen(!isOpen)}
      >
        {!isPhone && toggleName}
        {count > 0 && ` (${count})`}
      </Button>
      <QuickFilters list={list} />
      {isOpen && <FurtherFilters list={list} />}
    </search>
  );
}

function QuickFilters({
  list: { filters, isFiltered, updateFilters, clearFilters },
}: {
  list: EncounterWorklist;
}) {
  const { status: chosen, batchOnly } = filters;
  // A status button acts as a switch: with `quote` chosen, pressing it again writes an empty
  // status, and pressing `completed` moves the choice there. The batch button turns off only when
  // it stands alone: with batch-only on and a status chosen in the panel, `!true || true` keeps it
  // on and just drops the status.
  return (
    <ActionBar className="encounter-filters__quick" role="group" aria-label="Filtros rápidos da fila clínica">
      <Button
        id="encounter-filter-all"
        size="sm"
        tone="ghost"
        aria-pressed={!isFiltered}
        onClick={clearFilters}
      >
        Todos
      </Button>
      {QUICK_FILTERS.map(({ status, label }) => (
        <Button
          key={status}
          id={`encounter-filter-${status}`}
          size="sm"
          tone="ghost"
          aria-pressed={chosen === status && !batchOnly}
          onClick={() => updateFilters({ batchOnly: false, status: chosen === status ? '' : status })}
        >
          {label}
        </Button>
      ))}
      <Button
        id="encounter-filter-batch_only"
        size="sm"
        tone="ghost"
        aria-pressed={batchOnly}
        onClick={() => updateFilters({ status: '', batchOnly: !batchOnly || chosen !== '' })}
      >
        Somente lotes
      </Button>
    </ActionBar>
  );
}

/**
 * Each field changes its own filter and leaves the others alone, so a status and batch-only can
 * hold together here.
 */
function FurtherFilters({ list }: { list: EncounterWorklist }) {
  const { filters, updateFilters } = list;
  // The id must stay equal to the `aria-controls` of the button that opens the panel. In the
  // summary, the visits in progress are counted whatever the filters, while the eligible ones are
  // those the filters leave.
  return (
    <div id="enc-filtros-avancados" className="encounter-filters__further">
      <FilterField
        id="encounter-filter-client"
        label="Cliente"
        placeholder="Cliente"
        value={filters.clientName}
        onChange={(clientName) => updateFilters({ clientName })}
      />
      <FilterField
        id="encounter-filter-animal"
        label="Animal"
        placeholder="Animal"
        value={filters.animalName}
        onChange={(animalName) => updateFilters({ animalName })}
      />
      <CodeSelect
        id="encounter-filter-status"
        label="Status"
        labels={STATUS_FILTERS}
        value={filters.status}
        onChange={(status) => updateFilters({ status })}
      />
      <DateField
        id="encounter-filter-date-from"
        label="Data inicial"
        value={filters.dateFrom}
        onChange={(dateFrom) => updateFilters({ dateFrom })}
      />
      <DateField
        id="encounter-filter-date-to"
        label="Data final"
        value={filters.dateTo}
        onChange={(dateTo) => updateFilters({ dateTo })}
      />
      <CheckboxCard checked={filters.batchOnly} onChange={(batchOnly) => updateFilters({ batchOnly })}>
        Somente lotes
      </CheckboxCard>
      <p>
        {formatCount(list.visible.length)} de {formatCount(list.total)} ·{' '}
        {formatCount(list.countOf('in_progress'))} em atendimento · {formatCount(list.eligible.length)}{' '}
        elegíveis
      </p>
      {list.isFiltered && (
        <Button tone="ghost" onClick={list.clearFilters}>
          Limpar filtros
        </Button>
      )}
    </div>
  );
}
