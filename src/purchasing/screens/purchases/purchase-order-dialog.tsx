/*
 * Shows one purchase order in a large dialog where it can be edited, received or cancelled.
 * `usePurchaseOrder` supplies the order, the typed form and the actions, and the same `opened`
 * object goes to each section, so they all work on one form. Its flags decide what appears: the
 * receipt table while goods can be received, input fields or plain facts for the header, and the
 * cancellation block while cancelling is possible. Closing runs through `opened.leave`, which asks
 * first if there are changes.
 */
import { type KeyboardEvent, useState } from 'react';
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { formatDateBR, pluralize } from '@/lib/formats.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from '@/purchasing/model/order-status.ts';
import { PROPOSED_NOTES } from '@/purchasing/model/order-texts.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import {
  Badge,
  Button,
  ConfirmDialog,
  DateField,
  FormErrorSummary,
  FormGrid,
  FormSection,
  Modal,
} from '@/ui/index.ts';
import { AddOrderProductDialog } from './add-order-product-dialog.tsx';
import { OrderAudit } from './order-audit.tsx';
import { OrderDialogActions } from './order-dialog-actions.tsx';
import { OrderLines } from './order-lines.tsx';
import { OrderReceipt } from './order-receipt.tsx';
import { PURCHASE_ORDER_STATUS_TONES } from './order-steps.ts';
import { type OpenPurchaseOrder, usePurchaseOrder } from './use-purchase-order.ts';
import type { PurchasingScreen } from './use-purchasing.ts';

interface PurchaseOrderDialogProps {
  open: NonNullable<PurchasingScreen['open']>;
  screen: PurchasingScreen;
}

export function PurchaseOrderDialog({ open, screen }: PurchaseOrderDialogProps) {
  const opened = usePurchaseOrder(open, screen);
  // Kept here because the add dialog is rendered beside the sections, not inside them. It thus
  // stays outside the div that handles Enter, and its key presses don't pass through
  // `keepFromApproving`.
  const [isAdding, setIsAdding] = useState(false);
  const { order, form, confirmation } = opened;
  return (
    <Modal
      open
      size="xl"
      title={`Pedido ${order.number}`}
      // Where "Registrar recebimento" was pressed, "Fechar pedido" stands next: for good, with the same double click.
      part={order.status}
      description="Consulta, edição auditável, impressão e compartilhamento do pedido de compra."
      onClose={opened.leave}
      closeOnOutsideClick={false}
      toolbar={<OrderState opened={opened} />}
      footer={<OrderDialogActions opened={opened} screen={screen} />}
    >
      <FormErrorSummary errors={form.errors} />
      <TextChoice kind="purchaseOrders" id={order.id} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a key from what it must not do */}
      <div className="purchase-order" onKeyDown={(event) => keepFromApproving(event, opened)}>
        {opened.isReceivable && <OrderReceipt opened={opened} />}
        <OrderHeader opened={opened} />
        <OrderLines opened={opened} onAdd={() => setIsAdding(true)} />
        <OrderAudit order={order} />
        {opened.isCancellable && <Cancellation opened={opened} />}
      </div>
      {isAdding && <AddOrderProductDialog opened={opened} onClose={() => setIsAdding(false)} />}
      <ConfirmDialog {...confirmation.dialog} />
    </Modal>
  );
}

/** Enter presses a dialog's main button. In a field it may save, but take no step that can't be taken back. */
function keepFromApproving(event: KeyboardEvent, { isEdited }: OpenPurchaseOrder): void {
  // In an untouched draft, Enter in the supplier field does nothing. Once something is edited, the
  // key keeps its normal effect. A textarea is no `HTMLInputElement`, so Enter still breaks the
  // line in the notes, and a focused button still answers to it.
  if (event.key === 'Enter' && event.target instanceof HTMLInputElement && !isEdited) event.preventDefault();
}

/**
 * `isEditable` is worked out from the order, `isEdited` from comparing the typed form with the
 * opened one. Typing can therefore bring up the badge for unsaved changes, but doesn't alter the
 * sentence beside it.
 */
function OrderState({ opened: { order, isEditable, isEdited } }: { opened: OpenPurchaseOrder }) {
  return (
    <p className="purchase-order__state">
      <Badge tone={PURCHASE_ORDER_STATUS_TONES[order.status]}>
        {PURCHASE_ORDER_STATUS_LABELS[order.status]}
      </Badge>
      <span>{isEditable ? 'Editável antes da aprovação' : 'Somente leitura pelo status atual'}</span>
      {isEdited && <Badge tone="warning">Alterações não salvas</Badge>}
    </p>
  );
}

/**
 * Reads from the form while the order can be edited and from the order itself afterwards. Being
 * busy doesn't switch the view: the fields turn read-only, so the typed text stays in sight while
 * a save runs.
 */
function OrderHeader({
  opened: { order, form, isEditable, isBusy: readOnly },
}: {
  opened: OpenPurchaseOrder;
}) {
  const { field } = form;
  // `isReplaced` is true while the note equals the proposed text character for character. One
  // added letter makes it false, and typing the proposal back makes it true again, since the
  // current form text is compared and no history is kept.
  const notes = (name: keyof typeof PROPOSED_NOTES) => ({
    ...field(name),
    isReplaced: form.form[name] === PROPOSED_NOTES[name],
  });
  if (!isEditable) return <OrderFacts order={order} />;
  return (
    <FormSection title="Dados do pedido">
      <TextField {...form.proposed('supplierName')} readOnly={readOnly} className="c6" label="Fornecedor" />
      <TextField
        {...field('supplierDocumentDigits')}
        readOnly={readOnly}
        className="c6"
        label="Documento fornecedor"
        inputMode="numeric"
      />
      <DateField
        {...field('expectedDeliveryDate')}
        readOnly={readOnly}
        className="c3"
        label="Entrega prevista"
      />
      <TextField
        {...field('paymentTermDays')}
        readOnly={readOnly}
        className="c3"
        label="Prazo de pagamento"
        inputMode="numeric"
        isNumber
      />
      <TextField {...notes('notes')} readOnly={readOnly} className="c6" label="Observações" rows={2} />
      <TextField
        {...notes('internalNotes')}
        readOnly={readOnly}
        className="c12"
        label="Observações internas"
        rows={2}
      />
    </FormSection>
  );
}

/**
 * Takes its values from the order and not from the form, so text that was typed but not saved
 * can't appear here as a fact.
 */
function OrderFacts({ order }: { order: PurchaseOrder }) {
  return (
    <section>
      <h3>Dados do pedido</h3>
      <StaticFields
        fields={[
          ['Fornecedor', order.supplierName],
          ['Documento fornecedor', order.supplierDocumentDigits],
          ['Entrega prevista', formatDateBR(order.expectedDeliveryDate)],
          ['Prazo de pagamento', pluralize(order.paymentTermDays, 'dia', 'dias')],
          ['Observações', order.notes],
          ['Observações internas', order.internalNotes],
        ]}
      />
    </section>
  );
}

/**
 * The button needs a reason with more than blanks in it: '   ' trims to '' and leaves it disabled.
 * Pressing it doesn't cancel at once, as `cancel` first requires the step-up. The reason is part
 * of the shared form, so it is carried over when the order is saved or received in the meantime.
 */
function Cancellation({ opened: { form, isBusy, cancel } }: { opened: OpenPurchaseOrder }) {
  return (
    <section>
      <h3>Cancelar pedido</h3>
      <FormGrid>
        <TextField
          {...form.field('cancellationReason')}
          readOnly={isBusy}
          className="c12"
          label="Motivo de cancelamento"
          rows={2}
        />
      </FormGrid>
      <Button tone="danger" disabled={isBusy || form.form.cancellationReason.trim() === ''} onClick={cancel}>
        Cancelar pedido
      </Button>
    </section>
  );
}
