/*
 * Draws the catalog as a table, with a shorter summary for each row and its own contents for
 * loading, failure and an empty result. Rows arrive already assessed, so the stock figures, next
 * lot and stock value are only formatted here. Opening a row calls `open.view`, while the stock
 * buttons set a dialog with the product id. Both layouts take their status from
 * `describeStockStatus` and their lot line from `describeNextLot`, which keeps them in agreement.
 */
import { ArrowLeftRight, History, PackageMinus, Plus } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import type { AssessedProduct } from '@/catalog/model/assessed-product.ts';
import { getPrimaryProductAsset } from '@/catalog/model/product-assets.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { PRODUCT_STATUS_LABELS } from '@/catalog/model/product-vocabulary.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { ProductPicture } from '@/catalog/widgets/product-picture.tsx';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { Badge, Button, type Column, DataTable, EmptyState, IconButton } from '@/ui/index.ts';
import { describeStockStatus } from './stock-tones.ts';
import type { CatalogScreenState } from './use-catalog-state.ts';

/**
 * Kept outside the component, so the array stays the same between renders; the cells therefore get
 * everything from the row and nothing from the screen. Columns marked `spare` hold secondary
 * details such as code, costs and control type.
 */
const COLUMNS: readonly Column<AssessedProduct>[] = [
  { id: 'name', title: 'Produto', width: 16, cell: ({ product }) => <ProductName product={product} /> },
  { id: 'ean', title: 'EAN', kind: 'code', width: 8, cell: ({ product }) => product.ean.trim(), spare: true },
  { id: 'stock', title: 'Estoque', width: 17.5, cell: (row) => <StockOf row={row} /> },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    width: 5,
    cell: ({ product: { status } }) => (
      <Badge size="sm" tone={status === 'ATIVO' ? 'success' : 'neutral'}>
        {PRODUCT_STATUS_LABELS[status]}
      </Badge>
    ),
  },
  {
    id: 'avgCost',
    title: 'CMV',
    kind: 'money',
    width: 6.5,
    cell: ({ product }) => formatCurrencyBRL(product.avgCost),
    spare: true,
  },
  {
    id: 'realCost',
    title: 'Custo real',
    kind: 'money',
    width: 6.5,
    cell: ({ product }) => formatCurrencyBRL(product.realCost),
    spare: true,
  },
  {
    id: 'stockValue',
    title: 'Valor estoque',
    kind: 'money',
    width: 7.5,
    cell: ({ stockValue }) => <b>{formatCurrencyBRL(stockValue.value)}</b>,
    // Yields the note only when a cost is missing, so a stock value that is incomplete is not read
    // as the full worth. Otherwise it is falsy and no text is given.
    detail: ({ stockValue }) => stockValue.missingCost && 'custo pendente',
  },
  {
    id: 'salePrice',
    title: 'Venda',
    kind: 'money',
    width: 6.5,
    cell: ({ product }) => formatCurrencyBRL(product.salePrice),
  },
  {
    id: 'fraction',
    title: 'Controle',
    width: 6.5,
    cell: ({ product }) => (product.allowsFraction ? 'Fracionado' : 'Inteiro'),
    spare: true,
  },
];

/**
 * `listed` is the filtered selection, not the whole catalog. `revealKey` passes on the id of the
 * last opened product, which has to match what `rowKey` returns for the row to be found. The
 * loading text is built only while `screen.loading` is true.
 */
export function ProductsTable({ screen }: { screen: CatalogScreenState }) {
  return (
    <DataTable
      label="Produtos"
      rows={screen.listed}
      rowKey={({ product }) => product.id}
      columns={COLUMNS}
      summary={(row) => summarize(row, screen)}
      actions={({ product }) => <RowActions product={product} screen={screen} />}
      actionsWidth={11}
      onOpen={({ product }) => screen.open.view(product)}
      revealKey={screen.open.lastId}
      anchorScope={screen.open.name}
      loading={
        screen.loading && {
          title: 'Carregando catálogo',
          description: 'Os itens, categorias e saldos do catálogo estão sendo preparados.',
        }
      }
      empty={<NoProducts screen={screen} />}
    />
  );
}

/**
 * The name is trimmed only for the visible text, where a name of nothing but spaces turns into
 * "Sem nome"; the category line is dropped when there is none.
 */
function ProductName({ product }: { product: Product }) {
  return (
    <span className="product-name">
      <ProductPicture size="sm" asset={getPrimaryProductAsset(product)} productName={product.name} />
      <span>
        <b title={product.name}>{product.name.trim() || 'Sem nome'}</b>
        {product.category && <small>{product.category}</small>}
      </span>
    </span>
  );
}

/**
 * Puts usable, available and physical stock side by side because one product can have three
 * different figures. With 4, 6 and 10 in stock units of ml it reads "4 útil / 6 disp / 10 fís ml".
 * The reserved line appears only above zero, and the lot line only when there is a next lot.
 */
function StockOf({ row }: { row: AssessedProduct }) {
  const { health, product } = row;
  const { label, tone } = describeStockStatus(row);
  return (
    <span className="product-stock">
      <span>
        <b>{formatQuantityPtBr(health.usableStock)}</b> útil /{' '}
        <b>{formatQuantityPtBr(health.availableStock)}</b> disp /{' '}
        <b>{formatQuantityPtBr(health.physicalStock)}</b> fís {stockUnitOf(product)}
      </span>
      {health.reservedStock > 0 && <small>Reservado: {formatQuantityPtBr(health.reservedStock)}</small>}
      <Badge size="sm" tone={tone}>
        {label}
      </Badge>
      {describeNextLot(row) && <small>{describeNextLot(row)}</small>}
    </span>
  );
}

/**
 * Looking at movements and opening the record need no right; writing off and transferring need
 * `canAdjustStock`, as in the phone menu of the record page.
 */
function RowActions({ product, screen }: { product: Product; screen: CatalogScreenState }) {
  const { canAdjustStock, setDialog } = screen;
  const { id: productId } = product;
  // The name goes into every label because the same icons repeat on each row, and a screen reader
  // could not tell them apart. The fallback keeps the label a whole sentence for a product without
  // a name.
  const name = product.name.trim() || 'produto sem nome';
  return (
    <>
      <IconButton
        icon={<History className="icon" />}
        label={`Ver movimentações de estoque de ${name}`}
        onClick={() => setDialog({ kind: 'ledger', productId })}
      />
      {canAdjustStock && (
        <>
          <WriteOffAction name={name} onClick={() => setDialog({ kind: 'writeOff', productId })} />
          <IconButton
            icon={<ArrowLeftRight className="icon" />}
            label={`Transferir estoque de ${name} entre locais`}
            onClick={() => setDialog({ kind: 'transfer', productId })}
          />
        </>
      )}
      <Button size="sm" aria-label={`Abrir ficha de ${name}`} onClick={() => screen.open.view(product)}>
        Abrir
      </Button>
    </>
  );
}

/**
 * Shared by the row buttons and the summary so that both show the same icon and wording.
 */
function WriteOffAction({ name, onClick }: { name: string; onClick: () => void }) {
  return (
    <IconButton
      icon={<PackageMinus className="icon" />}
      label={`Dar baixa em estoque de ${name}`}
      onClick={onClick}
    />
  );
}

/**
 * Builds the compact form of a row, with usable stock as its only figure. The next lot takes the
 * place of the category, which shows only when there is no lot. A badge is added only for a tone
 * other than success, so a healthy product carries none. The picture gets no name, since the name
 * stands right beside it, and no zoom. Without the right to adjust stock, `action` is false.
 */
function summarize(row: AssessedProduct, { canAdjustStock, setDialog }: CatalogScreenState) {
  const { product, health } = row;
  const { label, tone } = describeStockStatus(row);
  return {
    title: (
      <span className="product-name">
        <ProductPicture size="sm" asset={getPrimaryProductAsset(product)} productName="" hasZoom={false} />
        <span>
          <b>{product.name.trim() || 'Sem nome'}</b>
          <small>{describeNextLot(row) || product.category}</small>
          {tone !== 'success' && (
            <Badge size="sm" tone={tone}>
              {label}
            </Badge>
          )}
        </span>
      </span>
    ),
    status: (
      <span className="product-usable">
        <b>{formatQuantityPtBr(health.usableStock)}</b> útil {stockUnitOf(product)}
      </span>
    ),
    action: canAdjustStock && (
      <WriteOffAction
        name={product.name}
        onClick={() => setDialog({ kind: 'writeOff', productId: product.id })}
      />
    ),
  };
}

/**
 * A failed load is checked first: the same empty table would otherwise claim that no product was
 * found and invite the user to create one, where a retry is what helps.
 */
function NoProducts({ screen }: { screen: CatalogScreenState }) {
  if (screen.hasFailed) return <ReadingFailure records="os produtos" onRetry={screen.reload} />;
  return (
    <EmptyState
      title="Nenhum produto encontrado"
      description="Cadastre ou ajuste os filtros para visualizar o catálogo."
      actions={
        <Button icon={<Plus className="icon" />} onClick={screen.open.create}>
          Novo produto
        </Button>
      }
    />
  );
}

/**
 * Empty when there is no next lot, and the callers rely on that being falsy to leave out the line
 * or fall back to the category.
 */
function describeNextLot({ health: { nextBatchToUse: lot } }: AssessedProduct): string {
  if (!lot) return '';
  // Number and expiry have separate fallbacks, so a lot "A1" without a date reads "FEFO: A1 · sem
  // validade".
  return `FEFO: ${lot.batchNumber || 'sem lote'} · ${lot.expiresAt ? formatDateBR(lot.expiresAt) : 'sem validade'}`;
}

/**
 * Makes units uniform for display only: " ML " becomes "ml", and a blank unit becomes "un". The
 * stored product is not changed.
 */
export function stockUnitOf({ stockUnit }: Pick<Product, 'stockUnit'>): string {
  return stockUnit.trim().toLowerCase() || 'un';
}
