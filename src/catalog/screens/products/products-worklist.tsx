/*
 * Renders the product list page: key figures, search and filters, result counts, and the table.
 * The values shown in the filters come from `wanted`, and changes go back through `filter`, so
 * this page keeps no filter state of its own. `metrics` supplies the catalog totals, while
 * `listed` and `listedMetrics` cover the current selection.
 */
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { CATALOG_QUICK_FILTERS } from '@/catalog/model/assessed-product.ts';
import { ListSummary, ListTools } from '@/catalog/widgets/list-tools.tsx';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { FigureRow, type MenuItem } from '@/ui/index.ts';
import { ProductsTable } from './products-table.tsx';
import type { CatalogScreenState } from './use-catalog-state.ts';

/**
 * The keys are the values handed to `filter`, with `all` standing beside the two product statuses
 * as the choice that names neither.
 */
const STATUS_FILTERS = { ATIVO: 'Ativos', INATIVO: 'Inativos', all: 'Todos os status' } as const;

/**
 * The summary sets the number of listed products against `metrics.all`, so 12 of 80 means that
 * filters leave 12 rows in the table.
 */
export function ProductsWorklist({ screen }: { screen: CatalogScreenState }) {
  const { metrics, listed, wanted, filter } = screen;
  return (
    <WorklistPage
      title="Produtos"
      state={<ConnectionBadge />}
      further={listCatalogActions(screen)}
      createLabel="Novo produto"
      onCreate={screen.open.create}
      tools={
        <ListTools
          figures={<StockFigures screen={screen} />}
          search={{
            id: 'catalog-filter-search',
            placeholder: 'Buscar nome, princípio, EAN/GTIN, lote, fornecedor ou categoria',
            value: wanted.search,
            // Each control passes only the field it changes, so search text, quick filter and
            // status can be set independently of one another.
            onChange: (search) => filter({ search }),
          }}
          label="Filtros rápidos do catálogo de produtos"
          quickFilters={CATALOG_QUICK_FILTERS}
          quickFilter={wanted.quickFilter}
          onQuickFilter={(quickFilter) => filter({ quickFilter })}
          onClear={screen.clearFilters}
        >
          <CodeSelect
            id="catalog-filter-status"
            aria-label="Status"
            labels={STATUS_FILTERS}
            value={wanted.status}
            onChange={(status) => filter({ status })}
          />
        </ListTools>
      }
      listed={
        <>
          <ListSummary title="Resumo">
            {listed.length} de {metrics.all} · {metrics.active} ativos · {metrics.pending} sync
          </ListSummary>
          <ListSummary title="Estoque">
            {metrics.negative} negativos · {metrics.low} baixo · {metrics.nearExpiry} vencem breve
          </ListSummary>
          {pluralize(listed.length, 'produto listado', 'produtos listados')}
        </>
      }
    >
      <ProductsTable screen={screen} />
    </WorklistPage>
  );
}

/**
 * Also used by the header of the record page, so an entry added here shows up in both places.
 * Correcting history is offered only with `canCorrectHistory`; stock locations are open to
 * everyone. Labels must stay distinct because that header uses them as keys.
 */
export function listCatalogActions({ canCorrectHistory, setDialog }: CatalogScreenState): MenuItem[] {
  return [
    ...(canCorrectHistory
      ? [{ label: 'Corrigir histórico', onSelect: () => setDialog({ kind: 'correction' }) }]
      : []),
    { label: 'Locais de estoque', onSelect: () => setDialog({ kind: 'locations' }) },
  ];
}

/**
 * The first figure covers the whole catalog and the second only the current selection, so they
 * differ as soon as a filter hides stock with value. A single item without a cost turns the first
 * one to a warning, since the total is then incomplete.
 */
function StockFigures({ screen: { metrics, listedMetrics, listed } }: { screen: CatalogScreenState }) {
  // Adds up gaps and not products: 3 without EAN, 2 without image and 1 without lot make 6, even
  // if one product has several of them.
  const unfinished = metrics.missingEan + metrics.withoutImage + metrics.missingLot;
  return (
    <FigureRow
      figures={[
        {
          id: 'value',
          label: 'Valor total em estoque',
          value: formatCurrencyBRL(metrics.stockValue),
          description:
            metrics.unpriced > 0
              ? `${metrics.unpriced} item(ns) com custo pendente`
              : `${metrics.all} produto(s) auditados`,
          tone: metrics.unpriced > 0 ? 'warning' : 'success',
        },
        {
          id: 'listed',
          label: 'Valor filtrado',
          value: formatCurrencyBRL(listedMetrics.stockValue),
          description: `${listed.length} produto(s) no recorte atual`,
          tone: 'info',
        },
        {
          id: 'alerts',
          label: 'Alertas de estoque',
          value: metrics.critical,
          description: `${metrics.negative} negativos · ${metrics.expired} vencidos · ${metrics.zero} zerados`,
          tone: metrics.critical > 0 ? 'danger' : 'success',
        },
        {
          id: 'unfinished',
          label: 'Pendências cadastrais',
          value: unfinished,
          description: `${metrics.missingEan} sem EAN · ${metrics.withoutImage} sem imagem · ${metrics.missingLot} sem lote`,
          tone: unfinished > 0 ? 'warning' : 'success',
        },
      ]}
    />
  );
}
