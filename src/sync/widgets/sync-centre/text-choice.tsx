/*
 * Warns at a record when two people's texts differ, and lets the reader pick one in a dialog. A
 * live query looks up the held conflict, `compareTexts` names the fields that differ, and the
 * dialog runs one of the `TEXT_CHOICES`. Without a conflict or a difference nothing is drawn.
 */
import { useCallback, useState } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { attempt } from '@/app/outcomes.ts';
import { conflictResolutionService } from '@/container/index.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { ActionBar, Button, ErrorState, Modal, showToast } from '@/ui/index.ts';
import { CrossedTexts } from './crossed-texts.tsx';
import { compareTexts } from './readable-record.ts';
import { type ReviewAction, TEXT_CHOICES } from './review-actions.ts';

interface TextChoiceProps {
  /** As the server names it: "encounters". */
  kind: string;
  id: string | undefined;
}

/** Stands at a record in which somebody else wrote the same text, and leads to the choice between the two. */
export function TextChoice({ kind, id = '' }: TextChoiceProps) {
  // Kept stable between renders, so the live query gets a new function only when the record
  // changes.
  const read = useCallback(() => conflictResolutionService.findTexts(kind, id), [kind, id]);
  const texts = useLiveQuery(read).result;
  const [isOpen, setIsOpen] = useState(false);
  // Undefined texts, as when nothing was found, give an empty list and so no warning.
  const fields = texts ? compareTexts(texts).map(({ field }) => `“${field}”`) : [];
  // Whoever has since written the same as the other person has nothing to choose.
  if (!texts || fields.length === 0) return null;
  return (
    <>
      <ErrorState
        tone="warning"
        title={`Outra pessoa também escreveu em ${fields.join(' e ')}`}
        description="Aqui aparece o seu texto; nos outros aparelhos, o da outra pessoa."
        actions={<Button onClick={() => setIsOpen(true)}>Escolher o texto</Button>}
      />
      {isOpen && <ChoiceDialog texts={texts} onClose={() => setIsOpen(false)} />}
    </>
  );
}

function ChoiceDialog({ texts, onClose }: { texts: SyncConflictRecord; onClose: () => void }) {
  // Blocks both choices while one is carried out; the pressed button's own busy state would leave
  // the other open to a contrary decision.
  const [isRunning, setIsRunning] = useState(false);
  async function choose({ run, done, failure }: ReviewAction) {
    setIsRunning(true);
    // The answer is wrapped in an object because `run` may resolve to undefined, which the check
    // below would take for a failure.
    const chosen = await attempt(async () => ({ answer: await run() }), failure);
    setIsRunning(false);
    // After a failure the dialog stays open with its buttons enabled, so the choice can be tried
    // again.
    if (!chosen) return;
    showToast(done.text, 'success');
    onClose();
  }
  return (
    <Modal
      open
      title="Qual texto fica?"
      description="O texto que não ficar se perde: copie antes o que quiser aproveitar."
      onClose={onClose}
      footer={
        <ActionBar>
          {TEXT_CHOICES.map(({ label, actionOn }) => (
            <Button key={label} disabled={isRunning} onClick={() => choose(actionOn(texts))}>
              {label}
            </Button>
          ))}
        </ActionBar>
      }
    >
      <CrossedTexts texts={texts} />
    </Modal>
  );
}
