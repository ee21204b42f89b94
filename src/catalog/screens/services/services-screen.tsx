/*
 * Lays out the services page: figures, search and filters above, the table below, and the dialog
 * on top while a service is open. The screen component calls useServicesState once and passes the
 * result down, so the figures, the filters and the table work on the same state. User actions go
 * back through that state's functions, and the page renders again from what they set.
 */
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { SERVICE_QUICK_FILTERS } from '@/catalog/model/service-list.ts';
import { ListSummary, ListTools } from '@/catalog/widgets/list-tools.tsx';
import { pluralize } from '@/lib/formats.ts';
import { FigureRow } from '@/ui/index.ts';
import { ServiceDialog } from './service-dialog.tsx';
import { ServicesTable } from './services-table.tsx';
import { type ServicesScreenState, useServicesState } from './use-services-state.ts';

/**
 * The empty key is the status that the filters start with and return to when cleared.
 */
const STATUS_FILTERS = { '': 'Todos os status', ATIVO: 'Ativos', INATIVO: 'Inativos' } as const;

export function ServicesModuleScreen() {
  // To be called here and not again in the children: a second call would have filters and an open
  // dialog of its own, and a filter set in one place wouldn't reach the table.
  const screen = useServicesState();
  const { counts, listed, wanted, filter } = screen;
  // The dialog is mounted just while something is open. Closing unmounts it, so the next opening
  // builds its form anew from the service then handed in.
  return (
    <>
      <WorklistPage
        title="Serviços"
        description="Catálogo operacional de consultas, procedimentos e serviços cobráveis nos atendimentos."
        state={<ConnectionBadge />}
        createLabel="Novo serviço"
        onCreate={screen.create}
        tools={
          <ListTools
            figures={<ServiceFigures screen={screen} />}
            search={{
              id: 'services-search',
              placeholder: 'Buscar por nome, código ou categoria',
              value: wanted.search,
              // Hands over the search text alone; filter merges it into the current filters, so
              // typing leaves the status and the quick filter as they were.
              onChange: (search) => filter({ search }),
            }}
            label="Filtros rápidos de serviços"
            quickFilters={SERVICE_QUICK_FILTERS}
            quickFilter={wanted.quickFilter}
            onQuickFilter={(quickFilter) => filter({ quickFilter })}
            onClear={screen.clearFilters}
          >
            <CodeSelect
              id="services-status-filter"
              aria-label="Status"
              labels={STATUS_FILTERS}
              value={wanted.status}
              onChange={(status) => filter({ status })}
            />
          </ListTools>
        }
        listDescription="Worklist com leitura rápida, seleção direta e acesso imediato à ficha do serviço."
        listed={
          <>
            <ListSummary title="Resumo">
              {listed.length} de {counts.total} · {counts.active} ativos · {counts.withoutPrice} sem preço
            </ListSummary>
            {screen.loading
              ? 'Carregando serviços...'
              : pluralize(listed.length, 'registro listado', 'registros listados')}
          </>
        }
      >
        <ServicesTable screen={screen} />
      </WorklistPage>
      {screen.open && <ServiceDialog {...screen.open} onClose={screen.close} />}
    </>
  );
}

/**
 * The counts come from the services before filtering, so the figures stay the same while the user
 * searches or narrows the list.
 */
function ServiceFigures({ screen: { counts, wanted, filter } }: { screen: ServicesScreenState }) {
  // The ids double as quick filters, which is how a selected figure filters the table. A selection
  // of 'all' is ignored here; clearing the filters sets that value. The last figure is plain and
  // differs from its id: it shows the number of categories, with the inactive services in its
  // description. Tones follow the counts: three services without a price give 'warning', none
  // gives 'success'.
  return (
    <FigureRow
      selected={wanted.quickFilter}
      onSelect={(quickFilter) => quickFilter !== 'all' && filter({ quickFilter })}
      figures={[
        {
          id: 'active',
          label: 'Serviços ativos',
          value: counts.active,
          description: `${pluralize(counts.total, 'serviço cadastrado', 'serviços cadastrados')} no catálogo`,
          tone: 'success',
        },
        {
          id: 'missing-price',
          label: 'Sem preço',
          value: counts.withoutPrice,
          description: 'serviços que exigem revisão antes da cobrança',
          tone: counts.withoutPrice > 0 ? 'warning' : 'success',
        },
        {
          id: 'scheduling',
          label: 'Com agendamento',
          value: counts.scheduling,
          description: 'serviços ligados a fluxo de agenda',
          tone: 'info',
        },
        {
          id: 'inactive',
          isPlain: true,
          label: 'Categorias',
          value: counts.categories,
          description: pluralize(counts.inactive, 'inativo', 'inativos'),
          tone: counts.inactive > 0 ? 'neutral' : 'success',
        },
      ]}
    />
  );
}
