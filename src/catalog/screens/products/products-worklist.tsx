import { useOnlineStatus } from '@/app/app-state.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { CATALOG_QUICK_FILTERS, type CatalogQuickFilter } from '@/catalog/model/assessed-product.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import {
  Badge,
  Button,
  Field,
  FigureRow,
  type MenuItem,
  SearchInput,
  Segments,
  Select,
  WorklistTools,
} from '@/ui/index.ts';
import { ProductsTable } from './products-table.tsx';
import type { CatalogScreenState } from './use-catalog-state.ts';

const QUICK_FILTERS = Object.entries(CATALOG_QUICK_FILTERS).map(([value, label]) => ({
  value: value as CatalogQuickFilter,
  label,
}));

const STATUS_FILTERS = [
  { value: 'ATIVO', label: 'Ativos' },
  { value: 'INATIVO', label: 'Inativos' },
  { value: 'all', label: 'Todos os status' },
] as const;

export function ProductsWorklist({ screen }: { screen: CatalogScreenState }) {
  const { metrics, listed } = screen;
  return (
    <WorklistPage
      title="Produtos"
      state={<ConnectionBadge />}
      further={listCatalogActions(screen)}
      createLabel="Novo produto"
      onCreate={screen.open.create}
      tools={
        <>
          <WorklistTools>
            <StockFigures screen={screen} />
            <search aria-label="Busca de produtos">
              <Field label="Busca rápida" htmlFor="catalog-filter-search">
                <SearchInput
                  id="catalog-filter-search"
                  value={screen.wanted.search}
                  onChange={(search) => screen.filter({ search })}
                  placeholder="Buscar nome, princípio, EAN/GTIN, lote, fornecedor ou categoria"
                />
              </Field>
            </search>
          </WorklistTools>
          <ProductFilters screen={screen} />
        </>
      }
      listed={
        <>
          <span className="product-summary">
            <b>Resumo</b> {listed.length} de {metrics.all} · {metrics.active} ativos · {metrics.pending} sync
          </span>
          <span className="product-summary">
            <b>Estoque</b> {metrics.negative} negativos · {metrics.low} baixo · {metrics.nearExpiry} vencem
            breve
          </span>
          {pluralize(listed.length, 'produto listado', 'produtos listados')}
        </>
      }
    >
      <ProductsTable screen={screen} />
    </WorklistPage>
  );
}

export function ConnectionBadge() {
  const isOnline = useOnlineStatus();
  return <Badge tone={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>;
}

export function listCatalogActions({ canCorrectHistory, setDialog }: CatalogScreenState): MenuItem[] {
  return [
    ...(canCorrectHistory
      ? [{ label: 'Corrigir histórico', onSelect: () => setDialog({ kind: 'correction' }) }]
      : []),
    { label: 'Locais de estoque', onSelect: () => setDialog({ kind: 'locations' }) },
  ];
}

function StockFigures({ screen: { metrics, listedMetrics, listed } }: { screen: CatalogScreenState }) {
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

function ProductFilters({ screen: { wanted, filter, clearFilters } }: { screen: CatalogScreenState }) {
  return (
    <div className="product-filters">
      <Segments
        label="Filtros rápidos do catálogo de produtos"
        options={QUICK_FILTERS}
        value={wanted.quickFilter}
        onChange={(quickFilter) => filter({ quickFilter })}
      />
      <Select
        id="catalog-filter-status"
        aria-label="Status"
        options={STATUS_FILTERS}
        value={wanted.status}
        onChange={({ target }) => {
          const status = STATUS_FILTERS.find(({ value }) => value === target.value);
          if (status) filter({ status: status.value });
        }}
      />
      <Button tone="ghost" onClick={clearFilters}>
        Limpar filtros
      </Button>
    </div>
  );
}
