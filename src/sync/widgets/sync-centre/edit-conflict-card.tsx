/*
 * Shows one edit conflict with the buttons that settle it. Whether the conflict is about texts
 * decides both the set of buttons and the body: two whole texts, or a list of differing fields.
 * The card runs nothing itself: a click builds the action and passes it to `onChoose`, and the
 * parent reports back through `running`.
 */
import { kindNames } from '@/container/index.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { isAboutTexts, type SyncConflictRecord } from '@/sync/model/conflict.ts';
import { Badge, Button, type ButtonTone } from '@/ui/index.ts';
import { CrossedTexts } from './crossed-texts.tsx';
import { describeDifferences, recordName } from './readable-record.ts';
import {
  acceptRemote,
  dismissConflict,
  keepLocal,
  type ReviewAction,
  TEXT_CHOICES,
} from './review-actions.ts';
import { SyncItem } from './sync-center-list.tsx';
import { revisionLabel } from './sync-labels.ts';

interface Choice {
  label: string;
  tone?: ButtonTone;
  /**
   * Called only at the click, with the conflict of the card.
   */
  actionOn: (conflict: SyncConflictRecord) => ReviewAction;
}

/**
 * The labels also serve as React keys, so they must differ from each other.
 */
const CHOICES: readonly Choice[] = [
  { label: 'Manter a mais recente', tone: 'primary', actionOn: acceptRemote },
  { label: 'Salvar minha versão', tone: 'secondary', actionOn: keepLocal },
  { label: 'Dispensar', tone: 'ghost', actionOn: dismissConflict },
];

interface EditConflictCardProps {
  conflict: SyncConflictRecord;
  /** The conflict that is being settled. */
  running: string | null;
  /**
   * Receives an action already bound to this conflict; the parent adds the id under which it runs.
   */
  onChoose: (action: ReviewAction) => Promise<void>;
}

export function EditConflictCard({ conflict, running, onChoose }: EditConflictCardProps) {
  const { id, aggregateType, aggregateId, localRecord, remoteRevision, detectedAt } = conflict;
  const label = kindNames.syncEntityLabel(aggregateType);
  const isOfTexts = isAboutTexts(conflict);
  const choices: readonly Choice[] = isOfTexts ? TEXT_CHOICES : CHOICES;
  // A local record without a usable name is titled with the label of its kind. Any running choice
  // disables the buttons of every card, but only the card whose id matches changes its labels:
  // with `running` at "c1", card "c2" is locked and keeps its own wording.
  return (
    <SyncItem
      title={recordName(localRecord) || label}
      state={<Badge tone="warning">Conflito de edição</Badge>}
      actions={choices.map(({ label: choice, tone, actionOn }) => (
        <Button
          key={choice}
          size="sm"
          tone={tone}
          disabled={running !== null}
          onClick={() => onChoose(actionOn(conflict))}
        >
          {running === id ? 'Processando...' : choice}
        </Button>
      ))}
    >
      {isOfTexts ? (
        <CrossedTexts texts={conflict} />
      ) : (
        <>
          <p className="muted">
            <b>
              {label} · {aggregateId}
            </b>
            <br />
            Detectado em {formatDateTimeBR(detectedAt)} · Versão remota: {revisionLabel(remoteRevision)}
          </p>
          <Differences {...conflict} />
        </>
      )}
    </SyncItem>
  );
}

function Differences(conflict: SyncConflictRecord) {
  const differences = describeDifferences(conflict);
  // An empty list means that no field with a screen label differs, not that the records are
  // identical, so the card still says something.
  if (differences.length === 0) {
    return <p>Sua versão e a do servidor diferem na data de atualização.</p>;
  }
  return (
    <div>
      <b>Sua versão → versão do servidor</b>
      <ul>
        {differences.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  );
}
