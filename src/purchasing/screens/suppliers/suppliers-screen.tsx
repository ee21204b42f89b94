/*
 * Lays out the suppliers worklist: figures, search, quick filters and status choice above the
 * table, and the dialog on top while one is open. A single call of useSuppliers holds the state,
 * and the resulting screen object is passed down to the figures, the table and the dialog. Each
 * control reports just its own part of the filters, which the hook merges into the rest. The
 * filtered list then comes back through the same object.
 */
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { ListSummary, ListTools } from '@/catalog/widgets/list-tools.tsx';
import { pluralize } from '@/lib/formats.ts';
import { SUPPLIER_STATUS_LABELS } from '@/purchasing/model/supplier.ts';
import { SUPPLIER_QUICK_FILTERS } from '@/purchasing/model/supplier-list.ts';
import { FigureRow } from '@/ui/index.ts';
import { SupplierDialog } from './supplier-dialog.tsx';
import { SuppliersTable } from './suppliers-table.tsx';
import { type SuppliersScreen, useSuppliers } from './use-suppliers.ts';

/**
 * Puts a choice for all statuses ahead of the real ones. A status added to the shared labels turns
 * up here by itself.
 */
const STATUS_FILTERS = { '': 'Todos os status', ...SUPPLIER_STATUS_LABELS } as const;

/**
 * The counts cover all suppliers that were read, while listed holds those that pass the filters,
 * so the summary can read "4 de 120". The dialog is mounted while something is open and unmounted
 * on closing, which gives every opening a fresh step and form.
 */
export function FornecedoresModuleScreen() {
  const screen = useSuppliers();
  const { counts, listed, wanted, filter } = screen;
  return (
    <>
      <WorklistPage
        kicker="Compras"
        title="Fornecedores"
        description="Cadastro de fornecedores. Gerados automaticamente por importação XML ou manualmente."
        createLabel="Novo fornecedor"
        onCreate={screen.create}
        state={<ConnectionBadge />}
        tools={
          <ListTools
            figures={<SupplierFigures screen={screen} />}
            search={{
              id: 'supplier-search',
              placeholder: 'Buscar por razão social, CNPJ, cidade...',
              value: wanted.search,
              // Sends the search alone: the quick filter and the status that were chosen before
              // stay in force.
              onChange: (search) => filter({ search }),
            }}
            label="Filtros rápidos"
            quickFilters={SUPPLIER_QUICK_FILTERS}
            quickFilter={wanted.quickFilter}
            onQuickFilter={(quickFilter) => filter({ quickFilter })}
            onClear={screen.clearFilters}
          >
            <CodeSelect
              aria-label="Status"
              labels={STATUS_FILTERS}
              value={wanted.status}
              onChange={(status) => filter({ status })}
            />
          </ListTools>
        }
        listDescription="Worklist com leitura rápida, recorte fiscal e acesso direto à ficha do fornecedor."
        listed={
          <>
            <ListSummary title="Resumo">
              {listed.length} de {counts.all} · {counts.active} ativos · {counts['missing-document']} sem CNPJ
            </ListSummary>
            {pluralize(listed.length, 'fornecedor', 'fornecedores')}
          </>
        }
      >
        <SuppliersTable screen={screen} />
      </WorklistPage>
      {screen.open && <SupplierDialog open={screen.open} screen={screen} />}
    </>
  );
}

/**
 * The figures double as buttons. Their ids are values of the quick filter, and they read and set
 * the same state as the quick filters of the toolbar, so selecting one marks it in both places. An
 * id that the filter doesn't know would break that link.
 */
function SupplierFigures({ screen: { counts, wanted, filter } }: { screen: SuppliersScreen }) {
  // Read once because it decides both the number and its tone: 0 shows as a success, 3 as a
  // warning. The blocked suppliers work likewise, with a neutral tone at 0.
  const withoutDocument = counts['missing-document'];
  return (
    <FigureRow
      selected={wanted.quickFilter}
      onSelect={(quickFilter) => filter({ quickFilter })}
      figures={[
        {
          id: 'active',
          label: 'Ativos',
          value: counts.active,
          description: `${counts.approved} aprovados aguardando ativação`,
          tone: 'success',
        },
        {
          id: 'missing-document',
          label: 'Pendência fiscal',
          value: withoutDocument,
          description: 'sem CNPJ/CPF informado',
          tone: withoutDocument > 0 ? 'warning' : 'success',
        },
        {
          id: 'xml',
          label: 'XML',
          value: counts.xml,
          description: 'fornecedores originados de NF-e',
          tone: 'info',
        },
        {
          id: 'blocked',
          label: 'Bloqueados',
          value: counts.blocked,
          description: `${counts.all} no cadastro`,
          tone: counts.blocked > 0 ? 'danger' : 'neutral',
        },
      ]}
    />
  );
}
