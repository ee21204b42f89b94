/*
 * Lists the purchase orders that `screen` has picked out and offers, for each, its next step and a
 * way to open it. Rows, loading and failure flags come from `screen`, and presses go back to it,
 * so no state is kept here. A failed reading takes the place of the empty text, so that orders
 * which couldn't be read aren't taken for orders that don't exist.
 */
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { formatCurrencyBRL, formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from '@/purchasing/model/order-status.ts';
import { Badge, Button, type Column, DataTable, EmptyState, Section } from '@/ui/index.ts';
import { nextStepOf, ORDER_STEPS, PURCHASE_ORDER_STATUS_TONES } from './order-steps.ts';
import type { PurchasingScreen } from './use-purchasing.ts';

/**
 * The cells depend on nothing but their row, so the columns are built once, outside the component,
 * and stay the same objects between renders.
 */
const COLUMNS: readonly Column<PurchaseOrder>[] = [
  {
    id: 'number',
    title: 'Pedido',
    width: 15,
    cell: ({ number }) => number,
    // `||` rather than `??`, so that an empty note falls back to the general text too.
    detail: ({ notes }) => notes || 'Pedido de compra',
  },
  {
    id: 'supplier',
    title: 'Fornecedor',
    // The row summary handles an absent supplier differently: there the order number moves up to
    // be the title.
    cell: ({ supplierName }) => supplierName,
    missing: MISSING_VALUE,
  },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    width: 9,
    cell: (order) => <OrderStatusBadge {...order} />,
  },
  { id: 'items', title: 'Itens', kind: 'number', width: 4, spare: true, cell: ({ items }) => items.length },
  {
    id: 'total',
    title: 'Total',
    kind: 'money',
    cell: ({ totalAmount }) => formatCurrencyBRL(totalAmount),
  },
  {
    id: 'delivery',
    title: 'Entrega',
    kind: 'date',
    spare: true,
    cell: ({ expectedDeliveryDate }) => formatDateBR(expectedDeliveryDate),
  },
];

export function PurchaseOrderQueue({ screen }: { screen: PurchasingScreen }) {
  return (
    <Section
      title="Fila de pedidos"
      description="Pedidos criados pelo módulo Compras com ações claras e fluxo XML/NF-e preservado."
    >
      <DataTable
        label="Pedidos de compra"
        rows={screen.listedOrders}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        summary={(order) => ({
          title: order.supplierName || order.number,
          detail: `${order.number} · ${formatCurrencyBRL(order.totalAmount)}`,
          status: <OrderStatusBadge {...order} />,
        })}
        actions={(order) => <OrderActions order={order} screen={screen} />}
        actionsWidth={12}
        onOpen={screen.openOrder}
        loading={
          screen.isReadingOrders && {
            title: 'Carregando pedidos',
            description: 'Os pedidos locais de compra estão sendo preparados.',
          }
        }
        empty={
          screen.hasReadingFailed ? (
            <ReadingFailure records="os pedidos de compra" onRetry={screen.reload} />
          ) : (
            <EmptyState
              title="Nenhum pedido em aberto"
              description="Gere um pedido a partir das recomendações ou ajuste os filtros."
            />
          )
        }
      />
    </Section>
  );
}

function OrderActions({ order, screen }: { order: PurchaseOrder; screen: PurchasingScreen }) {
  // Undefined for orders that are sent, partially received, divergent, cancelled or closed, which
  // leaves just "Abrir". A draft gives 'approve' and the button reads "Aprovar"; once approved,
  // the same place reads "Enviar". Work in progress disables the step, but not opening the order.
  const step = nextStepOf(order);
  return (
    <>
      {step && (
        <Button size="sm" disabled={screen.isWorking} onClick={() => screen.takeStep(step, order)}>
          {ORDER_STEPS[step].label}
        </Button>
      )}
      <Button size="sm" aria-label={`Abrir pedido ${order.number}`} onClick={() => screen.openOrder(order)}>
        Abrir
      </Button>
    </>
  );
}

/**
 * Used by both the status column and the row summary, so an order has the same colour and wording
 * in either. The callers spread a whole order into it, but it reads nothing except the status.
 */
function OrderStatusBadge({ status }: Pick<PurchaseOrder, 'status'>) {
  return (
    <Badge size="sm" tone={PURCHASE_ORDER_STATUS_TONES[status]}>
      {PURCHASE_ORDER_STATUS_LABELS[status]}
    </Badge>
  );
}
