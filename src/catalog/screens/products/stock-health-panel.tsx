/*
 * Renders one product's stock condition: a status badge, usable against physical quantity, advice
 * with the value at risk, and the lots. One assessProduct call per render feeds all of it, and the
 * badge is derived from the same assessment, so the badge and the figures describe the same
 * moment. The panel keeps no state; it splits the lots by physical quantity and hands each group
 * to LotsTable.
 */
import { assessProduct } from '@/catalog/model/assessed-product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { BatchStockHealth } from '@/catalog/model/stock-health.ts';
import { formatTwoDecimals, pluralize } from '@/lib/formats.ts';
import { Badge, InlineEmptyState, QuantityBar } from '@/ui/index.ts';
import { describeStockStatus, stockHealthTone } from './stock-tones.ts';

/** How much can be used, and which lot goes next. */
export function StockHealthPanel({ product }: { product: Product }) {
  const assessed = assessProduct(product);
  const { usableStock, physicalStock, financialValueAtRisk, batches, action } = assessed.health;
  // Takes the whole assessment, not just its health part, because negative and zero stock are read
  // from `found`.
  const status = describeStockStatus(assessed);
  // The split goes by physical quantity, so a lot with 3 physical and 0 usable stays in the open
  // table.
  const held = batches.filter((lot) => lot.quantityPhysical > 0);
  // After years most lots are used up; the ones in use must not stand among them.
  const empty = batches.filter((lot) => lot.quantityPhysical === 0);
  // The share is guarded against division by zero: 8 usable of 10 physical gives 0.8, while 0
  // physical gives 0 instead of NaN. The "no lots" text needs an empty batch list; a product whose
  // lots are all used up shows the folded table instead.
  return (
    <section>
      <header className="product-panel__head">
        <h2>Saúde do estoque</h2>
        <Badge tone={status.tone}>{status.label}</Badge>
      </header>
      <p className="stock-health__usable">
        <strong>{usableStock.toFixed(2)}</strong> utilizável / <b>{physicalStock.toFixed(2)}</b> físico{' '}
        {product.stockUnit}
      </p>
      <QuantityBar share={physicalStock > 0 ? usableStock / physicalStock : 0} tone="success" />
      <p className="stock-health__advice">
        {/* No lot is unhealthy where nothing is left: "Disponível para uso" would be said of an empty shelf. */}
        {physicalStock > 0 && <span>{action}</span>}
        {financialValueAtRisk > 0 && (
          <b className="stock-health__risk">Valor em risco: R$ {formatTwoDecimals(financialValueAtRisk)}</b>
        )}
      </p>
      {batches.length === 0 && <InlineEmptyState>Nenhum lote controlado.</InlineEmptyState>}
      {held.length > 0 && <LotsTable label="Lotes com saldo" lots={held} />}
      {empty.length > 0 && (
        <details className="stock-lots__empty">
          <summary>{pluralize(empty.length, 'lote sem saldo', 'lotes sem saldo')}</summary>
          <LotsTable label="Lotes sem saldo" lots={empty} />
        </details>
      )}
    </section>
  );
}

/**
 * Missing lot numbers and dates use `||`, so an empty string gets its placeholder too. Days use
 * `??`, because 0 days left is a real value and must show as 0, not as a dash.
 */
function LotsTable({ label, lots }: { label: string; lots: readonly BatchStockHealth[] }) {
  // Both tables have the same columns, so the label is what tells them apart for a screen reader.
  return (
    <table className="stock-lots" aria-label={label}>
      <thead>
        <tr>
          <th scope="col" className="stock-lots__name">
            Lote
          </th>
          <th scope="col" className="stock-lots__date">
            Validade
          </th>
          <th scope="col">Dias</th>
          <th scope="col">Disponível</th>
          <th scope="col">Utilizável</th>
          <th scope="col" className="sr">
            Status
          </th>
          <th scope="col" className="sr">
            Ação
          </th>
        </tr>
      </thead>
      <tbody>
        {lots.map((lot, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: one lot may lie in two places, and rows hold nothing of their own
          <tr key={place}>
            <th scope="row" className="stock-lots__name">
              {lot.batchNumber || 'Sem lote'}
            </th>
            <td className="stock-lots__date">{lot.expiresAt || '—'}</td>
            <td>{lot.daysUntilExpiry ?? '—'}</td>
            <td>{lot.quantityAvailable.toFixed(2)}</td>
            <td>
              <b>{lot.quantityUsable.toFixed(2)}</b>
            </td>
            <td className="stock-lots__status">
              <Badge size="sm" tone={stockHealthTone(lot.status)}>
                {lot.label}
              </Badge>
            </td>
            <td className="stock-lots__action">{lot.action}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
