/*
 * Lists the pending edit conflicts and lets the user settle them one by one or, where no texts are
 * at stake, all together. One running choice is shared by the bulk button and the cards, so a
 * single action locks them all.
 */
import { isAboutTexts, type SyncConflictRecord } from '@/sync/model/conflict.ts';
import { Badge, Button, InlineEmptyState, SurfaceCard } from '@/ui/index.ts';
import { EditConflictCard } from './edit-conflict-card.tsx';
import { acceptAllRemote } from './review-actions.ts';
import { SyncCenterList } from './sync-center-list.tsx';
import { useRunningChoice } from './use-running-choice.ts';
import type { SyncReview } from './use-sync-review.ts';

/**
 * Stands in `running` where a conflict's id otherwise would, so it must never equal one.
 */
const ALL = 'all';

export function EditConflictPanel({ review: { conflicts, perform } }: { review: SyncReview }) {
  // Must stay above the early return, since React needs the same hooks in the same order at each
  // render.
  const { running, choose } = useRunningChoice<string>(perform);
  if (conflicts.length === 0) return null;
  // Text conflicts stay out of the bulk action, because someone has to read both texts. Of five
  // conflicts with two about texts, the button settles three, the badge says 5, and both hints
  // appear.
  const settledByTime = conflicts.filter((conflict) => !isAboutTexts(conflict));
  // Adds the conflict's id to the action that the card chose, so that `running` can be matched
  // with that card.
  const renderEditConflictCard = (conflict: SyncConflictRecord) => (
    <EditConflictCard
      key={conflict.id}
      conflict={conflict}
      running={running}
      onChoose={(action) => choose(conflict.id, action)}
    />
  );
  return (
    <SurfaceCard
      title="Conflitos de edição — atendimentos, animais e clientes"
      eyebrow={<Badge tone="warning">{conflicts.length}</Badge>}
    >
      {settledByTime.length < conflicts.length && (
        <InlineEmptyState tone="info">
          Duas pessoas escreveram no mesmo lugar, sem ver o texto da outra. Leia os dois e escolha qual fica.
          Nada mais espera por isso.
        </InlineEmptyState>
      )}
      {settledByTime.length > 0 && (
        <>
          <InlineEmptyState tone="info">
            Outro dispositivo alterou estes registros enquanto você editava — a versão mais recente está no
            servidor. <b>Manter a mais recente</b> aplica a versão do servidor (descarta sua edição antiga).{' '}
            <b>Salvar minha versão</b> reenvia a sua por cima. Na dúvida, mantenha a mais recente.
          </InlineEmptyState>
          <Button
            size="sm"
            tone="primary"
            disabled={running !== null}
            onClick={() => choose(ALL, acceptAllRemote(settledByTime))}
          >
            {running === ALL ? 'Resolvendo...' : 'Resolver todos (manter os mais recentes)'}
          </Button>
        </>
      )}
      <SyncCenterList
        items={conflicts}
        empty="Nenhum conflito de edição pendente."
        renderItem={renderEditConflictCard}
      />
    </SurfaceCard>
  );
}
