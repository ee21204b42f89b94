/*
 * Shows the running totals of detected and settled sync conflicts as a read-only card.
 */
import { formatDateTimeBR } from '@/lib/formats.ts';
import type { SyncConflictTelemetry } from '@/sync/model/conflict.ts';
import { Badge, SurfaceCard } from '@/ui/index.ts';

interface ConflictHistoryProps {
  telemetry: SyncConflictTelemetry;
  /**
   * Passed beside the telemetry because it tells how many conflicts wait now, while the
   * telemetry's counts add up over time.
   */
  heldCount: number;
}

export function ConflictHistory({ telemetry, heldCount }: ConflictHistoryProps) {
  const { detected, resolvedKeepLocal, resolvedAcceptRemote, resolvedDismissed, lastDetectedAt } = telemetry;
  // With nothing ever detected the whole card is left out, whatever `heldCount` says.
  if (detected === 0) return null;
  return (
    <SurfaceCard title="Histórico de conflitos de sync" eyebrow={<Badge>{detected}</Badge>}>
      <ul className="erp-sync-facts">
        <li>Detectados (total): {detected}</li>
        <li>Pendentes agora: {heldCount}</li>
        <li>Minha versão por cima: {resolvedKeepLocal}</li>
        <li>Versão do servidor: {resolvedAcceptRemote}</li>
        <li>Descartados: {resolvedDismissed}</li>
        {lastDetectedAt && <li>Último conflito: {formatDateTimeBR(lastDetectedAt)}</li>}
      </ul>
    </SurfaceCard>
  );
}
