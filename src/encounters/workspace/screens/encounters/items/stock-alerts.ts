import { showToast } from '@/ui/index.ts';

const ALERT_MS = 8000;

/** What went out of the stock without being there: it hinders nobody, but has to be read. */
export function tellStockAlerts(alerts: readonly string[]): void {
  if (alerts.length > 0) showToast(alerts.join(' · '), 'warning', ALERT_MS);
}
