/*
 * Chooses the label and tone of stock badges, with the product's status reusing the tones given to
 * single lots.
 */
import type { AssessedProduct } from '@/catalog/model/assessed-product.ts';
import { STOCK_HEALTH_LABELS, type StockHealthStatus } from '@/catalog/model/stock-vocabulary.ts';
import type { StatusTone } from '@/ui/index.ts';

export function stockHealthTone(status: StockHealthStatus): StatusTone {
  if (['expired', 'missing_expiry', 'blocked'].includes(status)) return 'danger';
  if (['critical', 'near_expiry'].includes(status)) return 'warning';
  // A status not named in this function comes out as success.
  return status === 'attention_low_turnover' ? 'info' : 'success';
}

export function describeStockStatus({ found, health }: Pick<AssessedProduct, 'found' | 'health'>): {
  label: string;
  tone: StatusTone;
} {
  // Negative and zero stock are checked first and hide whatever the health status says.
  if (found.negative) return { label: 'Divergência negativa', tone: 'danger' };
  if (found.zero) return { label: 'Zerado', tone: 'warning' };
  const { productStatus } = health;
  return { label: STOCK_HEALTH_LABELS[productStatus], tone: stockHealthTone(productStatus) };
}
