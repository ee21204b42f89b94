/*
 * Offers to print the receipt right after a payment was registered; both answers end by closing
 * the offer.
 */
import type { ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import { ConfirmDialog } from '@/ui/index.ts';
import type { ChargeWork } from './use-charge-work.ts';

export function ReceiptOfferDialog({ detail, work }: { detail: ReceivableDetail; work: ChargeWork }) {
  const close = () => work.close('receiptOffer');
  return (
    <ConfirmDialog
      open
      tone="primary"
      title="Emitir recibo"
      description="Pagamento registrado com sucesso. Deseja emitir o recibo agora?"
      cancelLabel="Fechar"
      confirmLabel="Emitir recibo"
      onCancel={close}
      onConfirm={() => {
        // Not awaited: printReceipt must open its window within this click, and the offer closes
        // without waiting for it.
        void work.printReceipt(detail);
        close();
      }}
    />
  );
}
