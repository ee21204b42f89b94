/*
 * Lists the products recommended for reordering and lets the user tick them and generate a
 * purchase order from the ticks. The selection is held as product ids in `screen.selectedIds`: the
 * table reads and toggles it, and `SelectionActions` counts it, clears it or turns it into an
 * order. The figures are shown as the recommendation gives them, and calculating, filtering and
 * saving are left to `screen`.
 */
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { orderUnitOf } from '@/purchasing/model/purchase-suggestion.ts';
import type { ReplenishmentRecommendation } from '@/purchasing/model/replenishment.ts';
import { Badge, Button, type Column, DataTable, EmptyState, FootBar, Section } from '@/ui/index.ts';
import type { PurchasingScreen } from './use-purchasing.ts';

/**
 * Serves the supplier column and the row summary alike. The summary falls back with `||`, so an
 * empty name counts as no supplier there as well.
 */
const NO_SUPPLIER = 'Fornecedor não definido';

const COLUMNS: readonly Column<ReplenishmentRecommendation>[] = [
  {
    id: 'product',
    title: 'Produto',
    width: 18,
    cell: ({ productName }) => productName,
    detail: ({ reason }) => reason,
  },
  {
    id: 'supplier',
    title: 'Fornecedor',
    spare: true,
    cell: ({ supplierName }) => supplierName,
    missing: NO_SUPPLIER,
  },
  {
    id: 'stock',
    title: 'Estoque',
    width: 8,
    cell: ({ availableStock }) => `${formatQuantityPtBr(availableStock)} disponível`,
    // Stock on hand and stock on order are shown apart and not added up: 5 in stock with 20
    // ordered reads "5 disponível" and "20 em pedido".
    detail: ({ openPurchaseQuantity }) => `${formatQuantityPtBr(openPurchaseQuantity)} em pedido`,
  },
  {
    id: 'demand',
    title: 'Consumo',
    width: 9,
    spare: true,
    cell: ({ averageDailyDemand }) => `${formatQuantityPtBr(averageDailyDemand)}/dia`,
    detail: ({ leadTimeDays }) => `prazo de entrega ${leadTimeDays}d`,
  },
  {
    id: 'suggestion',
    title: 'Sugestão',
    kind: 'number',
    width: 6.5,
    cell: (row) => <b>{describeOrder(row)}</b>,
  },
  {
    id: 'risk',
    title: 'Risco',
    kind: 'status',
    width: 11.5,
    cell: (row) => <SeverityBadge {...row} />,
    detail: ({ expectedStockoutAt }) => `Ruptura: ${formatDateBR(expectedStockoutAt)}`,
  },
];

/**
 * The empty text depends on `recommendations`, not on the listed rows. With 12 recommendations and
 * none listed, the user is told to adjust the search or filter; with 0, that nothing is pending.
 * Failure is tested before both, because an empty list after a failed calculation says nothing
 * about the stock.
 */
export function ReplenishmentWorklist({ screen }: { screen: PurchasingScreen }) {
  const { selectedIds } = screen;
  // Decides where the selection actions stand, so they are never rendered twice. In the header
  // they are present even with nothing ticked, though disabled; the phone's foot bar appears with
  // the first tick and goes with the last.
  const isPhone = useIsPhone();
  return (
    <Section
      className="replenishment"
      title="Fila operacional"
      description="Worklist com leitura rápida, seleção por fornecedor e geração auditável de pedido de compra."
      actions={!isPhone && <SelectionActions screen={screen} />}
    >
      <DataTable
        label="Recomendações de reposição"
        rows={screen.listedRecommendations}
        rowKey={({ productId }) => productId}
        columns={COLUMNS}
        ticks={{
          // A tick belongs to the product id, the same value as the row key, and not to a position
          // in the table. Rows that move or are filtered can't pass their tick on to another
          // product.
          isTicked: ({ productId }) => selectedIds.includes(productId),
          onTick: screen.toggle,
          label: ({ productName }) => `Selecionar ${productName}`,
        }}
        summary={(row) => ({
          title: row.productName,
          detail: (
            <>
              Comprar {describeOrder(row)} · {formatQuantityPtBr(row.availableStock)} disponível
              <br />
              {/* An order goes to one supplier. */}
              {row.supplierName || NO_SUPPLIER}
            </>
          ),
          status: <SeverityBadge {...row} />,
        })}
        loading={
          screen.isCalculating && {
            title: 'Calculando recomendações',
            description: 'Histórico de consumo, saldo e pedidos em aberto estão sendo avaliados localmente.',
          }
        }
        empty={
          screen.hasCalculationFailed ? (
            <ReadingFailure records="as recomendações de compra" onRetry={screen.reload} />
          ) : screen.recommendations.length > 0 ? (
            <EmptyState
              title="Nenhuma recomendação encontrada"
              description="Ajuste a busca ou o filtro: há produtos abaixo do ponto de reposição."
            />
          ) : (
            <EmptyState
              title="Nenhuma recomendação pendente"
              description="Não há produto abaixo do ponto de reposição com os parâmetros atuais."
            />
          )
        }
      />
      <p className="erp-desc">Base de cálculo: consumo histórico · saldo local · pedidos em aberto</p>
      {isPhone && selectedIds.length > 0 && (
        <FootBar>
          <SelectionActions screen={screen} />
        </FootBar>
      )}
    </Section>
  );
}

function SelectionActions({ screen }: { screen: PurchasingScreen }) {
  const { selectedIds, isWorking } = screen;
  // Both buttons need a selection. While work is in progress "Limpar" is disabled too, so the
  // ticks can't be cleared by hand under an order that is being generated, and "Gerar pedido"
  // shows the loading state.
  const isNothingSelected = selectedIds.length === 0;
  return (
    <>
      <span>{selectedIds.length} selecionado(s)</span>
      <Button
        size="sm"
        tone="ghost"
        disabled={isNothingSelected || isWorking}
        onClick={screen.clearSelection}
      >
        Limpar
      </Button>
      <Button
        size="sm"
        tone="primary"
        disabled={isNothingSelected}
        loading={isWorking}
        onClick={screen.createOrder}
      >
        Gerar pedido
      </Button>
    </>
  );
}

/** With its unit: "36" could be boxes or pieces. */
function describeOrder({ suggestedQuantity, product }: ReplenishmentRecommendation): string {
  // The quantity is not converted here, so `suggestedQuantity` must already be counted in the unit
  // that `orderUnitOf` gives. A quantity of 36 with the unit "CX" reads "36 cx".
  return `${formatQuantityPtBr(suggestedQuantity)} ${orderUnitOf(product).toLowerCase()}`;
}

/**
 * Tests for 'critical' alone, and whatever else comes in is shown as "Atenção". A further severity
 * would need a branch of its own to be told apart.
 */
function SeverityBadge({ severity }: Pick<ReplenishmentRecommendation, 'severity'>) {
  return severity === 'critical' ? (
    <Badge size="sm" tone="danger">
      Crítico
    </Badge>
  ) : (
    <Badge size="sm" tone="warning">
      Atenção
    </Badge>
  );
}
