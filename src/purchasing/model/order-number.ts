/** "PC-2026-0310130000": the clinic's year, then month, day and time of the moment, which every device tells alike. */
export function buildPurchaseOrderNumber(now: string): string {
  return `PC-${new Date(now).getFullYear()}-${now.replace(/\D/g, '').slice(4, 14)}`;
}
