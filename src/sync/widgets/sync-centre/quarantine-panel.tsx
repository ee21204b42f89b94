/*
 * Lists the changes that were given up before they reached the server, and lets the user resend or
 * discard each. The panel hands `perform` to the cards, and each card runs its own choices through
 * `useRunningChoice`. Resending starts at the click, while discarding first passes through a
 * confirmation, because the change exists on this device alone.
 */
import { useConfirmation } from '@/app/confirmation.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { Badge, Button, ConfirmDialog, InlineEmptyState, SurfaceCard } from '@/ui/index.ts';
import { explainRefusal } from './explanations.ts';
import type { RefusedRecord } from './refused-record.ts';
import { dismissQuarantined, resendQuarantined } from './review-actions.ts';
import { SyncCenterList, SyncItem } from './sync-center-list.tsx';
import { FAILURE_KIND_LABELS } from './sync-labels.ts';
import { useRunningChoice } from './use-running-choice.ts';
import type { SyncReview } from './use-sync-review.ts';

export function QuarantinePanel({ review: { quarantined, perform } }: { review: SyncReview }) {
  // Without refused records the panel takes no room at all.
  if (quarantined.length === 0) return null;
  return (
    <SurfaceCard
      title="Quarentena técnica — outros dados"
      eyebrow={<Badge tone="danger">{quarantined.length}</Badge>}
    >
      <InlineEmptyState tone="warning">
        Estas alterações não chegaram ao servidor: só este aparelho as tem. Veja em cada uma o que fazer.
      </InlineEmptyState>
      <SyncCenterList
        items={quarantined}
        empty="Nenhum registro em quarentena."
        renderItem={(record) => <QuarantineCard key={record.id} record={record} perform={perform} />}
      />
    </SurfaceCard>
  );
}

interface QuarantineCardProps {
  record: RefusedRecord;
  perform: SyncReview['perform'];
}

function QuarantineCard({ record, perform }: QuarantineCardProps) {
  // Names the choice under way, or is null; both buttons are locked until it is null again.
  const { running, choose } = useRunningChoice<'resend' | 'dismiss'>(perform);
  // Holds the question for this card's dialog, which is rendered at the end of the card from
  // `confirmation.dialog`.
  const confirmation = useConfirmation();
  // A record that is queued again still gets a card, but its reason and advice then say that
  // nothing needs doing.
  const { reason, advice } = explainRefusal(record);
  // The last eight characters tell records of one kind apart without showing the whole id:
  // "abcd-12345678" gives "12345678", and a shorter id is shown whole.
  const reference = `${record.entityLabel} · ${record.entityId.slice(-8)}`;
  // A record with a name has it as title and carries the reference further down; a nameless one
  // has the reference as title and doesn't repeat it. The discard button passes the dismissal as a
  // callback along with the question, so the click alone loses nothing. A missing `failureKind` is
  // shown as "desconhecido".
  return (
    <SyncItem
      title={record.name || reference}
      state={<Badge tone="danger">Quarentena</Badge>}
      actions={
        <>
          <Button
            size="sm"
            tone="primary"
            disabled={running !== null}
            onClick={() => choose('resend', resendQuarantined(record))}
          >
            {running === 'resend' ? 'Reenviando…' : 'Reenviar'}
          </Button>
          <Button
            size="sm"
            disabled={running !== null}
            onClick={() =>
              confirmation.ask(
                {
                  title: `Descartar a alteração de ${record.name || reference}?`,
                  description:
                    'Ela não chegou ao servidor. Se você a descartar, ela se perde: este aparelho volta a mostrar o que os outros da clínica mostram. Copie antes o que quiser aproveitar.',
                  confirmLabel: 'Descartar',
                },
                () => choose('dismiss', dismissQuarantined(record)),
              )
            }
          >
            {running === 'dismiss' ? 'Descartando…' : 'Descartar quarentena'}
          </Button>
        </>
      }
    >
      <p>{reason}</p>
      <p>
        <b>O que fazer:</b> {advice}
      </p>
      <p className="muted">
        {record.errorMessage}
        <br />
        {record.name && (
          <>
            <b>{reference}</b>
            <br />
          </>
        )}
        Tipo de falha: {record.failureKind ? FAILURE_KIND_LABELS[record.failureKind] : 'desconhecido'} ·
        Última tentativa: {formatDateTimeBR(record.updatedAt)}
      </p>
      <ConfirmDialog {...confirmation.dialog} />
    </SyncItem>
  );
}
