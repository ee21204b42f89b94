import type { SyncConflictTelemetry } from '@/sync/model/conflict.ts';
import { Badge, SurfaceCard } from '@/ui/index.ts';
import { formatDateTimeBR } from './sync-labels.ts';

interface ConflictHistoryProps {
  telemetry: SyncConflictTelemetry;
  heldCount: number;
}

export function ConflictHistory({ telemetry, heldCount }: ConflictHistoryProps) {
  const { detected, lastDetectedAt } = telemetry;
  if (detected === 0) return null;
  const facts: [label: string, value: string | number][] = [
    ['Detectados (total)', detected],
    ['Pendentes agora', heldCount],
    ['Minha versão por cima', telemetry.resolvedKeepLocal],
    ['Versão do servidor', telemetry.resolvedAcceptRemote],
    ['Descartados', telemetry.resolvedDismissed],
  ];
  if (lastDetectedAt) facts.push(['Último conflito', formatDateTimeBR(lastDetectedAt)]);
  return (
    <SurfaceCard title="Histórico de conflitos de sync" eyebrow={<Badge>{detected}</Badge>}>
      <dl className="erp-sync-facts">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </SurfaceCard>
  );
}
