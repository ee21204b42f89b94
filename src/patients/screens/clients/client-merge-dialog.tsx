/*
 * Merges the base client with a duplicate that the user picks. Once the link counts of both are
 * known, the record with more weight is proposed as the one to keep, and the user may swap them.
 * The resulting choice feeds the summary, enables the button and gives merge its target and
 * source. Success closes the dialog; a failure stays in it as a message.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { clientsUseCases } from '@/container/patients.ts';
import { failureMessage } from '@/lib/failures.ts';
import type { Client } from '@/patients/model/client.ts';
import { ActionBar, Button, ErrorState, Modal, showToast } from '@/ui/index.ts';
import { MergeCandidates } from './merge-candidates.tsx';
import { MergeSummary } from './merge-summary.tsx';
import { clientMergeWeight, useLinkCounts } from './use-link-counts.ts';

interface ClientMergeDialogProps {
  baseClient: Client;
  /** All clients of the screen. */
  candidates: readonly Client[];
  onClose: () => void;
}

export function ClientMergeDialog({ baseClient, candidates, onClose }: ClientMergeDialogProps) {
  const { user, permissions } = useCurrentUser();
  const [duplicate, setDuplicate] = useState<Client>();
  /** Whom the user wants to keep; until then, the one with more records. */
  const [chosenId, setChosenId] = useState<string>();
  const [isMerging, setIsMerging] = useState(false);
  const [error, setError] = useState('');
  const baseCounts = useLinkCounts(baseClient.id);
  // Called even before a duplicate is picked, with an undefined id, because hooks must run in the
  // same order at each render.
  const duplicateCounts = useLinkCounts(duplicate?.id);

  const base = { client: baseClient, counts: baseCounts };
  const other = duplicate && duplicateCounts && { client: duplicate, counts: duplicateCounts };
  // Strictly greater, so a tie keeps the base client: 5 against 5 keeps the base, 7 against 5 the
  // other.
  const isOtherRicher = clientMergeWeight(duplicateCounts) > clientMergeWeight(baseCounts);
  // A choice by the user outranks the weights, even if the counts change afterwards.
  const keepsOther = chosenId ? chosenId === duplicate?.id : isOtherRicher;
  // Waits for both counts; otherwise the proposed direction could flip while the user is about to
  // confirm it.
  const choice =
    other && baseCounts && (keepsOther ? { kept: other, archived: base } : { kept: base, archived: other });

  async function merge() {
    if (!choice) return;
    setError('');
    setIsMerging(true);
    try {
      const result = await clientsUseCases.mergeClients.execute({
        targetClientId: choice.kept.client.id,
        sourceClientId: choice.archived.client.id,
        userPermissions: permissions,
        actorId: user?.id,
      });
      // A refusal comes back as a result and a crash lands in the catch; both end in the same
      // error state and leave the dialog open.
      if (!result.success) return setError(result.message);
      const total = Object.values(result.moved).reduce((sum, count) => sum + count, 0);
      showToast(`Cadastros unificados. ${total} registro(s) migrado(s) para o cadastro mantido.`, 'success');
      onClose();
    } catch (failure) {
      setError(failureMessage(failure) || 'Falha ao unificar cadastros.');
    } finally {
      // Runs after the early return too. Without it a refused merge would leave the dialog
      // impossible to close, since closing is ignored while merging.
      setIsMerging(false);
    }
  }

  return (
    <Modal
      open
      title="Unificar cadastros duplicados"
      description="Junta dois cadastros do mesmo dono num só, migrando animais, atendimentos, financeiro e agenda. Esta ação não pode ser desfeita: confira se é mesmo a mesma pessoa."
      onClose={() => !isMerging && onClose()}
      closeOnOutsideClick={false}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={isMerging} onClick={onClose}>
            Cancelar
          </Button>
          <Button tone="primary" disabled={!choice} loading={isMerging} onClick={merge}>
            {isMerging ? 'Unificando…' : 'Unificar cadastros'}
          </Button>
        </ActionBar>
      }
    >
      <MergeCandidates
        base={base}
        candidates={candidates}
        chosen={duplicate}
        onChoose={(client) => {
          setDuplicate(client);
          // A choice belongs to one pair. Kept for a new duplicate, the id of the earlier one
          // would match neither client, and the base would be kept whatever the weights say.
          setChosenId(undefined);
        }}
      />
      {choice && <MergeSummary {...choice} onSwap={() => setChosenId(choice.archived.client.id)} />}
      {error && <ErrorState title="Não foi possível unificar" description={error} />}
    </Modal>
  );
}
