/*
 * Reads one visit and its items, keeps both live and hands them to the editor. Until both are
 * there a loading view shows, and if either read fails a retry takes its place. A visit that turns
 * out not to exist is refused with a message and closed. The loaded part is a component of its own
 * because its hooks need a visit, and hooks cannot be called after an early return.
 */
import { useCallback, useEffect, useEffectEvent } from 'react';
import { useBackButton } from '@/app/back-button.ts';
import { useConfirmation } from '@/app/confirmation.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { showRefusal } from '@/app/outcomes.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { encounterItemsRepository, encountersRepository } from '@/container/index.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { ConfirmDialog, LoadingWorkspace } from '@/ui/index.ts';
import { EncounterEditor } from './editor/encounter-editor.tsx';
import { useOpenEncounter } from './use-open-encounter.ts';
import type { Reopening } from './use-reopen.ts';

interface EncounterWorkspaceProps {
  id: string;
  /** What was typed before the visit was left without a save. */
  typed?: unknown;
  reopening: Reopening;
  onClose: () => void;
}

/** One visit, read as it is stored now and whenever that changes. */
export function EncounterWorkspace({ id, ...props }: EncounterWorkspaceProps) {
  // Wrapped in an object to tell "not read yet" (no result) from "read, but not there" (a result
  // without an encounter). `useCallback` keeps the query the same function until the id changes.
  const visit = useLiveQuery(
    useCallback(async () => ({ encounter: await encountersRepository.getById(id) }), [id]),
  );
  const lines = useLiveQuery(useCallback(() => encounterItemsRepository.listByEncounter(id), [id]));
  const encounter = visit.result?.encounter;
  const isMissing = visit.result !== undefined && !encounter;

  // Calls the latest `onClose` without making it a dependency. As a dependency, a new function
  // from the parent could run the effect again and repeat the message.
  const close = useEffectEvent(props.onClose);
  useEffect(() => {
    if (!isMissing) return;
    showRefusal('Atendimento não encontrado para carregamento.');
    close();
  }, [isMissing]);

  // Tested before the loading view, which would otherwise go on waiting for a first read that has
  // failed.
  if (visit.hasFailed || lines.hasFailed) {
    // Reads both again, whichever of them failed.
    const reload = () => {
      visit.reload();
      lines.reload();
    };
    return <ReadingFailure records="o atendimento" onRetry={reload} />;
  }
  // A missing visit passes through here too, until the effect above has closed it.
  if (!encounter || !lines.result) {
    return (
      <LoadingWorkspace
        title="Carregando atendimento"
        description="Preparando contexto clínico, itens lançados e decisões operacionais."
      />
    );
  }
  return <LoadedEncounter {...props} encounter={encounter} items={lines.result} />;
}

interface LoadedEncounterProps extends Omit<EncounterWorkspaceProps, 'id'> {
  encounter: Encounter;
  items: readonly EncounterItem[];
}

function LoadedEncounter(props: LoadedEncounterProps) {
  const confirmation = useConfirmation();
  // Questions raised while the visit is open go through this `confirmation`, whose dialog is drawn
  // below beside the editor.
  const open = useOpenEncounter({ ...props, confirmation });
  useBackButton(open.leave);
  return (
    <>
      <EncounterEditor open={open} />
      <ConfirmDialog {...confirmation.dialog} />
    </>
  );
}
