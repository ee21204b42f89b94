/*
 * Shows the instalments of an invoice for a last correction before it is finalized. Due dates and
 * amounts are written straight into the kept document through `editDocument`, not into a draft of
 * the dialog, so closing it does not undo them. Confirming only calls `onFinalize`; the outcome
 * comes back through `feedback` and `isFinalizing`.
 */
import { DecimalField } from '@/app/fields/decimal-field.tsx';
import { formatMoneyInput } from '@/lib/money-input.ts';
import type { PurchaseDocument, PurchaseInstallment } from '@/purchasing/model/document.ts';
import { dueDayOf } from '@/purchasing/model/invoice-titles.ts';
import { DateField, DialogForm, FormGrid } from '@/ui/index.ts';
import { EntryAlert } from './entry-alert.tsx';
import { formatInvoiceAmount } from './entry-figures.ts';
import { type EntryFeedback, editDocument } from './entry-work.ts';
import { LotExceptionReason } from './lot-exception-reason.tsx';

interface FinancialReviewDialogProps {
  document: PurchaseDocument;
  /**
   * Shown inside the dialog, so that a failed finalization can be read next to the fields that may
   * need correcting.
   */
  feedback: EntryFeedback | null;
  isFinalizing: boolean;
  /**
   * Disables the save button only; the fields stay editable without it.
   */
  mayFinalize: boolean;
  onFinalize: () => void;
  onClose: () => void;
}

/** The last look at what will be owed, and when. */
export function FinancialReviewDialog(props: FinancialReviewDialogProps) {
  const { document, feedback, isFinalizing, mayFinalize, onFinalize, onClose } = props;
  return (
    <DialogForm
      open
      size="lg"
      title="Revisão financeira final"
      saveLabel={isFinalizing ? 'Processando...' : 'Confirmar finalização'}
      saveDisabled={!mayFinalize}
      saving={isFinalizing}
      onSave={onFinalize}
      onClose={onClose}
    >
      {feedback && (
        <div className="c12">
          <EntryAlert {...feedback} />
        </div>
      )}
      <LotExceptionReason document={document} label="Motivo do aceite excepcional de lote / validade" />
      <div className="c12 manual-rows">
        {document.installments.map((installment) => (
          <FormGrid key={installment.id}>
            <p className="c2 invoice-installment">Parcela {installment.number}</p>
            <DateField
              className="c5"
              label="Vencimento"
              value={dueDayOf(installment.dueAt)}
              onChange={(dueAt) => editInstallment(installment.id, { dueAt })}
            />
            <DecimalField
              className="c5"
              label="Valor (R$)"
              write={formatMoneyInput}
              value={installment.amount}
              onChange={(amount) => editInstallment(installment.id, { amount })}
            />
          </FormGrid>
        ))}
      </div>
      <p className="c12 invoice-total">
        Total do documento: {formatInvoiceAmount(document.totals.totalAmount)}
      </p>
    </DialogForm>
  );
}

/**
 * Finds the instalment by its id and merges the changed field over it; the others keep their
 * objects. Raising one of two instalments of 50 to 60 leaves the other at 50 and the document's
 * total as it was, since neither is recomputed here.
 */
function editInstallment(id: string, edit: Partial<PurchaseInstallment>): void {
  // Going through `editDocument` works on the latest document instead of the rendered one, and
  // renews `updatedAt` along with the comparison to the order.
  editDocument((document) => ({
    ...document,
    installments: document.installments.map((each) => (each.id === id ? { ...each, ...edit } : each)),
  }));
}
