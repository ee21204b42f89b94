import { assessProductStockHealth } from '@/catalog/model/batches.ts';
import { STOCK_HEALTH_LABELS } from '@/catalog/model/stock-vocabulary.ts';
import type { Product } from '@/catalog/model/types.ts';
import { Badge, InlineEmptyState, QuantityBar } from '@/ui/index.ts';
import { stockHealthTone } from './stock-tones.ts';

/** How much can be used, and which lot goes next. */
export function StockHealthPanel({ product }: { product: Product }) {
  const health = assessProductStockHealth(product);
  const { productStatus, usableStock, physicalStock, financialValueAtRisk, batches } = health;
  return (
    <section className="stock-health">
      <header className="erp-section__head">
        <h2>Saúde do estoque</h2>
        <Badge tone={stockHealthTone(productStatus)}>{STOCK_HEALTH_LABELS[productStatus]}</Badge>
      </header>
      <p className="stock-health__usable">
        <b>{usableStock.toFixed(2)}</b> utilizável / <b>{physicalStock.toFixed(2)}</b> físico{' '}
        {product.stockUnit}
      </p>
      <QuantityBar share={physicalStock > 0 ? usableStock / physicalStock : 0} tone="success" />
      <p className="stock-health__advice">
        <span>{health.action}</span>
        {financialValueAtRisk > 0 && (
          <b>Valor em risco: R$ {financialValueAtRisk.toFixed(2).replace('.', ',')}</b>
        )}
      </p>
      {batches.length === 0 ? (
        <InlineEmptyState>Nenhum lote controlado.</InlineEmptyState>
      ) : (
        <table className="stock-lots">
          <thead>
            <tr>
              <th scope="col">Lote</th>
              <th scope="col">Validade</th>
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
            {batches.map((lot, place) => (
              // One lot may lie in two places, and all lots without a number look alike.
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows hold nothing of their own
              <tr key={place}>
                <th scope="row">{lot.batchNumber || 'Sem lote'}</th>
                <td>{lot.expiresAt || '—'}</td>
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
      )}
    </section>
  );
}
