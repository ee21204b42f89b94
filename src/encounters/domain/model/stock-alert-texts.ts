import { formatNumberInput } from '@/lib/money-input.ts';
import type { EncounterStockAlert } from './stock-reconciliation.ts';

/* The places that show these texts word them differently, and what is stored quotes them. */

/** Beside a line as it is entered. */
export function describeItemDeficit({ productName, deficit }: EncounterStockAlert): string {
  return `${productName}: déficit de ${formatNumberInput(deficit)}`;
}

/** After a visit was billed for the first time. */
export function describeBilledDeficit(alert: EncounterStockAlert): string {
  return `${describeShortage(alert)} (déficit ${alert.deficit}).`;
}

/** After a visit was billed again, or moved on. */
export function describeStatusDeficit(alert: EncounterStockAlert): string {
  return `${describeShortage(alert)}.`;
}

/** After a visit was sent to its batch; kept with the visit. */
export function describeBatchDeficit(alert: EncounterStockAlert): string {
  const { productName, availableQuantity, requestedQuantity } = alert;
  return `Estoque insuficiente para "${productName}": disponível ${availableQuantity}, necessário ${requestedQuantity}.`;
}

function describeShortage({
  productName,
  requestedQuantity,
  availableQuantity,
}: EncounterStockAlert): string {
  return `Estoque insuficiente para "${productName}": necessário ${requestedQuantity}, disponível ${availableQuantity}`;
}
