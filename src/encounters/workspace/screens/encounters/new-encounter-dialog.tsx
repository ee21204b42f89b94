/*
 * Creates a visit with one of two intents and hands its id to the caller. Both buttons run the
 * same create(), and while it is under way neither they nor closing the dialog work. After a
 * failure the dialog stays open for another try.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import { Button, Modal, showToast } from '@/ui/index.ts';

interface NewEncounterDialogProps {
  onCreated: (encounterId: string) => void;
  onClose: () => void;
}

type Intent = 'quote' | 'in_progress';

/** Asks whether a visit begins as an offer or at once. Show it only while it is open. */
export function NewEncounterDialog({ onCreated, onClose }: NewEncounterDialogProps) {
  const { userId } = useCurrentUser();
  const [isCreating, setIsCreating] = useState(false);

  async function create(intent: Intent) {
    // Set before the request goes out, so that a second click doesn't create a second visit.
    setIsCreating(true);
    const created = await attempt(
      () => encountersUseCases.createEncounter.execute({ userId, intent }),
      'Não foi possível criar o atendimento.',
    );
    // Reset before the result is looked at; otherwise a failure would leave the buttons disabled
    // for good.
    setIsCreating(false);
    if (!created) return;
    showToast('Rascunho de atendimento aberto — o número é gerado ao salvar.');
    // onClose isn't called on success, so whoever handles onCreated has to take the dialog away.
    onCreated(created.id);
  }

  return (
    <Modal
      open
      title="Novo atendimento"
      description="Escolha o tipo inicial do registro antes de abrir a ficha clínica."
      onClose={() => !isCreating && onClose()}
      footer={
        <>
          <Button tone="ghost" disabled={isCreating} onClick={onClose}>
            Cancelar
          </Button>
          <Button disabled={isCreating} onClick={() => create('quote')}>
            {isCreating ? 'Criando…' : 'Criar orçamento'}
          </Button>
          <Button tone="primary" disabled={isCreating} onClick={() => create('in_progress')}>
            {isCreating ? 'Criando…' : 'Iniciar atendimento'}
          </Button>
        </>
      }
    >
      <p>O atendimento oficial já nasce com número operacional e status coerente com a intenção escolhida.</p>
    </Modal>
  );
}
