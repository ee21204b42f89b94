/*
 * Shows the catalogue records whose sync waits for a person's decision, with a count for products,
 * services and exams and a card for each record. The list, the notice and `perform` all come from
 * the review that the caller passes in; the panel fetches nothing itself. A card builds its action
 * at the click and hands it to `useRunningChoice`, which was given `perform`. Opening a record
 * leaves the panel through `onOpenModule`.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import type { RouteKey } from '@/app/modules.ts';
import type { CatalogConflictReview } from '@/catalog/model/catalog-review.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { Badge, Button, InlineEmptyState, SurfaceCard } from '@/ui/index.ts';
import { explainCatalogReview } from './explanations.ts';
import { discardCatalogChange, resendCatalogRecord } from './review-actions.ts';
import { SyncCenterList, SyncItem } from './sync-center-list.tsx';
import { revisionLabel } from './sync-labels.ts';
import { useRunningChoice } from './use-running-choice.ts';
import type { SyncReview } from './use-sync-review.ts';

interface CatalogReviewPanelProps {
  review: SyncReview;
  /**
   * Called with the record's own `route`, so the record decides which module opens.
   */
  onOpenModule: (route: RouteKey) => void;
}

export function CatalogReviewPanel({ review, onOpenModule }: CatalogReviewPanelProps) {
  const { catalog, isLoading, notice, perform } = review;
  // Counted anew at each render from the same list as the badge: two products and one exam give 2,
  // 0 and 1 under a badge of 3.
  const countOf = (entityName: CatalogConflictReview['entityName']) =>
    catalog.filter((record) => record.entityName === entityName).length;
  // The loading text shows only while the list is empty, so a reload doesn't hide cards that are
  // already there. The `role="status"` element stays in place without a notice, because screen
  // readers announce changes reliably only inside a live region that already exists.
  return (
    <SurfaceCard
      className="erp-sync-catalog"
      title="Revisão manual de catálogos"
      eyebrow={<Badge tone={catalog.length > 0 ? 'danger' : 'success'}>{catalog.length}</Badge>}
    >
      <ul className="erp-sync-facts">
        <li>Produtos: {countOf('products')}</li>
        <li>Serviços: {countOf('services')}</li>
        <li>Exames: {countOf('exams')}</li>
      </ul>
      <InlineEmptyState tone={catalog.length > 0 ? 'info' : undefined}>
        Catálogos exigem revisão humana antes de uma nova tentativa. Abra o cadastro, valide preço, código e
        status, e só então reenvie a versão local.
      </InlineEmptyState>
      <div className="erp-sync-notice" role="status">
        {notice && <InlineEmptyState tone={notice.tone}>{notice.text}</InlineEmptyState>}
      </div>
      {isLoading && catalog.length === 0 ? (
        <InlineEmptyState tone="info">Carregando conflitos manuais…</InlineEmptyState>
      ) : (
        <SyncCenterList
          items={catalog}
          empty="Nenhum conflito manual aberto em produtos, serviços ou exames."
          renderItem={(record) => (
            <CatalogReviewCard
              key={record.id}
              record={record}
              perform={perform}
              onOpenModule={onOpenModule}
            />
          )}
        />
      )}
    </SurfaceCard>
  );
}

interface CatalogReviewCardProps {
  record: CatalogConflictReview;
  perform: SyncReview['perform'];
  onOpenModule: (route: RouteKey) => void;
}

function CatalogReviewCard({ record, perform, onOpenModule }: CatalogReviewCardProps) {
  // Only a resend takes the user's id; discarding needs the record alone.
  const { userId } = useCurrentUser();
  // `running` is null while nothing runs, and otherwise names the choice under way, which locks
  // both buttons and changes the label of one.
  const { running, choose } = useRunningChoice<'resend' | 'discard'>(perform);
  // `localExists` decides what can be done: with a local copy the record can be resent and no
  // discard button appears; without one, resending is disabled and discarding is offered. Opening
  // the record stays possible even while a choice runs. An empty `errorMessage` gives way to a
  // fixed sentence.
  return (
    <SyncItem
      title={`${record.entityLabel} · ${record.title}`}
      state={
        <Badge tone="danger">
          {record.syncStatus === 'dead_letter' ? 'Quarentena técnica' : 'Conflito manual'}
        </Badge>
      }
      actions={
        <>
          <Button size="sm" onClick={() => onOpenModule(record.route)}>
            Abrir cadastro
          </Button>
          <Button
            size="sm"
            tone="primary"
            disabled={!record.localExists || running !== null}
            onClick={() => choose('resend', resendCatalogRecord(record, userId))}
          >
            {running === 'resend' ? 'Preparando...' : 'Reenviar versão local'}
          </Button>
          {!record.localExists && (
            <Button
              size="sm"
              disabled={running !== null}
              onClick={() => choose('discard', discardCatalogChange(record))}
            >
              {running === 'discard' ? 'Descartando…' : 'Descartar alteração'}
            </Button>
          )}
        </>
      }
    >
      <p className="muted">{record.subtitle}</p>
      <p>{explainCatalogReview(record)}</p>
      <p className="muted">{record.errorMessage || 'Sem detalhe adicional do servidor.'}</p>
      <ul className="erp-sync-facts">
        {record.summaryLines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <p className="muted">
        Atualizado localmente em {formatDateTimeBR(record.localUpdatedAt)} · Versão local:{' '}
        {revisionLabel(record.localRevision)} · Versão remota: {revisionLabel(record.remoteRevision)}
      </p>
    </SyncItem>
  );
}
