/**
 * Turns byte figures into short texts and whole percentages for the backup screen: 300 of 1200
 * bytes become 25.
 */
const UNITS = ['B', 'KB', 'MB', 'GB'];

/** "1.5 KB" */
export function formatBytes(bytes: number): string {
  if (bytes <= 0) return '0 B';
  // Capped at the last unit, so 2048 GB stays "2048.0 GB".
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1);
  return `${(bytes / 1024 ** unit).toFixed(unit === 0 ? 0 : 1)} ${UNITS[unit]}`;
}

export function percentOf(usage: number, quota: number): number {
  return quota > 0 ? Math.round((usage / quota) * 100) : 0;
}
