/*
 * Lays out the review of a batch as a modal, with the figures beside the terms and installments,
 * and leads on to a separate confirmation.
 */
import { ActionBar, Button, ConfirmDialog, FormErrorSummary, Modal } from '@/ui/index.ts';
import { InstallmentLines } from './installment-lines.tsx';
import { ReviewFigures } from './review-figures.tsx';
import { ReviewTerms } from './review-terms.tsx';
import type { BatchClosing } from './use-batch-closing.ts';

/** Where a batch gets its terms and its installments, and is looked through before it is closed. */
export function BatchCloseReviewModal({ closing }: { closing: BatchClosing }) {
  const { review, refusal, confirmation, closeReview } = closing;
  // `errors` holds one entry per problem, so a single key is enough to block the way on. `isReady`
  // is a further condition, and both must hold.
  const hasErrors = Object.keys(review.errors).length > 0;
  // The screen mounts this only while `isReviewed` is set, which is why `open` is constant.
  // Closing goes through `closeReview`, from the frame and the button alike.
  return (
    <Modal
      open
      size="xl"
      title="Revisão do fechamento"
      description="Ajuste as condições financeiras, revise as parcelas e confirme o lote apenas quando todas as informações estiverem corretas."
      onClose={closeReview}
      aside={<ReviewFigures closing={closing} />}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={closeReview}>
            Fechar revisão
          </Button>
          <Button tone="primary" disabled={hasErrors || !closing.isReady} onClick={closing.confirm}>
            Continuar para confirmação
          </Button>
        </ActionBar>
      }
    >
      <FormErrorSummary title="Não foi possível fechar o lote" errors={{ refusal }} />
      <ReviewTerms closing={closing} />
      <InstallmentLines closing={closing} />
      <ConfirmDialog {...confirmation.dialog} tone="primary" />
    </Modal>
  );
}
