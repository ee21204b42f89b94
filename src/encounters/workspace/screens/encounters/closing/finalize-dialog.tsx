/*
 * Frames the closing of a visit: a switch between the two modes, the terms in the middle, the
 * review beside them and the buttons below. useFinalizing holds what is typed and decided, and
 * this component picks from it what to show. The main button calls the hook's review, and the
 * hook's confirmation dialog is drawn inside the modal.
 */
import { OWNER_SPLIT_REFUSAL } from '@/encounters/domain/model/owner-billing.ts';
import {
  ActionBar,
  Button,
  ConfirmDialog,
  FormErrorSummary,
  InlineEmptyState,
  Modal,
  Segments,
} from '@/ui/index.ts';
import { FinalizeReview } from './finalize-review.tsx';
import { FinalizeTerms } from './finalize-terms.tsx';
import type { Closing, ClosingMode } from './use-closing.ts';
import { useFinalizing } from './use-finalizing.ts';
import './closing.css';

const MODES = [
  { value: 'normal', label: 'Finalização normal' },
  { value: 'batch', label: 'Fechamento em lote' },
] as const;

/**
 * Keyed by the obstacle that the hook reports, so a new kind of obstacle needs its text here.
 */
const OBSTACLE_TEXTS = {
  batch: 'Este atendimento foi cobrado em lote. Feche-o de novo em Fechamento em Lote.',
  owners: OWNER_SPLIT_REFUSAL,
};

interface FinalizeDialogProps {
  closing: Closing;
  /**
   * Only the mode to begin in; afterwards the hook's mode counts.
   */
  mode: ClosingMode;
}

/** Ends a visit: it is billed now, or with its client's others. Show it only while it is open. */
export function FinalizeDialog({ closing, mode }: FinalizeDialogProps) {
  const finalizing = useFinalizing(closing, mode);
  const { obstacle, isReady } = finalizing;
  // Taken from the hook, since the prop doesn't follow the switch in the toolbar.
  const isBatch = finalizing.mode === 'batch';
  // An obstacle disables the main button and removes the review; in normal mode its text also
  // replaces the terms. Batch mode is tested first and shows no terms at all, because nothing is
  // billed at this point.
  return (
    <Modal
      open
      size="xl"
      title="Fechamento do atendimento"
      description="Escolha o modo de encerramento e registre as condições financeiras oficiais do atendimento."
      onClose={closing.cancelFinalizing}
      closeOnOutsideClick={false}
      toolbar={
        <Segments
          label="Modo de encerramento"
          options={MODES}
          value={finalizing.mode}
          onChange={finalizing.setMode}
        />
      }
      aside={!obstacle && <FinalizeReview finalizing={finalizing} />}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={closing.cancelFinalizing}>
            Cancelar
          </Button>
          <Button tone="primary" disabled={!isReady || obstacle !== undefined} onClick={finalizing.review}>
            {isBatch ? 'Revisar marcação do lote' : 'Revisar finalização'}
          </Button>
        </ActionBar>
      }
    >
      <FormErrorSummary title="Não foi possível finalizar" errors={{ refusal: finalizing.refusal }} />
      {isBatch ? (
        <p>
          O atendimento será encerrado agora, mas a geração financeira ficará pendente para a tela de
          fechamento em lote.
        </p>
      ) : obstacle ? (
        <InlineEmptyState tone="warning">{OBSTACLE_TEXTS[obstacle]}</InlineEmptyState>
      ) : (
        <FinalizeTerms finalizing={finalizing} />
      )}
      <ConfirmDialog {...finalizing.confirmation.dialog} tone="primary" />
    </Modal>
  );
}
