/*
 * Shows a product's stock movements in a modal, with totals and the balance per place above the
 * table. readMovements fetches movements and locations together through a live query, and the
 * locations are then used to turn the ids in each movement into names. The balances come
 * separately from useStockPlaces, so they do not depend on the ledger having been read. The
 * describe functions build the texts shared by the table's columns and its row summaries.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { DEFAULT_STOCK_LOCATION_ID } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { nameStockPlace } from '@/catalog/model/stock-places.ts';
import type { InventoryMovement, StockLocation } from '@/catalog/model/stock-types.ts';
import { inventoryMovementsRepository, stockLocationsRepository } from '@/container/index.ts';
import { formatDateTimeBR, formatTwoDecimals } from '@/lib/formats.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { Badge, type Column, DataTable, EmptyState, Modal, StatusMark } from '@/ui/index.ts';
import { MOVEMENT_SOURCE_LABELS, MOVEMENT_TYPES } from './movement-labels.ts';
import { stockUnitOf } from './products-table.tsx';
import { useStockPlaces } from './use-stock-places.ts';

/** Everything that ever moved the product's stock, latest first. */
export function StockLedgerDialog({ product, onClose }: { product: Product; onClose: () => void }) {
  // useCallback keeps the reader the same function until product.id changes, so a render alone
  // does not hand the live query a new one.
  const readLedger = useCallback(() => readMovements(product.id), [product.id]);
  const { result, hasFailed, reload } = useLiveQuery(readLedger);
  // Empty places are left out, except the default one, which stays even at 0. With default 0,
  // truck 5 and bag 0, the badges show truck, then default. The sort works on the array made by
  // filter, so the hook's own array keeps its order.
  const places = useStockPlaces(product)
    .filter(({ id, quantity }) => quantity > 0 || id === DEFAULT_STOCK_LOCATION_ID)
    .sort((a, b) => b.quantity - a.quantity);
  // Before the first result the list is empty, so the counts below read 0 while loading.
  const movements = result?.movements ?? [];
  const count = (type: InventoryMovement['movementType']) =>
    movements.filter(({ movementType }) => movementType === type).length;
  // The loading text needs both no result and no failure. After a failure the `empty` slot offers
  // a retry, so a failed reading is not presented as a product without movements.
  return (
    <Modal
      open
      size="xl"
      title={`Movimentações de estoque — ${product.name}`}
      description="Extrato imutável do razão de estoque (inventário perpétuo). Mais recentes primeiro."
      onClose={onClose}
    >
      <div className="ledger-summary">
        <p>
          Estoque atual:{' '}
          <b>
            {formatQuantityPtBr(product.stockQuantity)} {stockUnitOf(product)}
          </b>{' '}
          · {movements.length} lançamento(s) — {count('IN')} entrada(s), {count('OUT')} saída(s),{' '}
          {count('ADJUSTMENT')} ajuste(s)
        </p>
        <p>
          Saldo por local:
          {places.map(({ id, name, quantity }) => (
            <Badge key={id} size="sm" tone="neutral">
              {`${name}: ${formatQuantityPtBr(quantity)} ${product.stockUnit || 'un'}`}
            </Badge>
          ))}
        </p>
      </div>
      <DataTable
        label="Movimentações de estoque"
        rows={movements}
        rowKey={({ id }) => id}
        columns={columnsFor(result?.locations ?? [])}
        summary={(movement) => ({
          title: <TypeAndQuantity movement={movement} />,
          detail: (
            <>
              {formatDateTimeBR(movement.occurredAt)} · {describeOrigin(movement, result?.locations ?? [])}
              {movement.note && <span className="ledger-note">{movement.note}</span>}
            </>
          ),
        })}
        loading={
          !result &&
          !hasFailed && {
            title: 'Carregando movimentações...',
            description: 'O razão de estoque deste produto está sendo lido.',
          }
        }
        empty={
          hasFailed ? (
            <ReadingFailure records="as movimentações do produto" onRetry={reload} />
          ) : (
            <EmptyState
              title="Nenhuma movimentação registrada"
              description="Entradas, saídas e ajustes deste produto aparecerão aqui conforme forem lançados."
            />
          )
        }
      />
    </Modal>
  );
}

/**
 * Rejects if either reading fails, since Promise.all does, so a ledger never appears with
 * movements but without the locations that name its places.
 */
async function readMovements(productId: string) {
  const [movements, locations] = await Promise.all([
    inventoryMovementsRepository.listByProductId(productId),
    stockLocationsRepository.list(),
  ]);
  // Deleted movements are dropped here, which keeps them out of the table and the counts alike.
  // Swapping the arguments of the comparison puts the latest first: "2024-03-02" comes before
  // "2024-03-01". A movement without occurredAt is placed by its createdAt.
  return {
    locations,
    movements: movements
      .filter(({ deletedAt }) => !deletedAt)
      .sort((a, b) => compareCodeUnits(b.occurredAt || b.createdAt, a.occurredAt || a.createdAt)),
  };
}

/**
 * Takes the locations as an argument because the origin column needs them to name places; the note
 * goes along as that column's detail.
 */
function columnsFor(locations: readonly StockLocation[]): Column<InventoryMovement>[] {
  return [
    {
      id: 'type',
      title: 'Movimento',
      width: 7,
      cell: ({ movementType }) => (
        <StatusMark tone={MOVEMENT_TYPES[movementType].tone}>{MOVEMENT_TYPES[movementType].label}</StatusMark>
      ),
    },
    { id: 'quantity', title: 'Quantidade', kind: 'number', width: 6, cell: describeQuantity },
    {
      id: 'time',
      title: 'Data',
      kind: 'date',
      width: 9,
      cell: ({ occurredAt }) => formatDateTimeBR(occurredAt),
    },
    {
      id: 'origin',
      title: 'Origem',
      width: 26,
      cell: (movement) => describeOrigin(movement, locations),
      detail: ({ note }) => note,
    },
  ];
}

/**
 * Joins type and quantity in one mark for the row summary, using the same label table and quantity
 * text as the separate columns.
 */
function TypeAndQuantity({ movement }: { movement: InventoryMovement }) {
  const { label, tone } = MOVEMENT_TYPES[movement.movementType];
  return (
    <StatusMark tone={tone}>
      {label} {describeQuantity(movement)}
    </StatusMark>
  );
}

/**
 * Whole numbers stay bare, so 3 gives "3 un"; 2.5 goes through formatTwoDecimals first.
 */
function describeQuantity({ quantity }: InventoryMovement): string {
  return `${Number.isInteger(quantity) ? quantity : formatTwoDecimals(quantity)} un`;
}

/**
 * Builds one line from source, lot and place. With a place of departure the last part reads "A →
 * B"; without one it reads "Local: B". That part depends on locationId, so a movement lacking it
 * shows no place.
 */
function describeOrigin(movement: InventoryMovement, locations: readonly StockLocation[]): string {
  const { sourceType, batchNumber, locationId, fromLocationId } = movement;
  const nameOf = (id: string) => nameStockPlace(id, locations);
  const route = fromLocationId ? `${nameOf(fromLocationId)} → ` : 'Local: ';
  // Parts that are missing or empty are filtered out before joining, so no separator is left
  // dangling. A movement without lot and place shows its source alone.
  return [
    `Origem: ${MOVEMENT_SOURCE_LABELS[sourceType]}`,
    batchNumber && `Lote: ${batchNumber}`,
    locationId && `${route}${nameOf(locationId)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
