/*
 * Puts together the purchasing page: header with reload, search and quick filters, one list at a
 * time and the dialog of the open order. `usePurchasing` is called once, and its `screen` object
 * is handed to the figures, the lists and the dialog, so they share one filter, one selection and
 * one set of orders. The filter 'open' swaps the replenishment list for the order queue, and the
 * count in the summary has to follow the same switch to match the list below it.
 */
import { RefreshCw } from 'lucide-react';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { ListSummary, ListTools } from '@/catalog/widgets/list-tools.tsx';
import { PURCHASE_FILTER_LABELS } from '@/purchasing/model/purchasing-lists.ts';
import { Button, FigureRow, IconButton, Page, PageHeader } from '@/ui/index.ts';
import { PurchaseOrderDialog } from './purchase-order-dialog.tsx';
import { PurchaseOrderQueue } from './purchase-order-queue.tsx';
import { ReplenishmentWorklist } from './replenishment-worklist.tsx';
import { type PurchasingScreen, usePurchasing } from './use-purchasing.ts';
import './purchases.css';

/**
 * Shared by the two forms of the reload button, of which one is rendered at a time.
 */
const RELOAD = <RefreshCw className="icon" />;

export function ComprasModuleScreen() {
  const screen = usePurchasing();
  // On a phone the connection badge is left out and reloading shrinks to an icon, with its text
  // passed as `label`.
  const isPhone = useIsPhone();
  // `open` is empty while no order is shown. The dialog is keyed by order id, so going to another
  // order mounts a new one instead of carrying over local state such as `shownVersion` from the
  // last.
  const { filter, search, open } = screen;
  return (
    <Page>
      <PageHeader
        kicker="Compras"
        title="Reposição e pedidos de compra"
        description="Gere recomendações auditáveis de reposição sem alterar o fluxo atual de importação XML/NF-e."
        actions={
          <>
            {!isPhone && <ConnectionBadge />}
            {isPhone ? (
              <IconButton icon={RELOAD} label="Atualizar" onClick={screen.reload} />
            ) : (
              <Button icon={RELOAD} onClick={screen.reload}>
                Atualizar
              </Button>
            )}
          </>
        }
      />
      <ListTools
        figures={<PurchaseFigures screen={screen} />}
        search={{
          id: 'compras-search',
          placeholder: 'Buscar por produto, fornecedor, pedido ou motivo',
          value: search,
          onChange: screen.setSearch,
        }}
        label="Filtros rápidos de compras"
        quickFilters={PURCHASE_FILTER_LABELS}
        quickFilter={filter}
        onQuickFilter={screen.setFilter}
        onClear={screen.clearFilters}
      >
        <ListSummary title="Resumo">
          {filter === 'open' ? screen.listedOrders.length : screen.listedRecommendations.length} no recorte ·{' '}
          {screen.counts.critical} críticos · {screen.counts.openOrders} pedidos abertos
        </ListSummary>
      </ListTools>
      {filter === 'open' ? <PurchaseOrderQueue screen={screen} /> : <ReplenishmentWorklist screen={screen} />}
      {open && <PurchaseOrderDialog key={open.order.id} open={open} screen={screen} />}
    </Page>
  );
}

/**
 * The figures double as filters: the ids 'critical', 'warning' and 'open' go straight to
 * `setFilter`, so they must stay valid filter values. 'selected' is a mere count, and `onSelect`
 * stops it before it gets there.
 */
function PurchaseFigures({ screen }: { screen: PurchasingScreen }) {
  // For critical and warning products zero is the good result: 0 critical gives the tone
  // 'success', 3 gives 'danger'. Having nothing selected is neither good nor bad and stays
  // neutral.
  const { critical, warning, openOrders } = screen.counts;
  const selected = screen.selectedIds.length;
  return (
    <FigureRow
      selected={screen.filter}
      onSelect={(id) => id !== 'selected' && screen.setFilter(id)}
      figures={[
        {
          id: 'critical',
          label: 'Críticos',
          value: critical,
          description: 'produtos abaixo do ponto crítico',
          tone: critical > 0 ? 'danger' : 'success',
        },
        {
          id: 'warning',
          label: 'Atenção',
          value: warning,
          description: 'itens com reposição próxima',
          tone: warning > 0 ? 'warning' : 'success',
        },
        {
          id: 'open',
          label: 'Pedidos abertos',
          value: openOrders,
          description: 'pedidos ainda não fechados',
          tone: 'info',
        },
        {
          id: 'selected',
          label: 'Selecionados',
          value: selected,
          description: 'itens prontos para gerar pedido',
          tone: selected > 0 ? 'warning' : 'neutral',
          isPlain: true,
        },
      ]}
    />
  );
}
