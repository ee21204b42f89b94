/*
 * Draws four read-only cards of the sync centre from lists in the monitor snapshot. Each card
 * passes its list to `SyncCenterList` together with a text for the empty case and a function that
 * turns an item into a keyed `SyncItem`, and puts a figure in a toned badge beside the title. The
 * cards keep no state and offer no actions, so what they show changes only with their props.
 */
import { kindNames } from '@/container/index.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import type { SyncMonitorSnapshot } from '@/sync/model/monitor.ts';
import { Badge, type StatusTone, SurfaceCard } from '@/ui/index.ts';
import { SyncCenterList, SyncItem } from './sync-center-list.tsx';
import { triggerLabel } from './sync-labels.ts';

/**
 * The badge shows `count`, which comes apart from `items`: the sync centre passes conflicts and
 * quarantined changes added together, so 3 and 2 give 5 however many rows stand below.
 */
export function RecentConflicts({
  items,
  count,
}: {
  items: SyncMonitorSnapshot['recentConflicts'];
  count: number;
}) {
  // A `dead_letter` row is named as quarantined, and any other status reads as a conflict awaiting
  // review. Where the record has no error message, the time of its last update takes that place.
  return (
    <SurfaceCard
      title="Conflitos recentes"
      eyebrow={<Badge tone={count > 0 ? 'danger' : 'success'}>{count}</Badge>}
    >
      <SyncCenterList
        items={items}
        empty="Nenhum conflito aberto no momento."
        renderItem={({ id, entityName, syncStatus, errorMessage, updatedAt }) => (
          <SyncItem
            key={id}
            title={kindNames.syncEntityLabel(entityName)}
            state={syncStatus === 'dead_letter' ? 'Quarentena técnica' : 'Conflito aguardando revisão'}
          >
            <p>{errorMessage || formatDateTimeBR(updatedAt)}</p>
          </SyncItem>
        )}
      />
    </SurfaceCard>
  );
}

/**
 * The key joins product and asset, so two images of one product stay separate rows.
 */
export function MissingProductImages({ items }: { items: SyncMonitorSnapshot['productImageIssues'] }) {
  return (
    <SurfaceCard
      title="Imagens de produto sem cópia no servidor"
      eyebrow={<Badge tone={toneOfImages(items)}>{items.length}</Badge>}
    >
      <SyncCenterList
        items={items}
        empty="Todas as imagens de produto têm cópia no servidor."
        renderItem={({ productId, assetId, productName, reason, podeSubirDaqui }) => (
          <SyncItem
            key={`${productId}:${assetId}`}
            title={productName}
            state={podeSubirDaqui ? 'Sobe deste aparelho' : 'Precisa do aparelho onde a foto foi tirada'}
          >
            <p>{reason}</p>
          </SyncItem>
        )}
      />
    </SurfaceCard>
  );
}

/**
 * The retry sentence is added only while the upload status is `failed`. The upload error gets its
 * own line only when it differs from the reason, so the same words never stand twice.
 */
export function FailedAttachments({ items }: { items: SyncMonitorSnapshot['attachmentIssues'] }) {
  return (
    <SurfaceCard
      title="Anexos com falha"
      eyebrow={<Badge tone={items.length > 0 ? 'warning' : 'success'}>{items.length}</Badge>}
    >
      <SyncCenterList
        items={items}
        empty="Nenhum anexo com falha detectado."
        renderItem={({ encounterId, attachmentId, encounterNumber, fileName, ...issue }) => (
          <SyncItem
            key={`${encounterId}:${attachmentId}`}
            title={`${encounterNumber} · ${fileName}`}
            state={
              issue.needsReattach
                ? 'Reanexo manual necessário'
                : `Atualizado em ${formatDateTimeBR(issue.updatedAt)}`
            }
          >
            <p>
              {issue.reason}
              {issue.uploadStatus === 'failed' && ' O sistema tenta de novo a cada sincronização.'}
            </p>
            {issue.uploadError && issue.uploadError !== issue.reason && (
              <p className="muted">{issue.uploadError}</p>
            )}
          </SyncItem>
        )}
      />
    </SurfaceCard>
  );
}

interface RecentRunsProps {
  items: SyncMonitorSnapshot['recentRuns'];
  /** Only the server knows them. */
  isServerReached: boolean;
}

/**
 * An empty list can mean that no run was audited or that the server was not reached;
 * `isServerReached` picks the text, so that being offline does not read as an empty history.
 */
export function RecentRuns({ items, isServerReached }: RecentRunsProps) {
  return (
    <SurfaceCard
      title="Últimas execuções auditadas"
      eyebrow={<Badge tone={items.length > 0 ? 'info' : 'neutral'}>{items.length}</Badge>}
    >
      <SyncCenterList
        items={items}
        empty={
          isServerReached
            ? 'Nenhuma execução remota auditada ainda.'
            : 'O histórico vem do servidor e aparece quando houver conexão com ele.'
        }
        renderItem={({ id, trigger, acceptedItems, conflictItems, failedItems, startedAt }) => (
          <SyncItem key={id} title={triggerLabel(trigger)} state={`Início: ${formatDateTimeBR(startedAt)}`}>
            <p>
              {acceptedItems} aceitos · {conflictItems} conflitos · {failedItems} falhas
            </p>
          </SyncItem>
        )}
      />
    </SurfaceCard>
  );
}

/**
 * One image that cannot go up from this device is enough for `warning`. Two that both can give
 * `info`, and an empty list falls through to `success`, since `some` is false for it.
 */
function toneOfImages(images: SyncMonitorSnapshot['productImageIssues']): StatusTone {
  if (images.some(({ podeSubirDaqui }) => !podeSubirDaqui)) return 'warning';
  return images.length > 0 ? 'info' : 'success';
}
