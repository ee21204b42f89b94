/*
 * Draws the row of figures at a glance. The pending count and the conflict sum come from the
 * caller, the attachment and photo figures from the monitor, and the received items from a store
 * outside React, so that card can update without new props. `toneOf` colours the figures for which
 * zero is the good case.
 */
import { useSyncExternalStore } from 'react';
import type { SyncMonitorSnapshot } from '@/sync/model/monitor.ts';
import { MetricCard, MetricGrid, type StatusTone } from '@/ui/index.ts';
import { getPulledItemStats, type PulledItemStats, subscribePulledItemStats } from './pulled-item-stats.ts';

interface SyncIndicatorsProps {
  pendingCount: number;
  conflictsAndQuarantine: number;
  monitor: SyncMonitorSnapshot;
}

export function SyncIndicators({ pendingCount, conflictsAndQuarantine, monitor }: SyncIndicatorsProps) {
  // React compares snapshots by identity: `getPulledItemStats` has to return the same object until
  // something changes, or the component would render without end.
  const received = useSyncExternalStore(subscribePulledItemStats, getPulledItemStats);
  const { attachmentReuploadCount, irrecoverableAttachmentCount } = monitor;
  return (
    <MetricGrid className="erp-sync-indicators" role="group" aria-label="Indicadores operacionais">
      <MetricCard
        label="Pendências locais"
        value={pendingCount}
        tone={toneOf(pendingCount, 'warning')}
        description="A enviar ao servidor"
      />
      <MetricCard
        label="Recebidos do servidor"
        value={received.sessionReceived}
        tone={received.sessionReceived > 0 ? 'info' : 'neutral'}
        description={describeReceived(received)}
      />
      <MetricCard
        label="Conflitos e quarentena"
        value={conflictsAndQuarantine}
        tone={toneOf(conflictsAndQuarantine, 'danger')}
      />
      <MetricCard
        label="Anexos com falha"
        value={attachmentReuploadCount}
        tone={toneOf(attachmentReuploadCount, 'warning')}
      />
      <MetricCard
        label="Reanexo obrigatório"
        value={irrecoverableAttachmentCount}
        tone={toneOf(irrecoverableAttachmentCount, 'danger')}
      />
      <MissingPhotos {...monitor} />
    </MetricGrid>
  );
}

/**
 * With 5 photos missing and 2 uploadable here, the card shows 5 in `warning` and says that 2 can
 * go up from this device. With none uploadable it turns to `info` and points to the other device.
 */
function MissingPhotos({
  productPhotosWithoutRemoteCopy: missing,
  productPhotosUploadableHere: uploadable,
}: Pick<SyncMonitorSnapshot, 'productPhotosWithoutRemoteCopy' | 'productPhotosUploadableHere'>) {
  const elsewhere =
    missing > 0
      ? 'Os arquivos estão em outro aparelho; sincronize por lá'
      : 'Todas as fotos têm cópia no servidor';
  return (
    <MetricCard
      label="Fotos sem cópia no servidor"
      value={missing}
      tone={uploadable > 0 ? 'warning' : toneOf(missing, 'info')}
      description={uploadable > 0 ? `${uploadable} podem subir deste aparelho — sincronize` : elsewhere}
    />
  );
}

/**
 * Made once for the module, as building a formatter costs far more than using it. It writes the
 * time in the device's time zone.
 */
const hourAndMinute = new Intl.DateTimeFormat('pt-BR', { hour: '2-digit', minute: '2-digit' });

/**
 * A null time means that nothing has arrived in this session. Any other value must be readable by
 * `Date.parse`, because `format` throws a `RangeError` on NaN.
 */
function describeReceived({ lastReceived, lastReceivedAt }: PulledItemStats): string {
  if (lastReceivedAt === null) return 'Nada recebido nesta sessão';
  return `Último: ${lastReceived} · ${hourAndMinute.format(Date.parse(lastReceivedAt))} (sessão)`;
}

/**
 * `exception` is the tone for any count above zero; zero gives `success`.
 */
function toneOf(count: number, exception: StatusTone): StatusTone {
  return count > 0 ? exception : 'success';
}
