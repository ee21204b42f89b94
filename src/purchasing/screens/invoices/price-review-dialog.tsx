/*
 * Lets the user decide on the price changes that a purchase suggests and fill in lots that are
 * still unidentified. The drafts and the actions all come from the review object, so the dialog
 * only shows them and passes edits back, by review key for prices and by product for lots. Both
 * footer buttons lead on to the financial step; they differ in whether the ticked prices are
 * applied.
 */
import { hasUsablePrice } from '@/purchasing/model/price-review.ts';
import { ActionBar, Button, Modal } from '@/ui/index.ts';
import { PendingLot } from './pending-lot.tsx';
import { PriceReviewRow } from './price-review-row.tsx';
import type { FinalReview } from './use-final-review.ts';
import './price-review.css';

/** What the purchase makes dearer, and the lots that nobody has read off the bottles. Nothing changes by itself. */
export function PriceReviewDialog({ review, maySuggest }: { review: FinalReview; maySuggest: boolean }) {
  // Lots are listed by item line but edited by productId, so two lines of the same product change
  // together when one of them is filled in.
  const { prices, lots } = review;
  const selected = prices.filter((price) => price.selected);
  // With no price ticked and no lot listed there is nothing to confirm. With two lots and no
  // ticked price the button stays enabled, because every holds for an empty list, and its label
  // speaks of the lots alone.
  const isUseless = selected.length === 0 && lots.length === 0;
  // Closing the dialog is the same as keeping the prices: it runs keepPrices and goes on to the
  // financial step. A click outside is therefore not accepted as closing, since it would make that
  // decision by accident.
  return (
    <Modal
      open
      size="lg"
      title="Simulação de preço por custo convertido"
      closeOnOutsideClick={false}
      onClose={review.keepPrices}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={review.keepPrices}>
            Manter preços atuais e revisar financeiro
          </Button>
          <Button
            tone="primary"
            disabled={isUseless || !selected.every(hasUsablePrice)}
            onClick={review.applyPrices}
          >
            {selected.length > 0
              ? 'Aplicar selecionados e revisar financeiro'
              : 'Confirmar lotes e revisar financeiro'}
          </Button>
        </ActionBar>
      }
    >
      {lots.length > 0 && (
        <section className="price-review__lots" aria-label="Lotes pendentes de identificação manual">
          <h3>Lotes pendentes de identificação ({lots.length})</h3>
          <p>
            Esta NF-e veio com rastro inválido do emissor (qLote=0, datas vencidas ou genéricas). Informe o
            lote físico real impresso na embalagem. Sem preenchimento, o sistema mantém o lote sintético e o
            produto fica marcado para identificação posterior.
          </p>
          {lots.map((lot) => (
            <PendingLot
              key={lot.itemLineNumber}
              lot={lot}
              onChange={(edit) => review.editLot(lot.productId, edit)}
            />
          ))}
        </section>
      )}
      {prices.length > 0 && (
        <>
          <p className="price-review__intro">
            <b>Atualização assistida, sem sobrescrita automática.</b> O preço sugerido usa o custo unitário
            convertido para a unidade base de estoque e depois para cada forma de venda. O custo da embalagem
            comprada fica separado para conferência do XML.
          </p>
          <ul className="price-review" aria-label="Simulação de atualização de preço por custo convertido">
            {prices.map((price) => (
              <PriceReviewRow
                key={price.reviewKey}
                price={price}
                maySuggest={maySuggest}
                onChange={(edit) => review.editPrice(price.reviewKey, edit)}
              />
            ))}
          </ul>
        </>
      )}
    </Modal>
  );
}
