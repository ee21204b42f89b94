/*
 * Sums up in the foot bar how the visit stands and offers what can be done next. The sync
 * indicator and the pending step are worked out first, and the texts are then chosen from both.
 * The closing state is created once and shared by the closing buttons and their dialogs. The
 * dialogs stand outside the block that disappears on a closed visit, so they stay mounted when the
 * visit closes while one is in use.
 */
import { useCallback } from 'react';
import { useOnlineStatus, useSyncStatus } from '@/app/app-state.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { useIsPhone } from '@/app/window-width.ts';
import { syncRecordsRepository } from '@/container/index.ts';
import { describeSyncIndicator } from '@/encounters/workspace/model/sync-indicator.ts';
import { findPendingStep, type WorkflowStep } from '@/encounters/workspace/model/workflow-steps.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { isOneOf } from '@/lib/values.ts';
import { ActionBar, Badge, Divider, FootBar, StatusMark } from '@/ui/index.ts';
import { ClosingActions } from '../closing/closing-actions.tsx';
import { ClosingDialogs } from '../closing/closing-dialogs.tsx';
import { useClosing } from '../closing/use-closing.ts';
import { DocumentActions } from './document-actions.tsx';
import type { OpenEncounter } from './open-encounter.ts';
import { SaveButton } from './save-button.tsx';
import './encounter-foot.css';

interface EncounterFootProps {
  open: OpenEncounter;
  steps: readonly WorkflowStep[];
}

/** How the visit stands, and what can be done with it next. */
export function EncounterFoot({ open, steps }: EncounterFootProps) {
  const isPhone = useIsPhone();
  const isOnline = useOnlineStatus();
  const { syncStatus: status, syncSummary: summary } = useSyncStatus();
  const isGivenUp = useIsGivenUp(open.encounter.id);
  const sync = describeSyncIndicator({ isSaving: open.form.saving, isOnline, status, summary, isGivenUp });
  const pending = findPendingStep(steps);
  const closing = useClosing(open, steps);
  // A pending step comes before everything else, even on a closed visit: its title makes the
  // headline and its detail replaces that of the sync. On a phone it also turns the mark to a
  // warning, whatever the tone of the sync.
  const readiness = pending
    ? `Pendente obrigatório: ${pending.title}`
    : open.isClosed
      ? 'Atendimento protegido'
      : 'Pronto para finalizar';
  return (
    <FootBar className="encounter-foot">
      <div className="encounter-foot__state">
        {isPhone ? (
          <StatusMark tone={pending ? 'warning' : sync.tone}>
            <span className="sr">{sync.label}</span>
          </StatusMark>
        ) : (
          <Badge tone={sync.tone}>{sync.label}</Badge>
        )}
        <p>
          <b>{readiness}</b>
          <small>{pending?.detail ?? sync.detail}</small>
        </p>
        <strong>{formatCurrencyBRL(open.totals.total)}</strong>
      </div>
      <div className="encounter-foot__actions">
        <DocumentActions open={open} />
        {!open.isClosed && (
          <ActionBar role="group" aria-label="Ações principais do atendimento">
            {!isPhone && <Divider />}
            <SaveButton open={open} />
            <ClosingActions closing={closing} />
          </ActionBar>
        )}
      </div>
      <ClosingDialogs closing={closing} />
    </FootBar>
  );
}

/**
 * True when the sync record of this visit is in conflict or a dead letter. While the query has no
 * result yet, or finds no record, the status is undefined and the visit doesn't count as given up.
 */
function useIsGivenUp(id: string): boolean {
  // Kept by useCallback so that the live query gets the same function on each render until the id
  // changes.
  const read = useCallback(() => syncRecordsRepository.getByEntity('encounters', id), [id]);
  return isOneOf(['conflict', 'dead_letter'], useLiveQuery(read).result?.syncStatus);
}
